// The scripted `agy`: JSON lines for runs that ask nobody, the Agent Client Protocol for those that do.
import { randomUUID } from "node:crypto";
import { join, relative } from "node:path";
import { createInterface } from "node:readline";
import { isInside, perform } from "./perform.mjs";
import { sample } from "./sample.mjs";
import { leave, login, print, readInput, standIn, valueOf, writeOwn } from "./stand-in.mjs";

const MODEL = "gemini-3.5-pro";
/**
 * Percentages used up, first of the five-hour window and then of the weekly one.
 */
const USED = [20, 55];

/**
 * Keyed by the kind that `fail` is given. `quota` and `credit` share code and status, so only the
 * message tells them apart.
 */
const FAILURES = {
  quota: { code: 429, status: "RESOURCE_EXHAUSTED", message: "You have exhausted your quota." },
  credit: { code: 429, status: "RESOURCE_EXHAUSTED", message: "Quota exceeded." },
  auth: { code: 401, status: "UNAUTHENTICATED", message: "Please sign in again." },
  blocked: { code: 403, status: "PERMISSION_DENIED", message: "Your account is suspended." },
  model: { code: 404, status: "NOT_FOUND", message: "models/nope is not found for API version v1" },
  overloaded: { code: 503, status: "UNAVAILABLE", message: "The service is overloaded." },
};

/** The tool's names for its deeds, and the kinds that its protocol gives them. */
const DEEDS = {
  // Each entry turns a deed into the tool's name, the protocol's kind and the parameters. `Run`
  // leaves the kind out, `Session` sends all three. The functions must also bear an empty deed,
  // because `Run.open` calls them with `{}` just to learn the names.
  read: ({ file }) => ["view_file", "read", { AbsolutePath: file }],
  write: ({ file, text }) => ["write_to_file", "edit", { TargetFile: file, CodeContent: text }],
  run: ({ command }) => ["run_command", "execute", { CommandLine: command, Cwd: process.cwd() }],
  fetch: ({ url }) => ["read_url_content", "fetch", { Url: url }],
  search: ({ query }) => ["search_web", "fetch", { query }],
};

/**
 * The order of the checks matters: `acp --login` must be caught before plain `acp`, which would
 * start a session and wait for messages. Whatever is left is a single run whose prompt arrives on
 * standard input.
 */
export async function play(folder) {
  const tool = standIn("agy", folder);
  const { args, account } = tool;
  if (args[0] === "--version") return print("1.5.22");
  if (args[0] === "acp" && args[1] === "--login") return signIn(tool);
  if (args.includes("/usage")) return usage(tool);
  if (args[0] === "acp") return new Session(tool).serve();

  const input = await readInput();
  tool.called(input);
  const prompt = JSON.parse(input).message.content;
  const asked = valueOf(args, "--conversation");
  const known = asked !== undefined && tool.recall(asked) !== null;
  const run = new Run(known ? asked : randomUUID(), tool); // an unknown conversation starts a new one
  run.open();
  // Comes after `open`, so a run without a login still prints its `init` line before it fails.
  if (!account.loggedIn) return run.fail("auth");
  const access = valueOf(args, "--mode") === "plan" ? "read-only" : "edit";
  return perform({ tool, steps: tool.scenario(prompt), prompt, access, voice: run });
}

/**
 * The account's email is kept in a log line below `HOME`, so the environment decides whose home
 * the login belongs to.
 */
function signIn(tool) {
  const keepLogin = (email) => {
    const log = join(process.env.HOME, ".gemini", "antigravity-cli", "cli.log");
    writeOwn(log, `I0101 applyAuthResult: email=${email}, tier=pro\n`);
  };
  return login(tool, "https://accounts.google.com/o/oauth2/auth?client_id=agy", { keepLogin });
}

function usage(tool) {
  tool.called("");
  // An account without figures of its own falls back to `USED`.
  const { loggedIn, used = USED } = tool.account;
  if (!loggedIn) {
    process.stderr.write(`AGY_ERROR: ${JSON.stringify(FAILURES.auth)}\n`);
    return leave(1);
  }
  // Turns percent used into the fraction left: 20 becomes 0.8 and 55 becomes 0.45. The reset time
  // lies the given hours ahead of now.
  const bucket = (window, percent, hours) => ({
    window,
    remaining_fraction: (100 - percent) / 100,
    reset_time: new Date(Date.now() + hours * 3_600_000).toISOString(),
  });
  const buckets = [bucket("5h", used[0], 3), bucket("weekly", used[1], 90)];
  const data = { groups: [{ name: "Gemini", buckets }] };
  print({ status: "SUCCESS", num_turns: 0, command: { name: "usage", data } });
  return leave(0);
}

/**
 * The voice of a run that cannot ask anybody: it prints events as JSON lines and decides by itself
 * what is allowed. `perform` drives it through the same methods that `Session` has, which is why
 * some of them are empty here.
 */
