/*
 * Plays whole ACP sessions in memory: `tool` acts as the program at the other end of the client,
 * and `bridge` is a real local socket server that takes its approval questions. A test hands the
 * bridge's `approval` to `tool`, goes through the handshake with `begin` or single `reply` calls,
 * then says messages and checks what the client wrote or which events it told. `close` has to come
 * before `done` is awaited, because the event stream ends only after the lines have ended.
 */
import { randomBytes } from "node:crypto";
import { createServer } from "node:net";
import type { Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { RunEvent } from "@app/shared/runs/run-events";
import { afterEach, expect, test } from "vitest";
import { createAcpClient } from "./client.ts";
import type { AcpOptions } from "./client.ts";

interface Message {
  readonly id?: string | number | null;
  readonly method?: string;
  readonly params?: Record<string, unknown>;
  readonly result?: unknown;
  readonly error?: { readonly code: number; readonly message: string };
}

const servers: Server[] = [];
// `splice(0)` empties the list while handing over its servers, so the next test starts with none.
afterEach(() => {
  for (const server of servers.splice(0)) server.close();
});

/** An approval bridge that answers each question, or leaves it waiting when there is no answer. */
async function bridge(answer?: string) {
  // A random name keeps test runs that share the machine from listening on the same pipe.
  const name = `acp-${randomBytes(8).toString("hex")}`;
  // Windows wants a named pipe here, other systems a socket file path.
  const pipe = process.platform === "win32" ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name);
  const asked: unknown[] = [];
  const server = createServer((socket) => {
    // An error event without a listener would be thrown. The client destroys its socket once a
    // question is settled, so one can come at any time.
    socket.on("error", () => {});
    // The first chunk is taken for the whole question, which holds for requests as short as these.
    socket.once("data", (line) => {
      asked.push(JSON.parse(line.toString()));
      if (answer !== undefined) socket.end(`${answer}\n`);
    });
  });
  servers.push(server);
  // The server must be listening before the client gets the pipe name, or its connection would
  // fail and count as a no.
  await new Promise<void>((resolve) => server.listen(pipe, resolve));
  return { approval: { pipe, token: "t" }, asked };
}

/** A tool played by the test: it hears the client's messages and says lines. */
function tool(options: Omit<AcpOptions, "cwd" | "prompt" | "write">, reader?: Promise<void>) {
  const said: string[] = [];
  const heard: Message[] = [];
  let open = true;
  let wake = (): void => {};
  const notice = new Set<() => void>();
  // Lines already said are handed out before `open` is looked at, so what a test says just before
  // `close` still arrives.
  async function* lines(): AsyncGenerator<string> {
    for (;;) {
      const line = said.shift();
      if (line !== undefined) yield line;
      else if (!open) return;
      else await new Promise<void>((resolve) => (wake = resolve));
    }
  }
  const client = createAcpClient({
    cwd: "/project",
    prompt: "Do it",
    ...options,
    write: (line) => {
      heard.push(JSON.parse(line) as Message);
      // A `look` that has found its message removes itself during this loop, which a Set allows.
      for (const look of notice) look();
    },
  });
  const events: RunEvent[] = [];
  const done = (async () => {
    for await (const batch of client.events(lines(), () => {})) {
      events.push(...batch);
      // Holds the reader back after each batch until the given promise resolves; without one it
      // goes straight on.
      await reader;
    }
    return events;
  })();
  const sayRaw = (line: string): void => {
    said.push(line);
    wake();
  };
  const say = (message: object): void => sayRaw(JSON.stringify({ jsonrpc: "2.0", ...message }));
  // Searches everything heard so far, then again after each new message, so it makes no difference
  // whether the message came before or after the call. A message that was found stays in `heard`
  // and can be found again.
  const hear = (fits: (message: Message) => boolean): Promise<Message> =>
    new Promise((resolve) => {
      const look = (): void => {
        const found = heard.find(fits);
        if (!found) return;
        notice.delete(look);
        resolve(found);
      };
      notice.add(look);
      look();
    });
  const reply = async (method: string, result: object): Promise<void> => {
    const { id } = await hear((message) => message.method === method);
    say({ id, result });
  };
  return {
    client,
    events,
    done,
    say,
    sayRaw,
    hear,
    heard,
    reply,
    close: () => {
      open = false;
      wake();
    },
    /** Up to the open prompt; answers the id under which the prompt waits. */
    begin: async () => {
      // Each reply releases the client's next request, so the order is fixed. With a `model`
      // option the client would also ask for `session/set_model` and this would wait forever.
      await reply("initialize", {});
      await reply("session/new", { sessionId: "s" });
      await reply("session/set_mode", {});
      return (await hear((message) => message.method === "session/prompt")).id;
    },
  };
}

