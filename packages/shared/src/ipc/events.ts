/** What the main process tells the main window's page without being asked. */
import {
  APPROVAL_REMEMBER_KINDS,
  CLASS_ORDER as APPROVAL_CLASSES,
} from "../runs/approval-classes.ts";
import { ERROR_CATEGORIES, isRunEvent } from "../runs/run-events.ts";
import { PLAN_TEXT_MAX, QUESTION_DESCRIPTION_MAX, QUESTION_TEXT_MAX } from "./approvals.ts";
import { isChatNotice, runExtras } from "./chat-records.ts";
import { reviewWeek } from "./company.ts";
import { id } from "./fields.ts";
import {
  anyOf,
  arrayOf,
  bool,
  listOf,
  literal,
  matching,
  num,
  object,
  oneOf,
  str,
  tagged,
  where,
  whole,
} from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";
import { paneWidth } from "./preview.ts";
import { SAFETY_PRESETS } from "./settings.ts";
import { LOGIN_ITEMS, SETUP_ITEMS, isAttemptId, isSetupCheck } from "./setup.ts";
import { isSiteAccount, isSiteAttempt, isSiteFailure, isSiteId } from "./site.ts";
import { isTaskView, taskId } from "./tasks.ts";
import { isTeamRunView } from "./team.ts";

/** The shell's one-way channel that carries every event. */
export const EVENTS_CHANNEL = "events";

/**
 * Phases of a stage's document, the summary and the drafts in one list; the draft phases are
 * repeated in DRAFT_PHASES, which decides when an event must name its draft.
 */
export const COMPANY_PHASES = [
  "writing",
  "written",
  "failed",
  "summary",
  "drafting",
  "drafted",
  "draftFailed",
] as const;
/**
 * A new draft phase belongs in both lists. Missing here, an event that names its draft would be
 * refused; missing above, the phase itself would be.
 */
export const DRAFT_PHASES = ["drafting", "drafted", "draftFailed"] as const;
export const COMPANY_ACTIVITIES = ["text", "read", "edit", "command", "web", "other"] as const;
export type CompanyActivity = (typeof COMPANY_ACTIVITIES)[number];
export const SITE_STEPS = ["connect", "publish", "restore", "domain", "health"] as const;
export const SITE_STATES = ["running", "choose", "done", "failed"] as const;
export const SETUP_PROFILE_STATES = ["logged_in", "logged_out", "unknown", "check_failed"] as const;

/**
 * Never empty: an event without an error leaves the key out.
 */
const errorKey = str(1, 300);
const version = str(1, 64);

const runEvent = object({ kind: literal("run"), runId: id, event: isRunEvent }, runExtras);
const chatEvent = object(
  { kind: literal("chat"), projectId: id, runId: id, notice: isChatNotice },
  { taskId },
);
/**
 * A task that isn't closed leaves the key out; closed: false is refused.
 */
const taskEvent = object(
  { kind: literal("task"), projectId: id, task: isTaskView },
  { closed: literal(true) },
);
const taskFocusEvent = object({ kind: literal("taskFocus"), projectId: id, taskId });

export const isPublishEvent = object({
  kind: literal("publish"),
  projectId: id,
  path: str(),
  step: oneOf(["upload", "create", "status"]),
  done: num,
  total: num,
});

/** Accounts come only to be chosen from, and only a connect attempt has no site yet. */
export const isSiteEvent = where(
  object(
    { kind: literal("site"), step: oneOf(SITE_STEPS), state: oneOf(SITE_STATES) },
    {
      siteId: isSiteId,
      attempt: isSiteAttempt,
      accounts: arrayOf(isSiteAccount, 50),
      error: isSiteFailure,
    },
  ),
  ({ step, state, siteId, attempt, accounts }) => {
    // Connect is the step that has no site yet, and both rules below turn on it.
    const connecting = step === "connect";
    // An empty list is refused as well, so a page that gets accounts has at least one to offer.
    if (accounts !== undefined && !(connecting && state === "choose" && accounts.length > 0))
      return false;
    // The last === compares two booleans. Connect without a siteId gives true === true and passes,
    // publish with one gives false === false and passes, and connect with a siteId gives false ===
    // true and is refused.
    return (attempt === undefined || connecting) && (siteId === undefined) === connecting;
  },
);

/**
 * Typed as a set of strings so that has() takes a phase from the wider list; a set of draft phases
 * alone would not compile there.
 */
