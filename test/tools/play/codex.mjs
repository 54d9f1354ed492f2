// The scripted `codex`: the JSON events of `codex exec`, its log of each thread, and its app server.
import { randomUUID } from "node:crypto";
import { appendFileSync, existsSync, mkdirSync, readFileSync, readdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { createInterface } from "node:readline";
import { isInside, perform } from "./perform.mjs";
import { sample } from "./sample.mjs";
import { leave, login, print, readInput, standIn, valueOf, writeOwn } from "./stand-in.mjs";

const WINDOW = 258_400;
const USED = [42, 7];

/**
 * Dispatches on the first argument, then plays "exec". The thread is recalled before anything is
 * printed, so an unknown one fails on stderr alone, while a missing login is told as a failed turn
 * after the opening events.
 */
export async function play(folder) {
  const tool = standIn("codex", folder);
  const { args, account } = tool;
  if (args[0] === "--version") return print("codex-cli 0.177.3");
  // Has to stand before the plain "login", which would otherwise start a sign-in for a status
  // query.
  if (args[0] === "login" && args[1] === "status") return status(tool);
  if (args[0] === "login") return signIn(tool);
  if (args[0] === "app-server") return appServer(tool);

  // Searched for anywhere, since options may stand before it.
  const exec = args.indexOf("exec");
  const prompt = await readInput();
  tool.called(prompt);
  if (exec < 0) {
    process.stderr.write(`error: unexpected argument '${args[0]}' found\n`);
    return leave(2);
  }
  if (!inRepository(process.cwd())) {
    process.stderr.write(
      "Not inside a trusted directory and --skip-git-repo-check was not specified.\n",
    );
    return leave(1);
  }
  // The thread's id is the last argument but one: "exec resume abc -" gives "abc".
  const resumed = args.includes("resume") ? args.at(-2) : undefined;
  const memory = resumed === undefined ? { input: 0, output: 0 } : tool.recall(resumed);
  if (!memory) {
    const cause = `no rollout found for thread id ${resumed}`;
    process.stderr.write(`Error: thread/resume: thread/resume failed: ${cause} (code -32600)\n`);
    return leave(1);
  }
  // The flag goes before any -s that is given too.
  const sandbox = args.includes("--approve-for-me") ? "workspace-write" : valueOf(args, "-s");
  const run = new Run(resumed ?? randomUUID(), memory, sandbox, tool);
  run.open();
  if (!account.loggedIn) return run.fail("auth");
  const access = sandbox === "read-only" ? "read-only" : "edit";
  return perform({ tool, steps: tool.scenario(prompt), prompt, access, voice: run });
}

/**
 * Climbs until it finds a .git, be it a folder or a file. At the root dirname returns its own
 * argument, which ends the climb.
 */
function inRepository(folder) {
  if (existsSync(join(folder, ".git"))) return true;
  return dirname(folder) !== folder && inRepository(dirname(folder));
}

function status(tool) {
  tool.called("");
  const { loggedIn } = tool.account;
  process.stderr.write(loggedIn ? "Logged in using ChatGPT\n" : "Not logged in\n");
  return leave(loggedIn ? 0 : 1);
}

function signIn(tool) {
  // Handed to login as a callback. The address sits base64url-coded in the middle of three parts
  // joined by dots, where a reader of a JWT looks for the claims.
  const keepLogin = (email) => {
    const home = process.env.CODEX_HOME ?? join(process.env.HOME, ".codex");
    const payload = Buffer.from(JSON.stringify({ email })).toString("base64url");
    const tokens = { id_token: `e30.${payload}.c2ln` };
    writeOwn(join(home, "auth.json"), JSON.stringify({ auth_mode: "chatgpt", tokens }));
  };
  if (!tool.args.includes("--device-auth"))
    return login(tool, "https://auth.openai.com/oauth/authorize?client_id=codex", { keepLogin });
  // The first eight characters of a UUID are hex digits, so the code looks like "3F2A-9C01B".
  const code = `${randomUUID().slice(0, 4)}-${randomUUID().slice(0, 5)}`.toUpperCase();
  return login(tool, "https://auth.openai.com/codex/device?from=cli", { code, keepLogin });
}

/** When a window of so many minutes begins anew. */
const resetOf = (minutes) => Math.floor(Date.now() / 1000) + minutes * 30;

/** Ends without an answer when its input closes, as the real one does. */
async function appServer(tool) {
  tool.called("");
  // The reset lies half a window ahead: for 300 minutes it is 300 * 30 = 9000 seconds from now.
  const window = (usedPercent, windowDurationMins) => ({
    usedPercent,
    windowDurationMins,
    resetsAt: resetOf(windowDurationMins),
  });
  const [primary, secondary] = tool.account.used ?? USED;
  // Reads one request per line and answers the two methods below; others get no reply. The loop,
  // and with it the function, ends when stdin closes.
  for await (const line of createInterface({ input: process.stdin })) {
    const { id, method } = JSON.parse(line);
    if (method === "initialize")
      print({ id, result: { userAgent: "app/0.177.3", platformOs: "linux" } });
    if (method === "account/rateLimits/read")
      print({
        id,
        result: {
          rateLimits: {
            limitId: "codex",
            primary: window(primary, 300),
            secondary: window(secondary, 10_080),
            planType: "plus",
          },
        },
      });
  }
}

const FAILURES = {
  quota: "You’ve hit your usage limit. Upgrade to Pro or try again at ",
  credit: "Quota exceeded. Check your plan and billing details.",
  auth: "unexpected status 401 Unauthorized: Incorrect API key provided: sk-fake.",
  blocked: "unexpected status 403 Forbidden: Your account has been disabled.",
  model: "The requested model 'gpt-nope' does not exist.",
  overloaded: "Selected model is at capacity. Please try a different model.",
};

/** "3:19 AM" today, "Jan 15th, 2027 8:00 AM" on any other day. */
function resetText(seconds) {
  const at = new Date(Date.now() + seconds * 1000);
  const time = at.toLocaleString("en-US", { hour: "numeric", minute: "2-digit" });
  // Compares calendar days in local time, so a reset shortly after midnight is told with its date.
  if (at.toDateString() === new Date().toDateString()) return time;
  const day = at.getDate();
  // 11 to 13 are sent to key 0, which has no entry, and so get "th": 12 becomes "12th", but 22
  // looks up 2 and becomes "22nd".
  const end = { 1: "st", 2: "nd", 3: "rd" }[day > 10 && day < 14 ? 0 : day % 10] ?? "th";
  const month = at.toLocaleString("en-US", { month: "short" });
  return `${month} ${day}${end}, ${at.getFullYear()} ${time}`;
}

/**
 * The voice for codex, with the same methods that perform calls without a check. It speaks twice:
 * events on stdout through print, and the thread's log on disk through #log. Permission is not
 * asked of anybody; act decides from the sandbox alone.
 */
class Run {
  #items = 0;
  /**
   * Starts at 1 for the closing answer and rises with each deed done.
   */
  #answers = 1;
  /**
   * The deed that act has announced, kept so that done can repeat its fields.
   */
  #item = null;

  constructor(thread, memory, sandbox, tool) {
    this.thread = thread;
    this.memory = memory;
    this.sandbox = sandbox;
    this.tool = tool;
  }

  open() {
    print({ type: "thread.started", thread_id: this.thread });
    print({ type: "turn.started" });
    this.#log({ type: "task_started", model_context_window: WINDOW });
  }

  /** The tool's own log of the thread, which the program reads for the true figures. */
  #log(payload) {
    const home = process.env.CODEX_HOME;
    if (!home) return; // never into the real tool's folder
    const sessions = join(home, "sessions");
    mkdirSync(sessions, { recursive: true });
    const known = readdirSync(sessions, { recursive: true });
    // A resumed thread goes on in the file it began, even if that lies in another day's folder.
    const old = known.find((name) => name.endsWith(`-${this.thread}.jsonl`));
    const at = new Date().toISOString();
    // The date, in UTC, becomes nested folders: "2027-01-15" gives 2027/01/15. In the file's name
    // the colons of the time turn into hyphens.
    const day = join(...at.slice(0, 10).split("-"));
    const name =
      old ?? join(day, `rollout-${at.slice(0, 19).replaceAll(":", "-")}-${this.thread}.jsonl`);
    mkdirSync(dirname(join(sessions, name)), { recursive: true });
    appendFileSync(
      join(sessions, name),
      `${JSON.stringify({ timestamp: at, type: "event_msg", payload })}\n`,
    );
  }

  #completed(item) {
    print({ type: "item.completed", item: { id: `item_${this.#items++}`, ...item } });
  }

  /**
   * Tells nothing, but has to exist, since perform calls it without a check, unlike limits and
   * background.
   */
  think() {}

  say(text) {
    this.#completed({ type: "agent_message", text });
  }

  /**
   * The item is announced under the current number without raising it; #completed then uses the
   * same number and raises it, so both events carry one id.
   */
  act(deed) {
    const item = {
      read: () => ({ type: "command_execution", command: `/bin/bash -lc 'cat ${deed.file}'` }),
      run: () => ({ type: "command_execution", command: `/bin/bash -lc '${deed.command}'` }),
      write: () => ({ type: "file_change", changes: [{ path: deed.file, kind: "update" }] }),
      fetch: () => ({ type: "web_search", query: deed.url }),
      search: () => ({ type: "web_search", query: deed.query }),
    }[deed.kind]();
    this.#item = item;
    print({
      type: "item.started",
      item: { id: `item_${this.#items}`, ...item, status: "in_progress" },
    });
    // What a command will do is not known beforehand, so "read-only" bars every command along with
    // the writes. "workspace-write" lets commands run but bars writing a file outside the working
    // folder.
    const writes = deed.kind === "write" || deed.kind === "run";
    const barred =
      (writes && this.sandbox === "read-only") ||
      (deed.kind === "write" && this.sandbox !== "danger-full-access" && !isInside(deed.file));
    return { allow: !barred, message: "writing is blocked by the sandbox" };
  }

  done(deed, { ok, code, text }) {
    const state = { status: ok ? "completed" : "failed" };
    // The exit code is null when a deed failed without one, as a barred command does. Both fields
    // are added for commands only.
    const command = { aggregated_output: text, exit_code: ok ? 0 : (code ?? null) };
    this.#completed({ ...this.#item, ...state, ...(this.#item.command && command) });
    this.#answers++;
  }

  todo(items) {
    const list = items.map(([text, state]) => ({ text, completed: state === "completed" }));
    this.#completed({ type: "todo_list", items: list });
  }

  /**
   * Nobody can answer here, so the question is told as a message and counts as refused; later
   * steps of the scenario can depend on that.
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
    this.#log({ type: "context_compacted" });
  }

  /**
   * Ends with code 1 and neither remembers totals nor logs tokens, so a failed turn leaves the
   * thread's figures as they were.
   */
  fail(kind, resets = 7200) {
    const message = FAILURES[kind] + (kind === "quota" ? `${resetText(resets)}.` : "");
    // A failed login is told as five attempts to reconnect before the final error; a reader must
    // not take the first error event for the end.
    if (kind === "auth")
      for (let turn = 1; turn <= 5; turn++)
        print({ type: "error", message: `Reconnecting... ${turn}/5 (${message})` });
    print({ type: "error", message });
    print({ type: "turn.failed", error: { message } });
    return leave(1);
  }

  finish(structured, { stay = false } = {}) {
    const schema = valueOf(this.tool.args, "--output-schema");
    // The option names a file here, whereas the scripted claude gets the schema itself as the
    // argument.
    const value = structured ?? (schema && sample(JSON.parse(readFileSync(schema, "utf8"))));
    // The structured answer is an ordinary message whose text is JSON.
    if (value !== undefined) this.say(JSON.stringify(value));
    // Of every 1200 input tokens 200 count as new and the rest as cached: 2400 give 2400 - 400 =
    // 2000 cached.
    const usage = (input, output) => ({
      input_tokens: input,
      cached_input_tokens: input - 200 * (input / 1200),
      cache_write_input_tokens: 0,
      output_tokens: output,
      reasoning_output_tokens: 0,
    });
    // Adds this run to what the thread had: a new thread with one deed has 2 answers, so 2400
    // input and 100 output tokens.
    const total = {
      input: this.memory.input + 1200 * this.#answers,
      output: this.memory.output + 50 * this.#answers,
    };
    this.tool.remember(this.thread, total);
    const all = usage(total.input, total.output);
    const [primary, secondary] = this.tool.spend(USED);
    const window = (used_percent, window_minutes) => ({
      used_percent,
      window_minutes,
      resets_at: resetOf(window_minutes),
    });
    // Holds both the thread's total and a single answer's share, which the event printed below
    // does not tell apart.
    this.#log({
      type: "token_count",
      info: {
        total_token_usage: all,
        last_token_usage: usage(1200, 50),
        model_context_window: WINDOW,
      },
      rate_limits: { primary: window(primary, 300), secondary: window(secondary, 10_080) },
    });
    // These are the figures of the whole thread, so after a resume they include the earlier runs.
    print({ type: "turn.completed", usage: all });
    return stay ? undefined : leave(0);
  }
}
