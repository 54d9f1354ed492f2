/** The pipe and the script from the side of somebody who does not keep to the rules. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { connect, createServer } from "node:net";
import { createInterface } from "node:readline";
import { join } from "node:path";
import { approvalPipePath } from "@app/platform/pipes";
import type { ApprovalEvent } from "@app/shared/ipc/events";
import { isAppEvent } from "@app/shared/ipc/events";
import { expect, onTestFinished, test } from "vitest";
import { createApprovalBridge } from "../../src/main/approval/bridge.ts";
import type { ApprovalBridgeOptions } from "../../src/main/approval/bridge.ts";

const pipePath = (token: string) => approvalPipePath("workbench.test", token);

/**
 * The defaults describe a bridge with no rules, on which adding a rule fails. What a test passes
 * in more is spread last and replaces them.
 */
async function startBridge(more: Partial<ApprovalBridgeOptions> = {}) {
  const events: ApprovalEvent[] = [];
  const lines: string[] = [];
  // Joins an event and the values of its fields into one line, such as "approval_rule_write_failed
  // run prefix", so a test can search the log as text.
  const write = (event: string, fields = {}) =>
    void lines.push([event, ...Object.values(fields)].join(" "));
  const bridge = createApprovalBridge({
    runId: "run",
    projectRoot: "/srv/project",
    pipePath,
    home: "/home/u",
    tempDirs: [],
    preset: () => Promise.resolve("balanced"),
    rules: { rulesFor: () => Promise.resolve([]), add: () => Promise.reject(new Error("full")) },
    log: { info: write, warn: write },
    emit: (event) => void events.push(event),
    ...more,
  });
  await bridge.start();
  onTestFinished(() => bridge.close());
  return { bridge, events, lines };
}

/** Sends a text as it is and answers what comes back before the pipe closes. */
async function send(pipe: string, text: string): Promise<string> {
  const socket = connect(pipe);
  socket.setEncoding("utf8").on("error", () => {});
  socket.write(text);
  let answer = "";
  // The loop ends when the bridge closes the pipe. A bridge that held it open would let the test
  // run into its time limit.
  for await (const part of socket) answer += part as string;
  return answer;
}

const request = (token: unknown, tool_name: unknown = "Bash", input: unknown = { command: "ls" }) =>
  JSON.stringify({ token, tool_name, input });
const NO = '{"allow":false}\n';

test("only who knows the token is heard, and no line is too strange to be refused", async () => {
  const { bridge, events, lines } = await startBridge();
  const { pipe, token } = bridge;
  // Two lines go out in one write and one answer comes back: after the first request is decided,
  // the second gets no reply of its own.
  expect(await send(pipe, `${request(token)}\n${request("x")}\n`)).toBe('{"allow":true}\n');
  // Changes the last digit alone, so the token keeps its length and is wrong in a single place.
  const wrong = token.replace(/.$/, (digit) => (digit === "0" ? "1" : "0"));
  const bad = [request(wrong), request(7), "{", "[]", "null", ""];
  // The line is compared together with its answer, so that a failure names the line that got
  // through.
  for (const line of bad) expect([line, await send(pipe, `${line}\n`)]).toEqual([line, NO]);
  // Spaces after the JSON leave its meaning as it is, so length is the one thing tested: 1,000,000
  // characters are still read, one more is refused. The longer text has no line break, so the
  // refusal does not wait for the end of the line.
  const padded = (length: number) => request(token).padEnd(length, " ");
  expect(await send(pipe, `${padded(1_000_000)}\n`)).toBe('{"allow":true}\n');
  expect(await send(pipe, padded(1_000_001))).toBe(NO);
  expect(events).toEqual([]);
  expect(lines.join("\n")).not.toContain(token);
});

test("what the user is shown is sound, whatever the AI sent", async () => {
  // With a limit of one millisecond each question runs out and is refused without anybody
  // answering it.
  const { bridge, events } = await startBridge({ timeoutMs: 1 });
  const long = "đ".repeat(30_000);
  // Each call strains other fields: a tool name of 900 characters or one that is a number, paths
  // of 30,000 letters that take two bytes each, a description that is a control character. The
  // events must still pass isAppEvent, and there must be one for each call.
  const calls: readonly (readonly [unknown, unknown])[] = [
    ["x".repeat(900), { file_path: long }],
    ["Bash", { command: `cp ${long} /etc/x`, description: "\u0007" }],
    ["Write", { file_path: `/etc/${"đ".repeat(120)}` }],
    [7, null],
    [
      "AskUserQuestion",
      {
        questions: [
          { question: "\n?", header: long, options: [{ label: "a", description: long }] },
        ],
      },
    ],
  ];
  for (const [tool, input] of calls)
    expect(await send(bridge.pipe, `${request(bridge.token, tool, input)}\n`)).toContain("false");
  expect(events).toHaveLength(calls.length);
  expect(events.filter((event) => !isAppEvent(event))).toEqual([]);
});

