/*
 * Decides for one run whether a tool that the AI wants to use may go ahead. Each request arrives
 * as one line on a local pipe; once its token fits, it is answered at once by the plan hold, the
 * safety preset or a stored rule, or else put before the user as an event. Open questions lie in
 * `waiting` until an answer, the time limit, a closed connection or the end of the run settles
 * them. The bridge has to be started before the arguments from `claudeArgs` are of use, and closed
 * when the run ends.
 */
import { randomBytes, randomUUID, timingSafeEqual } from "node:crypto";
import { createServer } from "node:net";
import type { Socket } from "node:net";
import { join } from "node:path";
import { PLAN_TEXT_MAX, isReadablePlan } from "@app/shared/ipc/approvals";
import type { ApprovalEvent } from "@app/shared/ipc/events";
import type { SafetyPreset } from "@app/shared/ipc/settings";
import type { EventLog, LogFields } from "@app/shared/log";
import type { ApprovalRule } from "@app/shared/persisted/files/approval-rules";
import { APPROVAL_TIMEOUT_MS } from "@app/shared/runs/approval-classes";
import { errorName } from "../log/error-name.ts";
import { approvalDecision, coveredByRules } from "./decision.ts";
import type { PolicyContext } from "./folders.ts";
import { approvalTarget, planHeadline, questionHeadline } from "./headlines.ts";
import { policyCell } from "./policy.ts";
import { checkedAnswers, questionSet } from "./questions.ts";
import {
  ASK_DENY_MESSAGE,
  DENY_MESSAGE,
  PLAN_DECLINED,
  PLAN_HOLD,
  PLAN_MISSING,
  PLAN_TIMEOUT,
  PLAN_TOO_LONG,
  QUESTION_SKIPPED,
  QUESTION_TIMEOUT,
} from "./replies.ts";
import { parseRequest, readLine } from "./request-line.ts";
import { normalizeRoot, relocatePath } from "./rule-folders.ts";
import { ASK_USER_QUESTION, PLAN_TOOL, loggedTool } from "./tools.ts";

/** A rule that the user makes by an answer. */
export type NewApprovalRule = Pick<ApprovalRule, "kind" | "value">;

/** What the user has allowed for good in a project. */
interface RunRules {
  /**
   * Both methods take the folder whose rules count, which isn't always the one the run works in.
   */
  rulesFor(project: string): Promise<readonly NewApprovalRule[]>;
  add(project: string, rule: NewApprovalRule): Promise<unknown>;
}

export interface ApprovalBridgeOptions {
  readonly runId: string;
  /** The run's working folder. */
  readonly projectRoot: string;
  /** The folder whose rules count, when the run works in a copy of it. */
  readonly rulesRoot?: string;
  /** Nothing but questions passes until the user has approved a plan. */
  readonly plan?: boolean;
  /** The user wants to hear of everything that no rule covers. */
  readonly askAll?: boolean;
  /**
   * Makes the pipe's address from the run's token, so each run gets its own.
   */
  readonly pipePath: (token: string) => string;
  readonly timeoutMs?: number;
  readonly newId?: () => string;
  readonly log: EventLog;
  readonly home: string;
  readonly tempDirs: readonly string[];
  readonly preset: () => Promise<SafetyPreset>;
  /** Called after each request that no longer waits. */
  readonly settled?: () => void;
  readonly rules: RunRules;
  readonly emit: (event: ApprovalEvent) => void;
}

/**
 * `message` is used for a refusal, `remember` when an ordinary tool is allowed, and `answers` when
 * the AI has asked questions.
 */
export interface ApprovalAnswerExtra {
  readonly remember?: boolean;
  readonly message?: string;
  readonly answers?: Readonly<Record<string, string>>;
}

/** Where one run asks for permission, for as long as it lasts. */
export interface ApprovalBridge {
  readonly token: string;
  readonly pipe: string;
  start(): Promise<void>;
  /** False when this bridge has no such request, or can't take the answer. */
  answer(requestId: string, allow: boolean, extra?: ApprovalAnswerExtra): Promise<boolean>;
  /** The ids of the waiting requests, oldest first. */
  pending(): readonly string[];
  /** Tells of the waiting requests once more, for a page that has forgotten them. */
  announcePending(): void;
  /** What makes Claude Code ask here; the same list each time. */
  claudeArgs(exe: string, script: string): readonly string[];
  close(): Promise<void>;
}

/** What goes back over the pipe. */
interface ApprovalAnswerLine {
  readonly allow: boolean;
  readonly message?: string;
  readonly answers?: Readonly<Record<string, string>>;
}

/**
 * Goes into the log only; the AI learns no more than the answer and its message.
 */
