// The scripted `claude`: stream JSON as Claude Code 2.1 prints it.
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { startApprover } from "./approver.mjs";
import { isInside, perform } from "./perform.mjs";
import { sample } from "./sample.mjs";
import { leave, login, print, readInput, sleep, standIn, valueOf } from "./stand-in.mjs";

const MODEL = "claude-opus-5-6";
/** Percent of the five-hour and the weekly window, as long as nothing else is known. */
const USED = [12, 30];
/**
 * Options that take a value. Apart from -p and --verbose, an option has to stand here to be
 * accepted at all.
 */
const VALUES = [
  "--output-format",
  "--model",
  "--effort",
  "--resume",
  "--json-schema",
  "--append-system-prompt",
  "--permission-mode",
  "--allowedTools",
  "--disallowedTools",
  "--mcp-config",
  "--permission-prompt-tool",
  "--tools",
  "--settings",
  "--max-turns",
];

/**
 * Checks go from cheap to costly: the options before the prompt is read, the session before the
 * approver starts, the login after the init record. Early failures therefore go to stderr alone,
 * while a missing login is told within the stream. What remains is handed to perform with the Run
 * as its voice.
 */
export async function play(folder) {
  const tool = standIn("claude", folder);
  const { args, account } = tool;
  if (args[0] === "--version") return print("2.1.356 (Claude Code)");
  if (args[0] === "auth") return auth(tool);

  for (let at = 0; at < args.length; at++) {
    // Steps over the value, so that it is not taken for an option: in "-p --model x" the match at
    // 1 moves to 2 and the loop goes on at 3.
    if (VALUES.includes(args[at])) at++;
    else if (args[at] !== "-p" && args[at] !== "--verbose") {
      tool.called("");
      process.stderr.write(`error: unknown option '${args[at]}'\n`);
      return leave(1);
    }
  }
  const prompt = await readInput();
  tool.called(prompt);

  const resumed = valueOf(args, "--resume");
  // A new session counts from zero. A session that cannot be recalled leaves memory empty, which
  // ends the run below.
  const memory = resumed === undefined ? { input: 0, output: 0 } : tool.recall(resumed);
  if (!memory) {
    process.stderr.write(`No conversation found with session ID: ${resumed}\n`);
    return leave(1);
  }
  const session = resumed ?? randomUUID();
  const run = new Run(session, memory, args, tool);
  // Answered before the approver starts and before the login is checked, as it needs neither.
  if (prompt.trim() === "/usage") return run.usage(account);

  const config = valueOf(args, "--mcp-config");
  const promptTool = valueOf(args, "--permission-prompt-tool");
  if (config && promptTool)
    try {
      run.approver = await startApprover(config, promptTool);
    } catch (error) {
      process.stderr.write(`Error: MCP tool ${promptTool} not found: ${error.message}\n`);
      return leave(1);
    }
  run.open();
  if (!account.loggedIn) return run.fail("login");
  // Without --permission-mode the Run's mode is "none", which gives "read-only". With
  // "acceptEdits" and Write on offer it is "edit"; "plan" goes before both. The value is fixed
  // here for the whole scenario, even if an approved plan changes the mode later.
  const edits = run.mode !== "plan" && run.has("Write") && run.mode !== "none";
  const access = run.mode === "plan" ? "plan" : edits ? "edit" : "read-only";
  return perform({ tool, steps: tool.scenario(prompt), prompt, access, voice: run });
}

/**
 * Whatever follows "auth" other than "login" is answered as a status query, with exit code 0 when
 * logged in and 1 when not.
 */
function auth(tool) {
  const { args, account } = tool;
  if (args[1] === "login") return login(tool, "https://claude.ai/oauth/authorize?code=true");
  const { loggedIn, email = null, plan = "max" } = account;
  // With a key in the environment a logged-in account reports "api_key" and tells no subscription.
  const key = Boolean(process.env.ANTHROPIC_API_KEY);
  const status = loggedIn
    ? { loggedIn, authMethod: key ? "api_key" : "claude.ai", apiProvider: "firstParty", email }
    : { loggedIn, authMethod: "none", apiProvider: "firstParty" };
  tool.called("");
  print(
    JSON.stringify({ ...status, ...(loggedIn && !key && { subscriptionType: plan }) }, null, 2),
  );
  return leave(loggedIn ? 0 : 1);
}

/** Failures as the tool tells them: the answer's machine code and text, and whether a limit is told too. */
const FAILURES = {
  quota: ["rate_limit", "You've hit your 5-hour limit · resets 8am (UTC)"],
  credit: ["billing_error", "Credit balance is too low"],
  auth: ["authentication_failed", "Invalid API key · Fix external API key"],
  login: ["authentication_failed", "Not logged in · Please run /login"],
  blocked: ["authentication_failed", "API Error: 403 Your account has been disabled."],
  model: ["model_not_found", "There's an issue with the selected model. It may not exist."],
  overloaded: ["server_error", "API Error: 529 Overloaded. This is a server-side issue."],
};