test.each([
  [
    "five questions",
    Array.from({ length: 5 }, (_, n) => ({ question: `${n}`, options: [{ label: "a" }] })),
  ],
  ["two of the same", [1, 2].map(() => ({ question: "a", options: [{ label: "a" }] }))],
  ["a question without a choice", [{ question: "a", options: [] }]],
  ["a label that is too long", [{ question: "a", options: [{ label: "x".repeat(201) }] }]],
])("%s are not shown", async (_case, questions) => {
  // The reply tells the AI to ask in its text instead, and no event is sent, so a form that can't
  // be shown or answered does not hold up the run.
  const { bridge, events } = await startBridge();
  const line = request(bridge.token, "AskUserQuestion", { questions });
  expect(await send(bridge.pipe, `${line}\n`)).toContain("Ask the user in your reply text");
  expect(events).toEqual([]);
});

test("without a preset everything waits for the user; a rule that can't be kept stops nobody", async () => {
  const { bridge, events, lines } = await startBridge({
    preset: () => Promise.reject(new Error()),
  });
  // Under the balanced preset this same ls passes at once. Here the preset can't be read, and the
  // bridge falls back to asking.
  const answer = send(bridge.pipe, `${request(bridge.token)}\n`);
  await expect.poll(() => events.length).toBe(1);
  expect(bridge.pending()).toEqual([events[0]!.requestId]);
  // Adding the rule is rejected by the default of startBridge. The step is still allowed, and the
  // log is where the failure shows.
  await bridge.answer(events[0]!.requestId, true, { remember: true });
  expect(await answer).toBe('{"allow":true}\n');
  expect(lines).toContain("approval_rule_write_failed run prefix");
});

test("a client that goes away waits for nobody", async () => {
  let settled = 0;
  // askAll makes even ls wait, so there is an open request from which the client can walk away.
  const { bridge, events } = await startBridge({ askAll: true, settled: () => settled++ });
  const socket = connect(bridge.pipe);
  socket.write(`${request(bridge.token)}\n`);
  await expect.poll(() => events.length).toBe(1);
  socket.destroy();
  await expect.poll(() => settled).toBe(1);
  // Hanging up has settled the request: nothing is pending, and a yes that comes later is answered
  // with false.
  expect([bridge.pending(), await bridge.answer(events[0]!.requestId, true)]).toEqual([[], false]);
});

/** The script, asked one thing as Claude Code asks it. */
async function verdict(pipe: string, timeoutMs = "5000"): Promise<unknown> {
  const script = join(import.meta.dirname, "..", "..", "approval", "approver.mjs");
  const env = {
    ORRA_APPROVAL_PIPE: pipe,
    ORRA_APPROVAL_TOKEN: "t",
    ORRA_APPROVAL_TIMEOUT_MS: timeoutMs,
  };
  const child = spawn(process.execPath, [script], { env, stdio: ["pipe", "pipe", "inherit"] });
  const tell = (message: object) =>
    child.stdin.write(`${JSON.stringify({ jsonrpc: "2.0", ...message })}\n`);
  const input = { command: "ls" };
  // A broken line goes first, and the script must still answer what follows. The next message asks
  // for a method that has to be met with an error, which is checked at the end.
  child.stdin.write("{\n");
  tell({ id: 1, method: "resources/list" });
  tell({
    id: 2,
    method: "tools/call",
    params: { name: "approve", arguments: { tool_name: "Bash", input } },
  });
  const answers = new Map<number, { error?: object; result?: { content: [{ text: string }] } }>();
  for await (const line of createInterface({ input: child.stdout })) {
    const { id, ...answer } = JSON.parse(line) as { id: number };
    answers.set(id, answer);
    // Closing the input after the second answer lets the script end, and with it this loop over
    // its output.
    if (id === 2) child.stdin.end();
  }
  // The output can end before the process does. The exit event is awaited only if it has not come
  // yet, as it does not come twice.
  if (child.exitCode === null) await once(child, "exit");
  expect(answers.get(1)).toHaveProperty("error");
  return JSON.parse(answers.get(2)!.result!.content[0].text);
}

// A complete answer with the boolean true is the one case that allows. The string "true", a line
// that was cut off, a bare true and silence all end in a refusal.
test.each<readonly [string, string | null, string]>([
  ["yes", '{"allow":true}\n', "allow"],
  ["no", '{"allow":false,"message":"Thôi"}\n', "deny"],
  ["something like yes", '{"allow":"true"}\n', "deny"],
  ["half of a yes", '{"allow":true', "deny"],
  ["nonsense", "true\n", "deny"],
  ["nothing, and hangs up", "", "deny"],
  ["nothing at all", null, "deny"],
])("the app answers with %s: the script says no more than that", async (_case, reply, behavior) => {
  const pipe = pipePath("ab".repeat(32));
  const server = createServer((socket) => {
    socket.on("error", () => {});
    socket.once("data", () => {
      if (reply !== null) socket.end(reply);
    });
  }).listen(pipe);
  await once(server, "listening");
  // For null the server takes the request and keeps the pipe open without a word. The script's own
  // limit, shortened from 5000 to 50 milliseconds, must then end the wait.
  expect(await verdict(pipe, reply === null ? "50" : undefined)).toMatchObject({ behavior });
  server.close();
});

test("where nobody listens, the script refuses", async () => {
  expect(await verdict(pipePath("cd".repeat(32)))).toMatchObject({ behavior: "deny" });
});