class Run {
  #said = "";
  #open = null;

  constructor(conversation, tool) {
    this.conversation = conversation;
    this.tool = tool;
  }

  #step(step_update) {
    print({ event: "step_update", conversation_id: this.conversation, step_update });
  }

  open() {
    const init = {
      cwd: process.cwd(),
      model: MODEL,
      tools: Object.keys(DEEDS).map((deed) => DEEDS[deed]({})[0]),
    };
    print({ event: "init", conversation_id: this.conversation, init });
  }

  think() {}

  say(text) {
    // Each piece is sent as it comes and also gathered, because the final result repeats the whole
    // response.
    this.#said += text;
    this.#step({ step_type: "agent_response", state: "ACTIVE", text_delta: text });
  }

  act(deed) {
    const [tool_name, , parameters] = DEEDS[deed.kind](deed);
    // Kept so that `done` can send the same step again with its end state. There is room for one,
    // so a deed must be done before the next begins.
    this.#open = { step_type: "tool", tool_name, tool_info: { parameters } };
    this.#step({ ...this.#open, state: "ACTIVE" });
    const planning = valueOf(this.tool.args, "--mode") === "plan";
    const writes = deed.kind === "write" || deed.kind === "run";
    // Plan mode refuses writes and commands; in any mode a write outside the workspace is refused.
    // So a write inside it passes in edit mode and fails in plan mode, while reading and fetching
    // are always allowed.
    const allow = !(writes && planning) && !(deed.kind === "write" && !isInside(deed.file));
    const command = `Permission check failed for command "${deed.command}"`;
    return { allow, message: deed.kind === "run" ? command : "Outside the workspace" };
  }

  done(_deed, { ok, text }) {
    this.#step({
      ...this.#open,
      state: ok ? "DONE" : "ERROR",
      ...(!ok && { error: { message: text } }),
    });
  }

  todo() {}

  /**
   * The question goes out as ordinary text and counts as unanswered, since no reply can reach this
   * kind of run.
   */
  ask(question, options) {
    this.say(`${question} (${options.join(" / ")})`);
    return { allow: false, text: "" };
  }

  plan(text) {
    this.say(text);
    return { allow: false, text: "" };
  }

  compact() {
    this.#step({ step_type: "checkpoint", state: "DONE" });
  }

  fail(kind) {
    process.stderr.write(`AGY_ERROR: ${JSON.stringify(FAILURES[kind])}\n`);
    return leave(1);
  }

  finish(structured, { stay = false } = {}) {
    const schema = valueOf(this.tool.args, "--json-schema");
    // Given output wins over a sample made from the schema. With neither, the value is undefined
    // and the result has no `structured_output` at all.
    const value = structured ?? (schema && sample(JSON.parse(schema)));
    // Done before `leave`, so that a later call with `--conversation` can recall this id.
    this.tool.remember(this.conversation, {});
    this.tool.spend(USED);
    const result = {
      status: "SUCCESS",
      conversation_id: this.conversation,
      response: this.#said,
      ...(value !== undefined && { structured_output: value }),
      usage: { input_tokens: 900, cache_read_tokens: 700, output_tokens: 40 },
    };
    print({ event: "result", result });
    return stay ? undefined : leave(0);
  }
}

/** One session of the Agent Client Protocol, in which every deed asks first. */
class Session {
  #id = "";
  #mode = "default";
  /**
   * The id of the request being answered, or null between turns. While it is null, updates and
   * endings print nothing.
   */
  #prompt = null;
  #cancelled = false;
  /**
   * Resolvers of the permission questions still open, by the id of the request that this side
   * sent.
   */
  #waiting = new Map();
  #ids = 100;
  #calls = 0;

  constructor(tool) {
    this.tool = tool;
  }

  async serve() {
    this.tool.called("");
    for await (const line of createInterface({ input: process.stdin })) {
      const message = JSON.parse(line);
      // A message without a method answers one of our own questions. Requests are handled without
      // awaiting them: a prompt may stand still until a permission is answered, and that answer
      // can only be read if this loop goes on.
      if (message.method === undefined) {
        this.#waiting.get(message.id)?.(message);
        this.#waiting.delete(message.id);
      } else void this.#handle(message);
    }
  }