const OPTIONS = [
  { optionId: "y", kind: "allow_once" },
  { optionId: "n", kind: "reject_once" },
];
/**
 * `more` is spread last, so a test can replace the session, the options or the tool call.
 */
const ask = (id: number | string, more: object = {}) => ({
  id,
  method: "session/request_permission",
  params: {
    sessionId: "s",
    options: OPTIONS,
    toolCall: { kind: "execute", rawInput: { CommandLine: "npm test", Cwd: "/" } },
    ...more,
  },
});
const chosen = (optionId: string) => ({ outcome: { outcome: "selected", optionId } });
const CANCELLED = { outcome: { outcome: "cancelled" } };
/**
 * The client numbers its own requests from 0 and the tool picks its ids freely, so an id alone
 * could match a request. Only an answer has no method.
 */
const answerTo = (id: number | string) => (message: Message) =>
  message.id === id && message.method === undefined;

// Only the JSON value `true` allows: the text "true" and a line that can't be parsed both end in
// the option that rejects.
test.each([
  ['{"allow":true}', "y"],
  ['{"allow":false}', "n"],
  ['{"allow":"true"}', "n"],
  ["nonsense", "n"],
  ["", "n"],
])("the bridge answers %s: the tool gets '%s'", async (answer, option) => {
  const { approval, asked } = await bridge(answer);
  const agy = tool({ approval });
  await agy.begin();
  agy.say(ask("p1"));
  expect((await agy.hear(answerTo("p1"))).result).toEqual(chosen(option));
  // The bridge is told the command alone; `Cwd` from the raw input isn't passed on.
  expect(asked).toEqual([{ token: "t", tool_name: "PowerShell", input: { command: "npm test" } }]);
  agy.close();
  await agy.done;
});

// The first three cases give no trustworthy choice and are cancelled. In the last the options are
// in order, so the tool's own reject option is used.
test.each<[string, object, object]>([
  [
    "two ways to allow",
    { options: [...OPTIONS, { optionId: "z", kind: "allow_once" }] },
    CANCELLED,
  ],
  [
    "one id for both ways",
    { options: OPTIONS.map((one) => ({ ...one, optionId: "y" })) },
    CANCELLED,
  ],
  ["another session", { sessionId: "other" }, CANCELLED],
  ["a command that isn't told", { toolCall: { kind: "execute", rawInput: {} } }, chosen("n")],
])("%s: never allowed, and nobody is asked", async (_name, more, result) => {
  const { approval, asked } = await bridge('{"allow":true}');
  const agy = tool({ approval });
  await agy.begin();
  agy.say(ask(1000, more));
  expect((await agy.hear(answerTo(1000))).result).toEqual(result);
  expect(asked).toEqual([]);
  agy.close();
  await agy.done;
});

test("an id used twice spoils both questions", async () => {
  const { approval } = await bridge();
  const agy = tool({ approval });
  await agy.begin();
  agy.say(ask(7000));
  // The second request spoils the id: the waiting first question is called off and answered as
  // cancelled, and the second is refused with an error.
  agy.say(ask(7000));
  const answers = () => agy.heard.filter(answerTo(7000));
  // The check ignores the message it is given; `hear` serves only to wait until two answers have
  // been written.
  await agy.hear(() => answers().length === 2);
  expect(answers()).toContainEqual(expect.objectContaining({ result: CANCELLED }));
  expect(answers()).toContainEqual(
    expect.objectContaining({ error: { code: -32_600, message: "request_id_in_use" } }),
  );
  agy.close();
  await agy.done;
});