/**
 * Turns a deed of perform into the tool's name and input. The keys are the values of deed.kind, so
 * a new kind needs an entry here before act can tell it.
 */
const DEEDS = {
  read: ({ file }) => ["Read", { file_path: file }],
  write: ({ file, text }) => ["Write", { file_path: file, content: text }],
  run: ({ command, why }) => ["Bash", { command, ...(why && { description: why }) }],
  fetch: ({ url }) => ["WebFetch", { url, prompt: "What does it say?" }],
  search: ({ query }) => ["WebSearch", { query }],
};

/**
 * The voice that perform speaks through. A tool call runs in three steps: #call prints it and
 * hands out its id, #may decides on it, and #results prints the outcome under the same id. Each
 * result also raises #answers, from which finish derives the turns, tokens and cost.
 */
class Run {
  approver = null;
  /**
   * Also names the messages: those printed between two results share one id, as parts of the same
   * answer.
   */
  #answers = 0;
  #ids = 0;
  /**
   * The id of the call that act has printed and done has yet to close. There is room for one, so
   * deeds must not overlap.
   */
  #open = null;
  /**
   * The last told state of each task, by its place in the list.
   */
  #todo = [];
  #background = 0;

  constructor(session, memory, args, tool) {
    this.session = session;
    this.memory = memory;
    this.args = args;
    this.tool = tool;
    this.mode = valueOf(args, "--permission-mode") ?? "none";
    // Reads a comma-separated option afresh: "Read,Bash(git *)" gives two rules, and an absent
    // option gives none.
    this.rules = (name) => (valueOf(args, name) ?? "").split(",").filter(Boolean);
  }