  async #handle({ id, method, params }) {
    this.tool.note({ heard: method, params });
    const answer = (result) => print({ jsonrpc: "2.0", id, result });
    switch (method) {
      case "initialize":
        return answer({ protocolVersion: 1, agentCapabilities: { loadSession: true } });
      case "session/new":
        this.#id = randomUUID();
        return answer({ sessionId: this.#id });
      case "session/resume":
        // An unknown session is no error: the reply carries a fresh id, and only comparing it with
        // the one sent shows that nothing was resumed.
        this.#id = this.tool.recall(params.sessionId) ? params.sessionId : randomUUID();
        return answer({ sessionId: this.#id });
      case "session/set_mode":
        this.#mode = params.modeId;
        return answer({});
      case "session/set_model":
        return answer({});
      case "session/cancel":
        // The prompt is answered right away, though `perform` may still be working. What it
        // reports afterwards is muted, and the flag makes `finish` return without remembering or
        // spending anything.
        this.#cancelled = true;
        return this.#end("cancelled");
      case "session/prompt": {
        // Held back because the response to a prompt comes at the end of the turn, from `#end` or
        // `fail`, after all its updates.
        this.#prompt = id;
        if (!this.tool.account.loggedIn) return this.fail("auth");
        const prompt = params.prompt.map((part) => part.text).join("");
        const steps = this.tool.scenario(prompt);
        return perform({ tool: this.tool, steps, prompt, access: "edit", voice: this });
      }
      default:
        return print({ jsonrpc: "2.0", id, error: { code: -32601, message: "Method not found" } });
    }
  }

  #update(update) {
    if (this.#prompt === null) return;
    const params = { sessionId: this.#id, update };
    print({ jsonrpc: "2.0", method: "session/update", params });
  }

  /**
   * Clearing the id afterwards means that a prompt gets one response, even when a second ending
   * follows.
   */
  #end(stopReason) {
    if (this.#prompt === null) return;
    const usage = { inputTokens: 900, cachedReadTokens: 700, outputTokens: 40 };
    print({ jsonrpc: "2.0", id: this.#prompt, result: { stopReason, usage } });
    this.#prompt = null;
  }

  think(text) {
    this.#update({ sessionUpdate: "agent_thought_chunk", content: { type: "text", text } });
  }

  say(text) {
    this.#update({ sessionUpdate: "agent_message_chunk", content: { type: "text", text } });
  }

  async act(deed) {
    const [name, kind, rawInput] = DEEDS[deed.kind](deed);
    // Takes the command, else the address, else the file's path relative to the project. A search
    // has none of these, so its tool name passes through `relative` and comes out as `search_web`.
    const title = deed.command ?? deed.url ?? relative(process.cwd(), deed.file ?? name);
    // `done` rebuilds this id from the same counter, so it must be called before the next deed
    // raises it.
    const toolCall = { toolCallId: `call_${++this.#calls}`, name, title, kind, rawInput };
    this.#update({ sessionUpdate: "tool_call", status: "pending", ...toolCall });
    // Reads go ahead unasked, and so do writes inside the workspace once the mode is no longer
    // `default`. Commands, fetches and searches ask in every mode.
    const free =
      deed.kind === "read" ||
      (deed.kind === "write" && this.#mode !== "default" && isInside(deed.file));
    if (free) return { allow: true };
    const id = this.#ids++;
    const options = [
      { optionId: "yes", name: "Allow", kind: "allow_once" },
      { optionId: "always", name: "Always", kind: "allow_always" },
      { optionId: "no", name: "Reject", kind: "reject_once" },
    ];
    // The resolver is stored before the question is printed, so the reply finds it waiting.
    const answered = new Promise((done) => this.#waiting.set(id, done));
    const params = { sessionId: this.#id, toolCall, options };
    print({ jsonrpc: "2.0", id, method: "session/request_permission", params });
    const { result } = await answered;
    this.tool.note({ asked: name, input: rawInput, answer: result });
    // A reply without a result, such as a protocol error, counts as a refusal.
    return { allow: result?.outcome?.optionId === "yes", message: "The user refused." };
  }

  done(_deed, { ok }) {
    const status = ok ? "completed" : "failed";
    this.#update({ sessionUpdate: "tool_call_update", toolCallId: `call_${this.#calls}`, status });
  }

  todo(items) {
    const entries = items.map(([content, status]) => ({ content, status, priority: "medium" }));
    this.#update({ sessionUpdate: "plan", entries });
  }

  ask(question, options) {
    this.say(`${question} (${options.join(" / ")})`);
    return { allow: false, text: "" };
  }

  plan(text) {
    this.say(text);
    return { allow: false, text: "" };
  }

  compact() {}

  /**
   * Unlike in `Run`, the failure is the response to the prompt and the process stays, ready for
   * further messages.
   */
  fail(kind) {
    const { message } = FAILURES[kind];
    print({ jsonrpc: "2.0", id: this.#prompt, error: { code: -32000, message } });
    this.#prompt = null;
  }

  finish() {
    if (this.#cancelled) return;
    this.tool.remember(this.#id, {});
    this.tool.spend(USED);
    // Must come before `#end`, which clears the prompt and would leave this update unsent.
    this.#update({ sessionUpdate: "usage_update", used: 12_000, size: 1_000_000 });
    this.#end("end_turn");
  }
}