const draftPhases: ReadonlySet<string> = new Set(DRAFT_PHASES);
/**
 * The draft is named in the draft phases and in no other. "drafting" with "pitch" compares true
 * with true; "writing" with "pitch" compares true with false and is refused, as is "drafting"
 * without a draft.
 */
export const isCompanyEvent = where(
  object(
    { kind: literal("company"), n: num, phase: oneOf(COMPANY_PHASES) },
    { errorKey, activity: oneOf(COMPANY_ACTIVITIES), draft: str(1, 40) },
  ),
  ({ phase, draft }) => (draft !== undefined) === draftPhases.has(phase),
);

export const isCompanyImportEvent = object(
  { kind: literal("companyImport"), phase: oneOf(["reading", "ready", "failed"]) },
  { errorKey, activity: oneOf(COMPANY_ACTIVITIES) },
);

/**
 * A failure must say why, and nothing else may carry an error: "failed" without an errorKey and
 * "asking" with one are both refused.
 */
export const isCompanyReviewEvent = where(
  object(
    {
      kind: literal("companyReview"),
      phase: oneOf(["asking", "commented", "failed"]),
      week: reviewWeek,
    },
    { errorKey },
  ),
  (event) => (event.errorKey !== undefined) === (event.phase === "failed"),
);

const setupEvent = object(
  {
    kind: literal("setup"),
    item: oneOf(SETUP_ITEMS),
    phase: oneOf(["started", "finished", "failed"]),
  },
  {
    check: isSetupCheck,
    attempt: isAttemptId,
    profileId: id,
    profileState: oneOf(SETUP_PROFILE_STATES),
  },
);

const loginWaitEvent = object(
  { kind: literal("loginWait"), item: oneOf(LOGIN_ITEMS), attempt: isAttemptId, codeBox: bool },
  {
    deviceCode: matching(/^[A-Z0-9-]{1,32}$/),
    url: matching(/^https:\/\/\S{1,2040}$/),
  },
);

/** A question that an AI tool asks the user. */
export const isApprovalQuestion = object(
  {
    question: str(1, QUESTION_TEXT_MAX),
    options: listOf(
      object({ label: str() }, { description: str(0, QUESTION_DESCRIPTION_MAX) }),
      1,
      4,
    ),
    multiSelect: bool,
  },
  { header: str(0, 40) },
);

/**
 * The target may be empty but must be there. A request without questions leaves the key out, since
 * the list takes 1 to 4 of them and refuses an empty one.
 */
const approvalEvent = object(
  {
    kind: literal("approval"),
    requestId: id,
    runId: id,
    tool: str(),
    target: str(0, 4_096),
    class: oneOf(APPROVAL_CLASSES),
    inside: bool,
    preset: oneOf(SAFETY_PRESETS),
  },
  {
    headline: str(1, 160),
    /** The rule that "remember" would keep. */
    remember: object({ kind: oneOf(APPROVAL_REMEMBER_KINDS), value: str(1, 300) }),
    questions: listOf(isApprovalQuestion, 1, 4),
    plan: str(1, PLAN_TEXT_MAX),
  },
);

const approvalFocusEvent = object({ kind: literal("approvalFocus"), runId: id });
const teamEvent = object({ kind: literal("team"), run: isTeamRunView });

const previewEvent = object(
  {
    kind: literal("preview"),
    projectId: id,
    state: oneOf(["starting", "ready", "stopped", "failed", "pane"]),
  },
  { url: str(1, 2_048), width: paneWidth, narrow: bool },
);

/** A file that the viewer had taken on turned out to be damaged. */
const fileViewEvent = object({
  kind: literal("fileView"),
  projectId: id,
  state: literal("damaged"),
});

const pythonNeededEvent = object({ kind: literal("python_needed"), projectId: id });
/** Posts that were due while the app was closed have gone out. */
const heldDrainedEvent = object({ kind: literal("held_drained"), count: whole(1) });
const appErrorEvent = object({ kind: literal("app_error"), category: oneOf(ERROR_CATEGORIES) });

/**
 * Shared by the three forms below. Each form refuses keys it doesn't know, so an event with both
 * ready and blocked fits none of them.
 */
const update = literal("update");
/** One piece of news at a time: a version is ready, one was blocked, or updating fails or works again. */
export const isUpdateEvent = anyOf(
  object({ kind: update, ready: version }),
  object({ kind: update, blocked: version }),
  object({ kind: update, cannot: bool }),
);

/**
 * Each key must equal the kind literal inside its guard: the kind picks the entry, and the entry
 * then checks the kind again. Under a differing key no event could pass. The last five kinds carry
 * nothing but their name, and an added key makes them invalid.
 */
