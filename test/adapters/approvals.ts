import { randomBytes } from "node:crypto";
import { createServer } from "node:net";
import { join } from "node:path";
import { approvalPipePath } from "@app/platform/pipes";
import { CLAUDE_HARD_DENY } from "@app/shared/runs/tool-facts";

export interface Asked {
  readonly tool_name: string;
  readonly input: Readonly<Record<string, unknown>>;
}
type Answer = Readonly<Record<string, unknown>>;

/** A run's approval pipe whose questions the test answers, as late as it likes. */
export async function approvals(answer: (asked: Asked, count: number) => Answer | Promise<Answer>) {
  const token = randomBytes(32).toString("hex");
  const pipe = approvalPipePath("workbench.test", token);
  const asked: Asked[] = [];
  const reply = async (line: string): Promise<string> => {
    const { token: given, tool_name, input } = JSON.parse(line) as Asked & { token: string };
    if (given !== token) return '{"allow":false}\n';
    asked.push({ tool_name, input });
    return `${JSON.stringify(await answer({ tool_name, input }, asked.length))}\n`;
  };
  const server = createServer((socket) => {
    let text = "";
    socket.on("error", () => {});
    socket.setEncoding("utf8").on("data", (part: string) => {
      text += part;
      if (text.endsWith("\n")) void reply(text).then((line) => socket.end(line));
    });
  });
  await new Promise<void>((resolve) => server.listen(pipe, resolve));
  const env = {
    ORRA_APPROVAL_PIPE: pipe,
    ORRA_APPROVAL_TOKEN: token,
    ORRA_APPROVAL_TIMEOUT_MS: "605000",
  };
  const script = join(import.meta.dirname, "..", "..", "approval", "approver.mjs");
  const config = { mcpServers: { approver: { command: process.execPath, args: [script], env } } };
  return {
    asked,
    agyApproval: { pipe, token, confirmVersion: () => Promise.resolve(true) },
    /** The arguments of a Claude Code run that asks through this pipe. */
    claudeArgs: (mode: string): readonly string[] => [
      "--permission-mode",
      mode,
      "--disallowedTools",
      CLAUDE_HARD_DENY.join(","),
      "--mcp-config",
      JSON.stringify(config),
      "--permission-prompt-tool",
      "mcp__approver__approve",
    ],
    close: () => server.close(),
  };
}