type Why = "user" | "timeout" | "pipe_closed" | "closed";

interface Waiting {
  readonly event: ApprovalEvent;
  /** Takes it from the list, so that nobody else answers; the AI still waits. */
  readonly take: () => void;
  /** Answers the AI, once. */
  readonly settle: (answer: ApprovalAnswerLine, why: Why) => void;
}

export const APPROVAL_SERVER = "approver";
/**
 * Claude Code names a tool of an MCP server this way: mcp, the server, the tool, with two
 * underscores between them.
 */
export const APPROVAL_TOOL = `mcp__${APPROVAL_SERVER}__approve`;

/** Whoever asks waits a little longer than we do for the user. */
const CLIENT_MARGIN_MS = 5_000;

/**
 * timingSafeEqual throws when the lengths differ, so they are compared first. It takes equally
 * long wherever the first wrong byte is, so the time tells nothing about the token.
 */
export function tokenMatches(expected: string, given: unknown): boolean {
  if (typeof given !== "string") return false;
  const [a, b] = [Buffer.from(expected), Buffer.from(given)];
  return a.length === b.length && timingSafeEqual(a, b);
}

/** The scratch folders of the AI tools. */
export function defaultTempDirs(
  env: Readonly<Record<string, string | undefined>>,
  home: string,
): readonly string[] {
  // The first of the three that isn't empty counts; `||` also passes over a variable that is set
  // to nothing.
  const temp = env.TEMP || env.TMP || env.TMPDIR;
  return [
    ...(temp ? [temp] : []),
    join(home, ".claude"),
    ...(env.LOCALAPPDATA ? [join(env.LOCALAPPDATA, "Temp", "claude")] : []),
  ];
}

