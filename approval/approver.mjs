// Claude Code starts this script beside each run that has to ask: a tool server on its standard streams
// (Model Context Protocol, one JSON message a line) whose one tool passes every permission prompt on to
// the app's approval pipe. It has no dependencies, since it runs outside the built program.
// Whatever goes wrong is a refusal: only the app can allow a step.
import { connect } from "node:net";
import { createInterface } from "node:readline";

const { ORRA_APPROVAL_PIPE: pipe = "", ORRA_APPROVAL_TOKEN: token = "" } = process.env;
const timeoutMs = Number(process.env.ORRA_APPROVAL_TIMEOUT_MS) || 605_000;

const UNANSWERED =
  "The app could not be asked for permission, so this step was refused. Do not try it another way; say in your reply what you need from the user.";
const METHOD_NOT_FOUND = -32_601;

const TOOL = {
  name: "approve",
  description: "Asks the user whether the AI may take a step.",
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

/** The questions that wait for an answer, by the id of their call. */
const open = new Map();

/** The app's answer to one prompt; null when there is none. */
function ask(id, tool_name, input) {
  return new Promise((resolve) => {
    const socket = connect(pipe);
    const finish = (answer) => {
      clearTimeout(timer);
      open.delete(id);
      socket.destroy();
      resolve(answer);
    };
    const timer = setTimeout(finish, timeoutMs, null);
    open.set(id, () => finish(null));
    let text = "";
    socket.setEncoding("utf8");
    socket.on("connect", () => socket.write(`${JSON.stringify({ token, tool_name, input })}\n`));
    socket.on("data", (part) => {
      text += part;
      const end = text.indexOf("\n");
      if (end >= 0) finish(parse(text.slice(0, end)));
    });
    socket.on("error", () => finish(null));
    socket.on("close", () => finish(null));
  });
}

function parse(line) {
  try {
    const value = JSON.parse(line);
    return typeof value === "object" ? value : null;
  } catch {
    return null;
  }
}

async function verdictOn(id, { tool_name, input } = {}) {
  const answer = await ask(id, tool_name, input);
  if (answer?.allow !== true) return { behavior: "deny", message: answer?.message || UNANSWERED };
  const { answers } = answer;
  return { behavior: "allow", updatedInput: answers ? { ...input, answers } : (input ?? {}) };
}

async function resultOf({ id, method, params }) {
  switch (method) {
    case "initialize":
      return {
        protocolVersion: params?.protocolVersion,
        capabilities: { tools: {} },
        serverInfo: { name: "approver", version: "1.0.0" },
      };
    case "tools/list":
      return { tools: [TOOL] };
    case "ping":
      return {};
    case "tools/call": {
      if (params?.name !== TOOL.name) return null;
      const verdict = await verdictOn(id, params.arguments);
      return { content: [{ type: "text", text: JSON.stringify(verdict) }] };
    }
    default:
      return null;
  }
}

async function handle(line) {
  const message = parse(line);
  if (!message?.method) return;
  if (message.id === undefined) {
    // The prompt has gone, for instance because the run was interrupted: nobody need answer it.
    if (message.method === "notifications/cancelled") open.get(message.params?.requestId)?.();
    return;
  }
  const result = await resultOf(message);
  const outcome = result
    ? { result }
    : { error: { code: METHOD_NOT_FOUND, message: "Method not found" } };
  process.stdout.write(`${JSON.stringify({ jsonrpc: "2.0", id: message.id, ...outcome })}\n`);
}

process.stdout.on("error", () => process.exit(0));
createInterface({ input: process.stdin })
  .on("line", (line) => void handle(line))
  .on("close", () => process.exit(0));
