// A minimal approval tool server for Claude Code's permission prompts: MCP over stdio, one JSON-RPC message per line.
// Each prompt is one connection to ORRA_APPROVAL_PIPE: one request line out, one answer line back.
import { createInterface } from "node:readline";
import { connect } from "node:net";

const {
  ORRA_APPROVAL_PIPE: pipe,
  ORRA_APPROVAL_TOKEN: token,
  ORRA_APPROVAL_TIMEOUT_MS: limit,
} = process.env;
const REFUSED = { allow: false, message: "The approval service did not answer." };

function ask(tool_name, input) {
  return new Promise((done) => {
    const socket = connect(pipe, () =>
      socket.write(JSON.stringify({ token, tool_name, input }) + "\n"),
    );
    let text = "";
    const end = (answer) => (clearTimeout(timer), socket.destroy(), done(answer));
    const timer = setTimeout(() => end(REFUSED), Number(limit));
    socket.setEncoding("utf8").on("data", (part) => {
      text += part;
      if (text.includes("\n")) end(JSON.parse(text));
    });
    socket.on("error", () => end(REFUSED)).on("close", () => end(REFUSED));
  });
}

const TOOL = {
  name: "approve",
  description: "Asks the user whether the AI may use a tool.",
  inputSchema: {
    type: "object",
    properties: {
      tool_name: { type: "string" },
      input: { type: "object" },
      tool_use_id: { type: "string" },
    },
    required: ["tool_name", "input"],
  },
};

async function handle({ method, params }) {
  if (method === "initialize")
    return {
      protocolVersion: params.protocolVersion,
      capabilities: { tools: {} },
      serverInfo: { name: "approver", version: "1.0.0" },
    };
  if (method === "tools/list") return { tools: [TOOL] };
  if (method === "ping") return {};
  if (method !== "tools/call") return undefined;
  const { tool_name, input } = params.arguments;
  const answer = await ask(tool_name, input);
  const verdict = answer.allow
    ? {
        behavior: "allow",
        updatedInput: answer.answers ? { ...input, answers: answer.answers } : input,
      }
    : { behavior: "deny", message: answer.message ?? "The user declined this step." };
  return { content: [{ type: "text", text: JSON.stringify(verdict) }] };
}

createInterface({ input: process.stdin }).on("line", async (line) => {
  const request = JSON.parse(line);
  if (request.id === undefined) return; // a notification
  const result = await handle(request);
  const reply = result ? { result } : { error: { code: -32601, message: "Method not found" } };
  process.stdout.write(JSON.stringify({ jsonrpc: "2.0", id: request.id, ...reply }) + "\n");
});