export function createApprovalBridge(options: ApprovalBridgeOptions): ApprovalBridge {
  const { runId, projectRoot, log, rules, home, tempDirs } = options;
  const { rulesRoot = projectRoot, timeoutMs = APPROVAL_TIMEOUT_MS, newId = randomUUID } = options;
  const context: PolicyContext = { projectRoot, home, tempDirs };
  // True when the run works in a copy; only then do folder rules have to be moved between the two
  // places.
  const inCopy = normalizeRoot(rulesRoot) !== normalizeRoot(projectRoot);
  const token = randomBytes(32).toString("hex");
  const pipe = options.pipePath(token);
  // A Map keeps the order of insertion, which is what makes pending() answer oldest first.
  const waiting = new Map<string, Waiting>();
  const connections = new Set<Socket>();
  // Turns false once, when the user approves a plan, and stays so for the rest of the run.
  let planHeld = options.plan === true;
  let closed = false;

  const server = createServer((socket) => {
    connections.add(socket);
    socket.on("close", () => connections.delete(socket));
    socket.on("error", () => {}); // The close that follows says all there is to say.
    readLine(socket, (line) => {
      // No usable line came, so there is nothing to judge, and the asker still gets a refusal.
      if (line === null) return reply(socket, { allow: false });
      // Whatever goes wrong while judging ends as a refusal; without this the asker would wait on
      // and the rejection would go unhandled.
      handle(socket, line).catch((error: unknown) => {
        log.warn("approval_request_failed", { runId, name: errorName(error) });
        reply(socket, { allow: false });
      });
    });
  });

  // A client that cannot get through is refused by its own side; nothing else may end because of it.
  server.on("error", () => {});

  function reply(socket: Socket, answer: ApprovalAnswerLine): void {
    if (!socket.destroyed) socket.end(`${JSON.stringify(answer)}\n`);
  }

  // Refuses without asking the user. The message goes to the AI, the short reason to the log.
  function refuse(socket: Socket, why: string, message: string, tool?: string): void {
    log.info("approval_answered", { runId, ...(tool && { tool }), allow: false, why });
    reply(socket, { allow: false, message });
  }

  /** Whether nobody waits for an answer any more. */
  const isOver = (socket: Socket): boolean => closed || socket.destroyed;

  async function readPreset(): Promise<SafetyPreset | null> {
    try {
      return await options.preset();
    } catch {
      log.warn("approval_preset_failed", { runId });
      // Without a preset nothing is allowed by policy or by rule, so the request goes to the user.
      return null;
    }
  }

  async function readRules(): Promise<readonly NewApprovalRule[]> {
    try {
      const stored = await rules.rulesFor(rulesRoot);
      return stored.map((rule) => moved(rule, rulesRoot, projectRoot));
    } catch {
      log.warn("approval_rules_failed", { runId });
      // Unreadable rules count as none: the user is asked more often, and nothing slips through.
      return [];
    }
  }

  /** A rule about a folder means the same folder in a copy of the project. */
  function moved({ kind, value }: NewApprovalRule, from: string, to: string): NewApprovalRule {
    // Rules of the kind "prefix" are no folders and stay as they are. So does a value for which
    // relocatePath gives null.
    const folder = inCopy && kind !== "prefix" ? relocatePath(value, from, to) : null;
    return { kind, value: folder ?? value };
  }

  // The order of the steps matters: first the token, then the plan and its hold, then questions,
  // and only then policy and rules. So neither a preset nor a rule can open a way past the plan
  // hold.
  async function handle(socket: Socket, line: string): Promise<void> {
    const request = parseRequest(line);
    if (!request || !tokenMatches(token, request.token)) {
      log.warn(request ? "approval_bad_token" : "approval_bad_request", { runId });
      return reply(socket, { allow: false });
    }
    if (closed) return reply(socket, { allow: false });
    const { tool, input } = request;
    // Only a run that began with a plan treats this tool apart, and it still does so after an
    // approval, so a later plan is shown too. In other runs it is judged like any tool.
    if (options.plan && tool === PLAN_TOOL) return handlePlan(socket, input.plan);
    if (planHeld && tool !== ASK_USER_QUESTION)
      return refuse(socket, "plan_hold", PLAN_HOLD, loggedTool(tool));
    if (tool === ASK_USER_QUESTION) return handleQuestions(socket, input);

    const decision = approvalDecision(tool, input, context);
    const { class: risk, inside, headline, remember } = decision;
    const about = { runId, tool: loggedTool(tool), class: risk };
    const allow = (why: string): void => {
      log.info("approval_answered", { ...about, allow: true, why });
      reply(socket, { allow: true });
    };
    const preset = await readPreset();
    // Reading takes time, in which the asker may have left or the run ended. Without this check a
    // question nobody waits for could reach the user; the same holds after the rules are read.
    if (isOver(socket)) return reply(socket, { allow: false });
    if (preset && !options.askAll && policyCell(risk, preset) === "auto") return allow("policy");
    const known = await readRules();
    if (isOver(socket)) return reply(socket, { allow: false });
    // With askAll the policy is skipped above, and rules are judged as under "safe" whatever
    // preset is set. The preset must still have been readable, or no rule counts.
    const judgedAs = options.askAll ? "safe" : preset;
    if (preset && judgedAs && coveredByRules(tool, input, decision, known, judgedAs, context))
      return allow("rule");

    ask(socket, about, {
      tool,
      target: approvalTarget(tool, input),
      class: risk,
      inside,
      preset: preset ?? "balanced",
      ...(headline !== undefined && { headline }),
      ...(remember && { remember }),
    });
  }

  async function handlePlan(socket: Socket, value: unknown): Promise<void> {
    // Anything but text becomes an empty plan, which then goes through the same checks as one that
    // was sent.
    const plan = typeof value === "string" ? value.trim() : "";
    if (plan.length > PLAN_TEXT_MAX)
      return refuse(socket, "plan_too_long", PLAN_TOO_LONG, PLAN_TOOL);
    if (!isReadablePlan(plan)) return refuse(socket, "plan_missing", PLAN_MISSING, PLAN_TOOL);
    await askInWords(socket, PLAN_TOOL, { headline: planHeadline(plan), plan }, PLAN_TIMEOUT);
  }

  async function handleQuestions(socket: Socket, input: object): Promise<void> {
    const questions = questionSet(input);
    if (!questions) return refuse(socket, "ask_user_question", ASK_DENY_MESSAGE);
    const headline = questionHeadline(questions[0]!.question);
    await askInWords(socket, ASK_USER_QUESTION, { headline, questions }, QUESTION_TIMEOUT);
  }

  // Plans and questions go to the user whatever the preset or the rules say. The preset is read
  // only to be shown in the event, with "balanced" in place of one that can't be read.
  async function askInWords(
    socket: Socket,
    tool: string,
    words: Pick<ApprovalEvent, "headline" | "questions" | "plan">,
    timeoutMessage: string,
  ): Promise<void> {
    const preset = (await readPreset()) ?? "balanced";
    if (isOver(socket)) return reply(socket, { allow: false });
    const about = { runId, tool, class: "unknown" };
    const event = { tool, target: "", class: "unknown", inside: false, preset, ...words } as const;
    ask(socket, about, event, timeoutMessage);
  }

  /** Leaves the question with the user. */
  function ask(
    socket: Socket,
    about: LogFields,
    fields: Omit<ApprovalEvent, "kind" | "requestId" | "runId">,
    timeoutMessage?: string,
  ): void {
    const requestId = newId();
    const event: ApprovalEvent = { kind: "approval", requestId, runId, ...fields };
    // Answer, timeout, closed connection and end of run can all come for the same request; the
    // first one wins and the rest do nothing.
    let settled = false;
    const take = (): void => {
      clearTimeout(timer);
      waiting.delete(requestId);
    };
    const settle = (answer: ApprovalAnswerLine, why: Why): void => {
      if (settled) return;
      settled = true;
      // Does no harm when answer() has already taken the request out, since both steps can be
      // repeated.
      take();
      log.info("approval_answered", { ...about, requestId, allow: answer.allow, why });
      reply(socket, answer);
      options.settled?.();
    };
    const timer = setTimeout(() => {
      settle({ allow: false, ...(timeoutMessage && { message: timeoutMessage }) }, "timeout");
    }, timeoutMs);
    // Also fires after an ordinary reply has ended the connection; by then `settled` is true and
    // nothing happens.
    socket.once("close", () => settle({ allow: false }, "pipe_closed"));
    // Listed before the event goes out, so that even an immediate answer finds the request.
    waiting.set(requestId, { event, take, settle });
    log.info("approval_requested", { ...about, requestId });
    options.emit(event);
  }

  async function remember(rule: NewApprovalRule): Promise<void> {
    try {
      // The way back: a folder inside the copy is stored as the same folder of the real project,
      // where later runs look for it. If writing fails, the present request is still allowed and
      // only the memory of it is lost.
      await rules.add(rulesRoot, moved(rule, projectRoot, rulesRoot));
    } catch {
      log.warn("approval_rule_write_failed", { runId, kind: rule.kind });
    }
  }

  return {
    token,
    pipe,
    start: () =>
      new Promise((resolve, reject) => {
        // Rejects only while starting, for instance when the pipe can't be opened; it is removed
        // once the server listens.
        server.once("error", reject);
        server.listen(pipe, () => {
          server.off("error", reject);
          resolve();
        });
      }),

    async answer(requestId, allow, extra = {}) {
      const request = waiting.get(requestId);
      if (!request) return false;
      const { event, take, settle } = request;
      // A message of blanks counts as none, so the AI gets the usual text.
      const refusal = (usual: string): ApprovalAnswerLine => ({
        allow: false,
        message: extra.message?.trim() || usual,
      });
      if (event.questions) {
        if (!allow) {
          settle({ allow: false, message: QUESTION_SKIPPED }, "user");
          return true;
        }
        const texts = event.questions.map(({ question }) => question);
        // Answers that don't fit the questions give null: the caller hears false, and the request
        // goes on waiting so that the user can try again.
        const answers = checkedAnswers(texts, extra.answers);
        if (answers) settle({ allow: true, answers }, "user");
        return answers !== null;
      }
      if (event.plan !== undefined) {
        // Lifted before the reply goes out, because the AI may send its next request as soon as it
        // reads the approval.
        if (allow) planHeld = false;
        settle(allow ? { allow: true } : refusal(PLAN_DECLINED), "user");
        return true;
      }
      // Storing a rule takes time. Taking the request out first stops its timer and makes a second
      // answer get false, while the AI waits until the rule is written; its next request can then
      // already be covered by it.
      take();
      if (allow && extra.remember && event.remember) await remember(event.remember);
      settle(allow ? { allow: true } : refusal(DENY_MESSAGE), "user");
      return true;
    },

    pending: () => Array.from(waiting.keys()),

    announcePending() {
      // Sends the same events with the same ids, so an answer still finds its request; the timers
      // run on unchanged.
      for (const { event } of Array.from(waiting.values())) options.emit(event);
    },

    claudeArgs(exe, script) {
      const server = {
        command: exe,
        args: [script],
        env: {
          ORRA_APPROVAL_PIPE: pipe,
          ORRA_APPROVAL_TOKEN: token,
          ORRA_APPROVAL_TIMEOUT_MS: String(timeoutMs + CLIENT_MARGIN_MS),
        },
      };
      return [
        "--mcp-config",
        JSON.stringify({ mcpServers: { [APPROVAL_SERVER]: server } }),
        "--permission-prompt-tool",
        APPROVAL_TOOL,
      ];
    },

    async close() {
      // Set first, so that requests still reading a preset or rules see it and don't ask the user
      // any more.
      closed = true;
      // Goes through a copy, because each settle deletes its entry from the map.
      for (const { settle } of Array.from(waiting.values())) settle({ allow: false }, "closed");
      // The server takes no new connections from here on, but its callback waits for the open ones
      // to end. So they are destroyed before the await, which could otherwise last as long as a
      // client stays.
      const stopped = new Promise<void>((resolve) => server.close(() => resolve()));
      for (const socket of connections) socket.destroy();
      await stopped;
    },
  };
}