export const eventGuards = {
  run: runEvent,
  chat: chatEvent,
  task: taskEvent,
  taskFocus: taskFocusEvent,
  publish: isPublishEvent,
  site: isSiteEvent,
  company: isCompanyEvent,
  companyImport: isCompanyImportEvent,
  companyReview: isCompanyReviewEvent,
  setup: setupEvent,
  loginWait: loginWaitEvent,
  approval: approvalEvent,
  approvalFocus: approvalFocusEvent,
  team: teamEvent,
  preview: previewEvent,
  fileView: fileViewEvent,
  python_needed: pythonNeededEvent,
  held_drained: heldDrainedEvent,
  app_error: appErrorEvent,
  update: isUpdateEvent,
  logins: object({ kind: literal("logins") }),
  usage: object({ kind: literal("usage") }),
  wake: object({ kind: literal("wake") }),
  quit: object({ kind: literal("quit") }),
  unreadable: object({ kind: literal("unreadable") }),
};

/**
 * A kind that is merely inherited by objects, such as "toString", must not find a guard here.
 */
export const isAppEvent = tagged("kind", eventGuards);
/**
 * Derived from the guards, so an entry added to eventGuards widens this union, EventKind and
 * EventOf with no type written by hand.
 */
export type AppEvent = Guarded<typeof isAppEvent>;
export type EventKind = AppEvent["kind"];
/** The event of one kind. */
export type EventOf<K extends EventKind> = Extract<AppEvent, { readonly kind: K }>;

export type ApprovalQuestion = Guarded<typeof isApprovalQuestion>;
/**
 * This is the event of kind "run"; the one of kind "chat" is ChatEvent.
 */
export type ChatRunEvent = EventOf<"run">;
export type ChatEvent = EventOf<"chat">;
export type TaskEvent = EventOf<"task">;
export type TaskFocusEvent = EventOf<"taskFocus">;
export type PublishEvent = EventOf<"publish">;
export type SiteEvent = EventOf<"site">;
export type CompanyEvent = EventOf<"company">;
export type CompanyImportEvent = EventOf<"companyImport">;
export type CompanyReviewEvent = EventOf<"companyReview">;
export type SetupEvent = EventOf<"setup">;
export type LoginWaitEvent = EventOf<"loginWait">;
export type ApprovalEvent = EventOf<"approval">;
export type ApprovalFocusEvent = EventOf<"approvalFocus">;
export type TeamEvent = EventOf<"team">;
export type PreviewEvent = EventOf<"preview">;
export type FileViewEvent = EventOf<"fileView">;
export type PythonNeededEvent = EventOf<"python_needed">;
export type HeldDrainedEvent = EventOf<"held_drained">;
export type AppErrorEvent = EventOf<"app_error">;
export type UpdateEvent = EventOf<"update">;

/**
 * An envelope passes only as a whole: another version, an unknown fifth key or an invalid event
 * inside makes it fail. The time is checked as a text of 1 to 64 characters and not parsed as a
 * date.
 */
export const isEventEnvelope = object({
  v: literal(1),
  seq: num,
  at: str(1, 64),
  event: isAppEvent,
});
export type EventEnvelope = Guarded<typeof isEventEnvelope>;

/** The page of a window, as far as sending to it goes. */
export interface EventSink {
  /**
   * Asked before each send, since a window can close while its sender lives on.
   */
  destroyed(): boolean;
  send(channel: string, message: EventEnvelope): void;
}

/** Numbers and stamps what it sends; an event that nobody can receive takes no number. */
export function createEventSender(
  now: () => number = Date.now,
): (sink: EventSink | null | undefined, event: AppEvent) => void {
  // Belongs to this one sender and is shared by all sinks it is called with. A second sender would
  // begin at 1 again, so two of them on one page would repeat numbers.
  let seq = 0;
  return (sink, event) => {
    // Must stay ahead of the count: a missing or destroyed page leaves seq as it was, and the next
    // event that goes out gets the next number without a gap.
    if (!sink || sink.destroyed()) return;
    // Raised before sending, so the first envelope has number 1 and a send that throws has still
    // used its number.
    seq += 1;
    // The clock is read anew for each event and the stamp is in UTC whatever the local zone; a
    // clock that returns NaN would make toISOString throw.
    sink.send(EVENTS_CHANNEL, { v: 1, seq, at: new Date(now()).toISOString(), event });
  };
}
