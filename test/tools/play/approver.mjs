// Talks to the approval tool server exactly as the real tool does: it starts the program that
// `--mcp-config` names, opens a tool session over its standard streams and calls the tool that
// `--permission-prompt-tool` names.
import { spawn } from "node:child_process";
import { createInterface } from "node:readline";

/**
 * Cuts the tool's name at its double underscores: "mcp__desk__approve" gives the server "desk" and
 * the tool "approve". Resolves once the handshake is through and the tool is listed; it rejects if
 * the server ends first or does not offer that tool.
 */
export async function startApprover(config, promptTool) {
  const [, name, toolName] = promptTool.split("__");
  const server = JSON.parse(config).mcpServers[name];
  const child = spawn(server.command, server.args, {
    env: { ...process.env, ...server.env },
    stdio: ["pipe", "pipe", "ignore"],
  });
  // Writing to a server that has ended raises an error event here, which would end this process if
  // nobody listened. The waiting calls are settled by giveUp instead.
  child.stdin.on("error", () => {});

  const waiting = new Map();
  let failed = null;
  const giveUp = (why) => {
    // The first reason stays, so a close that follows a failed start does not hide why it failed.
    failed ??= new Error(why);
    for (const { reject } of waiting.values()) reject(failed);
    waiting.clear();
  };
  child.on("error", (error) => giveUp(error.message));
  child.on("close", () => giveUp("the approval server has ended"));
  createInterface({ input: child.stdout }).on("line", (line) => {
    const { id, result, error } = JSON.parse(line);
    // A message whose id nobody waits for, such as a notification, finds no call and is dropped.
    const call = waiting.get(id);
    waiting.delete(id);
    if (error) call?.reject(new Error(error.message));
    else call?.resolve(result);
  });

  let ids = 0;
  const send = (message) =>
    child.stdin.write(`${JSON.stringify({ jsonrpc: "2.0", ...message })}\n`);
  const request = (method, params) =>
    new Promise((resolve, reject) => {
      // Once the server is gone no event would settle a new call, so it has to be rejected here or
      // it would wait for ever.
      if (failed) return reject(failed);
      waiting.set(ids, { resolve, reject });
      send({ id: ids++, method, params });
    });

  await request("initialize", {
    protocolVersion: "2025-11-25",
    capabilities: { roots: {}, elicitation: {} },
    clientInfo: { name: "claude-code", version: "2.1.356" },
  });
  send({ method: "notifications/initialized" });
  const { tools } = await request("tools/list", {});
  if (!tools.some((tool) => tool.name === toolName)) throw new Error(`no tool ${promptTool}`);

  return {
    /** A server that dies or answers nonsense refuses. */
    async ask(tool_name, input, tool_use_id) {
      try {
        const result = await request("tools/call", {
          name: toolName,
          arguments: { tool_name, input, tool_use_id },
          _meta: { "claudecode/toolUseId": tool_use_id },
        });
        // The verdict is JSON within the text of the first content part. If that part is missing
        // or does not parse, the catch below turns it into a refusal.
        const verdict = JSON.parse(result.content[0].text);
        if (verdict.behavior === "allow")
          return { allow: true, input: verdict.updatedInput ?? input };
        return { allow: false, message: verdict.message ?? "Permission denied" };
      } catch (error) {
        return { allow: false, message: `Tool permission request failed: ${error.message}` };
      }
    },
    stop: () => child.kill(),
  };
}