test("a question still open when the prompt ends is cancelled", async () => {
  const { approval } = await bridge();
  const agy = tool({ approval });
  const prompt = await agy.begin();
  agy.say(ask(7000));
  // The end of the prompt closes the run, and closing it calls off the question that the bridge
  // never answers.
  agy.say({ id: prompt, result: { stopReason: "end_turn" } });
  expect((await agy.hear(answerTo(7000))).result).toEqual(CANCELLED);
  agy.close();
  expect((await agy.done).at(-1)).toMatchObject({ type: "run_finished", status: "success" });
});

test.each<[string, readonly object[], object, readonly object[]]>([
  ["a plain end", [], { stopReason: "end_turn" }, [{ status: "success" }]],
  ["a cancelled end", [], { stopReason: "cancelled" }, [{ status: "interrupted" }]],
  ["a refusal", [], { stopReason: "refusal" }, [{ detail: "stop_refusal" }, { status: "error" }]],
  ["no reason", [], {}, [{ detail: "stop_missing" }, { status: "error" }]],
  [
    "a failed step and not a word",
    [{ sessionUpdate: "tool_call_update", status: "failed" }],
    { stopReason: "end_turn" },
    [{ detail: "agy_step_failed" }, { status: "error" }],
  ],
])("%s", async (_name, updates, result, end) => {
  const { approval } = await bridge();
  const agy = tool({ approval });
  const prompt = await agy.begin();
  for (const update of updates)
    agy.say({ method: "session/update", params: { sessionId: "s", update } });
  agy.say({ id: prompt, result });
  agy.close();
  // The first two events are `run_started` and `usage`, which come in each of these cases.
  expect((await agy.done).slice(2)).toMatchObject(end);
});

test("a resumed session that comes back as another gets no prompt", async () => {
  const { approval } = await bridge();
  const agy = tool({ approval, resumeId: "old" });
  await agy.reply("initialize", {});
  await agy.reply("session/resume", { sessionId: "new" });
  agy.close();
  expect(await agy.done).toEqual([
    { type: "run_started", sessionId: "new", provider: "antigravity" },
  ]);
  // Only `initialize` and `session/resume` were sent: no mode was set and no prompt went out.
  expect(agy.heard).toHaveLength(2);
});

test("a line that is no message is answered, and the session goes on", async () => {
  const { approval } = await bridge();
  const agy = tool({ approval });
  agy.sayRaw("Starting up...");
  await agy.hear((message) => message.id === null && message.error?.code === -32_700);
  await agy.begin();
  agy.close();
  await agy.done;
  // The output ended while the prompt was unanswered, so the stream told no ending and `end`
  // supplies it from the exit code.
  expect(agy.client.end(3)).toMatchObject([{ detail: "exit_3" }, { status: "error" }]);
});

test("a failed request tells where it failed", async () => {
  const { approval } = await bridge();
  const agy = tool({ approval });
  await agy.reply("initialize", {});
  // The failure comes while the session is being opened, which gives `acp_new`; the category is
  // drawn from the message text.
  const { id } = await agy.hear((message) => message.method === "session/new");
  agy.say({ id, error: { code: -32_000, message: "Please sign in again" } });
  agy.close();
  expect(await agy.done).toMatchObject([
    { category: "auth", detail: "acp_new" },
    { status: "error" },
  ]);
});

test("more output than its reader keeps up with ends the run", async () => {
  const { approval } = await bridge();
  let readOn = (): void => {};
  // Each update below is 157 bytes long as a line. One stays under the limit of 300, the second
  // makes 314 and stops the run, and the third is dropped.
  const agy = tool({ approval, backlogBytes: 300 }, new Promise((resolve) => (readOn = resolve)));
  await agy.begin();
  const update = { sessionUpdate: "agent_message_chunk", content: { type: "text", text: "Hi" } };
  for (let count = 0; count < 3; count++)
    agy.say({ method: "session/update", params: { sessionId: "s", update } });
  agy.close();
  // Lets the client work through all the lines while its reader is still held back; otherwise the
  // batches could be taken in time.
  await new Promise(setImmediate);
  readOn();
  expect((await agy.done).slice(-2)).toMatchObject([
    { detail: "acp_backlog" },
    { status: "error" },
  ]);
});
