/** Formats, lists and limits that requests, answers, events and several services share. */
import { EFFORTS, PROVIDERS } from "../runs/run-events.ts";
import { PROFILE_MODES } from "../runs/error-cards.ts";
import { matching, nullOr, object, oneOf, str, whole } from "./guard-kit.ts";
import type { Guard } from "./guard-kit.ts";

export const id = str();
export const label = str();
export const longText = str(1, 20_000);
/** A point in time, as its service wrote it. */
export const time = str(1, 64);
/** A file by its path inside a project folder. */
export const filePath = str(1, 1_024);
/** The type says "no key"; that of `object({})` would let a caller write any. */
export const empty = object({}) as Guard<Readonly<Record<string, never>>>;
export const unreadableId = whole(1);
export const provider = oneOf(PROVIDERS);
export const profileMode = oneOf(PROFILE_MODES);
export const effort = oneOf(EFFORTS);
export const roles = object({ pm: id, builder: id, tester: id });
/** In UTF-16 units, also for the titles that the app makes up. */
export const TASK_TITLE_MAX = 80;
export const taskTitle = str(1, TASK_TITLE_MAX);
/** A profile's default model; null clears it. */
export const modelName = nullOr(str(0, 200));
export const sidebarPx = whole(56, 280);
export const paneWidth = whole(0, 10_000);

/** Names of tasks, chat files and copy folders. */
export const SAFE_ID = /^[A-Za-z0-9_-]{1,64}$/;
export const isSafeId = matching(SAFE_ID);
export const taskId = isSafeId;
export const isAttemptId = matching(/^[A-Za-z0-9-]{1,64}$/);
// oxlint-disable-next-line no-control-regex -- control characters are what it keeps out
export const loginCode = matching(/^[^\u0000-\u001f\u007f]{1,4096}$/);
export const postStyle = matching(/^[a-z0-9-]{1,64}$/);

/** A path inside a project folder; only absolute forms are refused here, the file browser resolves. */
export const relPath: Guard<string> = (value): value is string =>
  typeof value === "string" && value.length <= 1_000 && !/^(?:[A-Za-z]:|[\\/])/.test(value);

const MODEL_NAME = /^[A-Za-z0-9][A-Za-z0-9._:/@[\]-]{0,99}$/;
export const isRunModelName: Guard<string> = (value): value is string =>
  typeof value === "string" && MODEL_NAME.test(value.trim());
export const runModelName = isRunModelName;

/** The generation of a task's held run mode. */
export const isRunModeGen = whole(0);

export const ISO_UTC = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(?:\.\d{3})?Z$/;
export const isIsoUtc: Guard<string> = (value): value is string =>
  typeof value === "string" && ISO_UTC.test(value) && !Number.isNaN(Date.parse(value));

/** Setup checks, in the order in which they are answered. */
export const SETUP_ITEMS = [
  "windows",
  "user_folder",
  "disk",
  "git",
  "node",
  "python",
  "cli_claude",
  "cli_codex",
  "cli_antigravity",
  "login_claude",
  "login_codex",
  "login_antigravity",
] as const;
export type SetupItem = (typeof SETUP_ITEMS)[number];

export const INSTALLABLE_ITEMS = [
  "git",
  "node",
  "python",
  "cli_claude",
  "cli_codex",
  "cli_antigravity",
] as const;
export type InstallableItem = (typeof INSTALLABLE_ITEMS)[number];
export const installable = oneOf(INSTALLABLE_ITEMS);

export const LOGIN_ITEMS = ["login_claude", "login_codex", "login_antigravity"] as const;
export type LoginItem = (typeof LOGIN_ITEMS)[number];

export const SETUP_STATES = ["ok", "missing", "outdated", "error"] as const;

/** The template picker's groups, in display order. */
export const TEMPLATE_GROUPS = ["start", "sell", "content", "launch_money", "operations"] as const;
export type TemplateGroup = (typeof TEMPLATE_GROUPS)[number];

/** The free answers that a project template may ask for. */
export const TEXT_ANSWER_KEYS = [
  "service",
  "targetClient",
  "hourlyRate",
  "customer",
  "learn",
  "hoursPerWeek",
  "savingsMonths",
  "concept",
  "area",
  "budget",
  "openingMonth",
  "cuisine",
  "seats",
  "offer",
  "audience",
  "channels",
  "postsPerWeek",
  "launchDate",
  "amount",
  "useOfFunds",
  "trade",
  "showcase1",
  "showcase2",
  "showcase3",
  "incomeSources",
  "fixedCosts",
  "monthlyTarget",
] as const;
export type TextAnswerKey = (typeof TEXT_ANSWER_KEYS)[number];

export { TEAM_STATE_NAMES as TEAM_STATES } from "../team/team-phase.ts";

export const TEAM_STOP_REASONS = [
  "done",
  "no_progress",
  "needs_user",
  "context_full",
  "outside_cause",
] as const;
export type TeamStopReason = (typeof TEAM_STOP_REASONS)[number];

export const TEAM_STOP_ACTIONS = [
  "continue_stronger_model",
  "approve_repaired_check",
  "show_checker_more",
  "answer_question",
  "retry_later",
  "split_smaller",
  "accept_as_is",
] as const;
export type TeamStopAction = (typeof TEAM_STOP_ACTIONS)[number];

export const TEAM_WEIGHTS_VIEW = ["medium", "heavy"] as const;

export const REPO_STATES = ["own", "created", "outer_repo", "failed"] as const;
export type RepoState = (typeof REPO_STATES)[number];

export const SAFETY_PRESETS = ["safe", "balanced", "free"] as const;
export type SafetyPreset = (typeof SAFETY_PRESETS)[number];

/** Where a task works: in the project folder or in a copy of its own. */
export const TASK_PLACES = ["folder", "copy"] as const;
export const TASK_MERGE_STATES = [
  "idle",
  "waiting",
  "merging",
  "resolving",
  "needsUser",
  "failed",
] as const;
export const TASK_PREP_STATES = ["preparing", "failed"] as const;
export const TASK_CREATE_SOURCES = ["addRow", "shortcut", "smoke"] as const;
export const TASK_CANNOT_ADD_REASONS = ["oneOnly", "noGit", "tooMany", "loose"] as const;
export const TASK_KEPT_REASONS = ["kept", "projectMissing", "unsafe"] as const;
export const TASK_MERGE_OUTCOMES = ["merged", "alreadyMerged", "conflict"] as const;

/** Files that may be opened with the system's own program. */
export const FILE_OPEN_EXTS: ReadonlySet<string> = new Set([
  "md",
  "txt",
  "docx",
  "xlsx",
  "pptx",
  "pdf",
  "png",
  "jpg",
  "jpeg",
  "gif",
  "webp",
  "svg",
  "html",
  "csv",
  "json",
]);

export const TEAM_ANSWER_MAX = 8_000;
export const TEAM_PLAN_MESSAGE_MAX = 8_000;
export const TEAM_QUESTION_MAX = 4_000;
export const QUESTION_TEXT_MAX = 1_000;
export const QUESTION_DESCRIPTION_MAX = 1_000;
export const QUESTION_ANSWER_MAX = 2_000;
/** The longest plan that an AI tool submits for approval. */
export const PLAN_TEXT_MAX = 20_000;

/** Whether a plan has something to read at its beginning. */
export function isReadablePlan(text: string): boolean {
  for (const character of text.slice(0, 256))
    if (/[\p{L}\p{N}]/u.test(character) && !/\p{Default_Ignorable_Code_Point}/u.test(character))
      return true;
  return false;
}