  #tell(record) {
    print({ ...record, session_id: this.session, uuid: randomUUID() });
  }

  #usage(tokens) {
    return { input_tokens: tokens, cache_creation_input_tokens: 0, cache_read_input_tokens: 0 };
  }

  /**
   * With an error in extra the message is marked as synthetic and counts no input tokens. The
   * fields of extra land beside the message, not in it.
   */
  #assistant(part, extra) {
    const message = {
      id: `msg_${this.#answers}`,
      type: "message",
      role: "assistant",
      model: extra?.error ? "<synthetic>" : MODEL,
      content: [part],
      usage: { ...this.#usage(extra?.error ? 0 : 100), output_tokens: 1 },
    };
    const timestamp = new Date().toISOString();
    this.#tell({ type: "assistant", message, parent_tool_use_id: null, timestamp, ...extra });
  }

  #results(id, content, is_error, tool_use_result) {
    const part = { tool_use_id: id, type: "tool_result", content, is_error };
    const message = { role: "user", content: [part] };
    this.#tell({ type: "user", message, parent_tool_use_id: null, tool_use_result });
    this.#answers++; // the model answers afresh after every result
  }

  /**
   * Without --tools every tool is on offer.
   */
  has(name) {
    const offered = valueOf(this.args, "--tools");
    return offered === undefined || offered.split(",").includes(name);
  }

  /**
   * "Bash(git *)" splits into the tool "Bash" and the pattern "git *"; a bare "Bash" has no
   * pattern and fits any input. A rule for Edit covers Write too. A rule that does not parse
   * leaves the tool undefined and so fits nothing.
   */
  #matches(rule, name, input) {
    const [, tool, pattern] = /^(\w+)(?:\((.*)\))?$/.exec(rule) ?? [];
    if (tool !== name && !(tool === "Edit" && name === "Write")) return false;
    if (pattern === undefined) return true;
    // A command is compared by its beginning, after a closing " *" is cut: "git *" becomes "git",
    // which "git status" starts with.
    if (input.command !== undefined) return input.command.startsWith(pattern.replace(/ ?\*$/, ""));
    // For files this is the one pattern understood: "src/.env.local" fits, "src/my.env" does not.
    // Any other pattern fits no file.
    return pattern === "**/.env*" && /(^|[\\/])\.env[^\\/]*$/.test(input.file_path ?? "");
  }

  /**
   * The order matters: a tool that is not on offer or is denied is refused before the allowing
   * rules and the mode are looked at, so a denial beats even "bypassPermissions". What is still
   * undecided goes to the approver, and without one it is refused.
   */
  async #may(name, input, id) {
    if (!this.has(name)) return { allow: false, message: `No such tool available: ${name}` };
    const denied = this.rules("--disallowedTools").some((rule) => this.#matches(rule, name, input));
    if (denied) return { allow: false, message: `Permission to use ${name} has been denied.` };
    const allowed = this.rules("--allowedTools").some((rule) => this.#matches(rule, name, input));
    // These two need a person's answer, so "auto" and "bypassPermissions" do not free them; only
    // an allowing rule does.
    const question = name === "AskUserQuestion" || name === "ExitPlanMode";
    const free =
      allowed ||
      (name === "Read" && isInside(input.file_path)) ||
      (this.mode === "acceptEdits" && name === "Write" && isInside(input.file_path)) ||
      (!question && (this.mode === "auto" || this.mode === "bypassPermissions"));
    if (free) return { allow: true, input };
    if (!this.approver)
      return { allow: false, message: `Claude requested permissions to use ${name}.` };
    const answer = await this.approver.ask(name, input, id);
    // Notes just the questions that reached the approver, not what the rules settled.
    this.tool.note({ asked: name, input, answer });
    return answer;
  }

  #call(name, input) {
    const id = `toolu_${++this.#ids}`;
    this.#assistant({ type: "tool_use", id, name, input });
    return id;
  }

  open() {
    const tools = valueOf(this.args, "--tools")?.split(",") ?? [
      "AskUserQuestion",
      "Bash",
      "Edit",
      "ExitPlanMode",
      "Read",
      "WebFetch",
      "WebSearch",
      "Write",
    ];
    this.#tell({
      type: "system",
      subtype: "init",
      cwd: process.cwd(),
      tools: tools.filter(Boolean),
      model: valueOf(this.args, "--model") ?? MODEL,
      permissionMode: this.mode,
      claude_code_version: "2.1.356",
    });
  }

  think(thinking) {
    this.#assistant({ type: "thinking", thinking, signature: "c2ln" });
  }

  say(text) {
    this.#assistant({ type: "text", text });
  }

  /**
   * The call is printed before it is decided, so a refused deed shows up as well and gets its
   * result through done.
   */
  async act(deed) {
    const [name, input] = DEEDS[deed.kind](deed);
    const id = this.#call(name, input);
    this.#open = id;
    return this.#may(name, input, id);
  }

  done(_deed, { ok, text }) {
    this.#results(this.#open, text, !ok);
  }

  /**
   * Compares the list with the last one by position. A first list of A completed and B pending
   * makes three calls: create A, update A, create B. Tasks missing from a shorter list later are
   * left as they are.
   */
  todo(items) {
    for (const [at, [subject, state]] of items.entries()) {
      const taskId = String(at + 1);
      if (this.#todo[at] === undefined) {
        const id = this.#call("TaskCreate", { subject, description: subject });
        const text = `Task #${taskId} created successfully: ${subject}`;
        this.#results(id, text, false, { task: { id: taskId, subject } });
        this.#todo[at] = "pending";
      }
      // A new task starts as "pending", so one that should be pending needs no update.
      if (this.#todo[at] === state) continue;
      const id = this.#call("TaskUpdate", { taskId, status: state });
      this.#results(id, `Updated task #${taskId} status`, false, { success: true, taskId });
      this.#todo[at] = state;
    }
  }

  async ask(question, options) {
    const choices = options.map((label) => ({ label, description: "" }));
    const input = {
      questions: [{ question, header: "Question", multiSelect: false, options: choices }],
    };
    const id = this.#call("AskUserQuestion", input);
    const answer = await this.#may("AskUserQuestion", input, id);
    // The chosen answer comes back in the approver's updated input, under the text of the
    // question. If it is missing, the text is empty though the call was allowed.
    const text = answer.allow ? (answer.input.answers?.[question] ?? "") : answer.message;
    this.#results(id, answer.allow ? `"${question}"="${text}"` : text, !answer.allow);
    return { allow: answer.allow, text };
  }

  async plan(plan) {
    const home = process.env.CLAUDE_CONFIG_DIR ?? join(process.env.HOME ?? "", ".claude");
    const planFilePath = join(home, "plans", "plan.md");
    // Tells of a written plan file without asking for permission and without touching the disk;
    // just the records are printed.
    const wrote = this.#call("Write", { file_path: planFilePath, content: plan });
    this.#results(wrote, `File created successfully at: ${planFilePath}`, false);
    const input = { plan, planFilePath };
    const id = this.#call("ExitPlanMode", input);
    const { allow, message } = await this.#may("ExitPlanMode", input, id);
    const text = allow ? "User has approved your plan. You can now start coding." : message;
    this.#results(id, text, !allow);
    // The new mode frees nothing by itself: later writes need an allowing rule or the approver's
    // consent.
    if (allow) this.mode = "manual";
    return { allow, text };
  }

  compact() {
    this.#tell({
      type: "system",
      subtype: "compact_boundary",
      compact_metadata: { trigger: "auto" },
    });
  }

  /**
   * Takes fractions, not percent: 12 percent is 0.12. A window without a figure is left out, and
   * both share one reset time, given in seconds from now.
   */
  limits({ fiveHour, weekly, resets = 3600 }) {
    const resetsAt = Math.floor(Date.now() / 1000) + resets;
    const window = (utilization) => ({ utilization, resetsAt });
    const unifiedWindows = {
      ...(fiveHour !== undefined && { five_hour: window(fiveHour) }),
      ...(weekly !== undefined && { seven_day: window(weekly) }),
    };
    this.#tell({
      type: "rate_limit_event",
      rate_limit_info: { status: "allowed", rateLimitType: "five_hour", resetsAt, unifiedWindows },
    });
  }

  /** A command that goes on behind the answer; the tool stays until it has ended. */
  background(seconds) {
    const task = { task_id: "task-1", task_type: "local_bash" };
    this.#tell({ type: "system", subtype: "task_started", is_backgrounded: true, ...task });
    // Waited for in #end, after the result has been printed.
    this.#background = seconds;
  }

  /**
   * Ends with the subtype "success" and is_error set, so a reader has to look at the flag. The 0
   * means that a failed run adds no turns or tokens to the session, whatever it did before. An
   * unknown kind throws here.
   */
  fail(kind, resets = 3600) {
    const [error, text] = FAILURES[kind];
    if (kind === "quota") {
      const resetsAt = Math.floor(Date.now() / 1000) + resets;
      const rate_limit_info = { status: "rejected", resetsAt, rateLimitType: "five_hour" };
      this.#tell({ type: "rate_limit_event", rate_limit_info });
    }
    this.#assistant({ type: "text", text }, { error, is_api_error_message: true });
    return this.#end({ subtype: "success", is_error: true, result: text }, 0);
  }

  finish(structured, { stay = false } = {}) {
    const schema = valueOf(this.args, "--json-schema");
    // The scenario's own value goes first, then one made up from the schema; with neither, no
    // structured output is told.
    const value = structured ?? (schema === undefined ? undefined : sample(JSON.parse(schema)));
    // Has to come before #answers is read below, as its result counts as one more answer.
    if (value !== undefined)
      this.#results(this.#call("StructuredOutput", value), "Provided.", false);
    const [fiveHour, weekly] = this.tool.spend(USED);
    if (this.tool.account.tells) this.limits({ fiveHour: fiveHour / 100, weekly: weekly / 100 });
    const structured_output = value === undefined ? {} : { structured_output: value };
    const result = { subtype: "success", is_error: false, result: "Done.", ...structured_output };
    // One is added for the closing answer: after two tool results it makes 3 answers, thus 300
    // input and 60 output tokens.
    return this.#end(result, this.#answers + 1, stay);
  }

  /**
   * Saves the session's new totals before the result is printed, so that a later --resume goes on
   * from them. The usage covers this run, the cost the whole session: a new one with 300 input and
   * 60 output tokens costs (1500 + 900) / 1,000,000 = 0.0024.
   */
  async #end(result, answers, stay = false) {
    const spent = { input: 100 * answers, output: 20 * answers };
    const total = {
      input: this.memory.input + spent.input,
      output: this.memory.output + spent.output,
    };
    this.tool.remember(this.session, total);
    const cost = ({ input, output }) => (input * 5 + output * 15) / 1_000_000;
    const of = (tokens) => ({
      [MODEL]: {
        inputTokens: tokens.input,
        outputTokens: tokens.output,
        cacheReadInputTokens: 0,
        cacheCreationInputTokens: 0,
        costUSD: cost(tokens),
        contextWindow: 1_000_000,
      },
    });
    this.#tell({
      type: "result",
      ...result,
      num_turns: answers,
      total_cost_usd: cost(total),
      usage: { ...this.#usage(spent.input), output_tokens: spent.output },
      modelUsage: of(total),
      model_usage_since_last_result: answers ? of(spent) : {},
    });
    this.approver?.stop();
    // The caller keeps the process alive after its result, so it neither waits nor leaves.
    if (stay) return;
    await sleep(this.#background * 1000);
    await leave(result.is_error ? 1 : 0);
  }

  /** The account's usage, which costs neither a turn nor money. */
  usage({ used = USED }) {
    // The caller skips its own open for this prompt, so the init record is printed here.
    this.open();
    const day = (days) => {
      const at = new Date(Date.now() + days * 86_400_000);
      const month = at.toLocaleString("en-US", { month: "short", timeZone: "UTC" });
      return `resets ${month} ${at.getUTCDate()}, 8am (UTC)`;
    };
    const result = [
      "You are currently using your subscription to power your Claude Code usage",
      "",
      `Current session: ${used[0]}% used · ${day(1)}`,
      `Current week (all models): ${used[1]}% used · ${day(5)}`,
    ].join("\n");
    return this.#end({ subtype: "success", is_error: false, result }, 0);
  }
}
