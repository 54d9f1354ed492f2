/*
 * Builds the text that tells a chat's AI how the team run stands. The state picks a sentence from
 * a table, which a stop by the user, an open question or the details of a stop can replace. Lines
 * for an error and a larger job follow when they apply, then the buttons and two standing rules.
 * Labels and the error code are checked or shortened first, so that none of them can break the
 * note's line structure.
 */
import { cutCodePoints } from "@app/shared/text-length";
import type { TeamStopReason } from "@app/shared/ipc/team";
import type { TeamStateName } from "@app/shared/team/team-phase";

/** What the AI of a chat is told of the project's team run. */
export interface TeamStatusInput {
  /**
   * Null gives no note at all, just as a state that the table of sentences does not hold.
   */
  readonly state: TeamStateName | null;
  /** The user stopped the team. */
  readonly stopped: boolean;
  /** The planner asked the user something. */
  readonly question: boolean;
  /** The labels of the buttons that the user sees now, in their order. */
  readonly buttons: readonly string[];
  /**
   * Without these details a stopped team gets the general sentence of its state.
   */
  readonly stop?: {
    readonly reason: TeamStopReason;
    readonly recommendLabel: string;
    /** The user has chosen what to do. */
    readonly decided: boolean;
  };
  /**
   * Left out of the note unless it is one word that fits the pattern for error codes.
   */
  readonly errorKey?: string;
  /**
   * Both numbers are printed as they come, so the index counts from one: 2 and 3 read "part 2 of
   * 3".
   */
  readonly job?: { readonly index: number; readonly total: number };
}

export const STATUS_HEADER = "Team status (from the app, always current):";
export const STATUS_STOPPED =
  "The user stopped the team. Nothing is running and nothing waits for the user.";
export const STATUS_QUESTION =
  "The team's planner asked the user a question and waits for the answer. The user's next message is sent to the planner, not to you.";
export const STATUS_STOP_DECIDED =
  "The team stopped and the user already chose what to do. Nothing is running.";
/**
 * "This list" is the line of buttons, so this rule has to come right after it in the note.
 */
export const STATUS_RULE_BUTTONS =
  "Never tell the user to press a button that is not in this list.";
export const STATUS_RULE_HANDOFF =
  "While a team run is active, do not hand work to the team: say what the team is doing and what the user can press.";

const CHECKING = "The team is checking the work.";

/**
 * The record type demands a sentence for every state name, so a new state does not compile until
 * it has one here.
 */
export const STATE_LINES: Readonly<Record<TeamStateName, string>> = {
  brief: "The team is writing a plan.",
  planned:
    "A plan is waiting for the user's approval in the preview pane. A message the user types now is sent to the planner as notes on the plan, not to you.",
  approved: "The user approved the plan. The team is about to start building.",
  building: "The team is building the work.",
  built: CHECKING,
  evidence_ready: CHECKING,
  judging: "The team lead is reading the check results and choosing the next step.",
  failed: "The checks found problems in the work. The team is about to fix them.",
  passed: "The team finished and the checks passed. The result is on the team card.",
  stopped: "The team stopped. The user must choose what to do next on the team card.",
  paused_quota:
    "The team is paused because an AI service reached its usage limit. The user must choose how to go on on the team card.",
  paused_account:
    "The team is paused because an AI service needs another login or choice. The user must choose on the team card.",
};

/**
 * Each sentence goes on after "The team stopped: " and has another one behind it, hence the small
 * first letter and the full stop.
 */
export const STOP_REASON_SENTENCES: Readonly<Record<TeamStopReason, string>> = {
  done: "the work is finished.",
  no_progress: "the same problem came back three times without getting closer.",
  needs_user: "it needs an answer or a choice only the user can give.",
  context_full: "the work was too long for one go; what was done is kept.",
  outside_cause: "something outside the work failed (an AI service or a program on this computer).",
};

const LABEL_MAX = 40;
const BUTTONS_MAX = 12;
/**
 * A space, a quote or a line break fails the test, so a code cannot add words or lines of its own
 * to the note.
 */
const ERROR_KEY = /^[A-Za-z0-9_.:-]{1,80}$/;

/** A label that cannot end its quotes or its line. */
const buttonLabel = (label: string): string =>
  cutCodePoints(label.replace(/[\r\n"]+/g, " ").trim(), LABEL_MAX);

/**
 * The order decides: a stop by the user outranks everything, a question counts only while the plan
 * is being written, and the details of a stop count only in the state "stopped".
 */
function stateLine({ state, stopped, question, stop }: TeamStatusInput, own: string): string {
  if (stopped) return STATUS_STOPPED;
  if (state === "brief" && question) return STATUS_QUESTION;
  // Only the table's own keys count. An unknown reason falls back to the general sentence instead
  // of putting "undefined" into the text.
  if (state !== "stopped" || !stop || !Object.hasOwn(STOP_REASON_SENTENCES, stop.reason))
    return own;
  if (stop.decided) return STATUS_STOP_DECIDED;
  const label = buttonLabel(stop.recommendLabel);
  return `The team stopped: ${STOP_REASON_SENTENCES[stop.reason]} The team card shows the cause and recommends "${label}". Tell the user the same reason and recommend the same step.`;
}

/** The note that follows the lead note; null without a team run. */
export function teamStatusNote(input: TeamStatusInput | null): string | null {
  if (!input || input.state === null || !Object.hasOwn(STATE_LINES, input.state)) return null;
  const { errorKey, job } = input;
  // Labels are cleaned before the empty ones are dropped, so one made of nothing but quotes goes
  // too, and the limit then counts only labels that can be shown.
  const labels = input.buttons.map(buttonLabel).filter((label) => label !== "");
  const shown = labels.slice(0, BUTTONS_MAX).map((label) => `"${label}"`);
  return [
    STATUS_HEADER,
    stateLine(input, STATE_LINES[input.state]),
    ...(errorKey !== undefined && ERROR_KEY.test(errorKey)
      ? [
          `The last step ended with an error (code ${errorKey}). The user sees the message on the team card.`,
        ]
      : []),
    ...(job
      ? [
          `This is part ${job.index} of ${job.total} of a larger job; each part is built and checked on its own.`,
        ]
      : []),
    `Buttons the user sees now on the team card and plan pane: ${shown.join(", ") || "none"}.`,
    STATUS_RULE_BUTTONS,
    STATUS_RULE_HANDOFF,
  ].join("\n");
}
