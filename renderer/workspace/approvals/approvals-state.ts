import { QUESTION_ANSWER_MAX } from "@app/shared/ipc/approvals";
import type { ApprovalEvent } from "@app/shared/ipc/events";
import type { ApprovalClass } from "@app/shared/runs/approval-classes";

/** One thing that an AI waits for the user to decide. */
export type ApprovalItem = Omit<ApprovalEvent, "kind">;

/** What is chosen for one question so far. */
export interface QuestionPick {
  readonly labels: readonly string[];
  /** The user's own answer counts too. */
  readonly other: boolean;
  readonly text: string;
}

export const EMPTY_PICK: QuestionPick = { labels: [], other: false, text: "" };

export const APPROVAL_ROW_NUMBERS = { allow: 1, remember: 2, deny: 3 } as const;
export type ApprovalRow = keyof typeof APPROVAL_ROW_NUMBERS;

/** What is half done on one request. */
export interface PanelState {
  readonly requestId: string;
  readonly row: ApprovalRow;
  readonly denyOpen: boolean;
  readonly denyText: string;
}

interface QuestionPicks {
  readonly requestId: string;
  readonly picks: readonly QuestionPick[];
}

export interface ApprovalsState {
  /** In the order in which they came. */
  readonly items: readonly ApprovalItem[];
  readonly questions?: readonly QuestionPicks[];
  readonly panel?: PanelState;
  /** Why the last answer did not arrive. */
  readonly errorKey?: string;
}

export const approvalRows = (item: ApprovalItem): readonly ApprovalRow[] =>
  item.remember ? ["allow", "remember", "deny"] : ["allow", "deny"];

const RISKY: ReadonlySet<ApprovalClass> = new Set(["secret", "history", "send", "unknown"]);

/** The row that Enter takes: a careless Enter must not allow what can't be taken back. */
export const defaultApprovalRow = (kind: ApprovalClass): ApprovalRow =>
  RISKY.has(kind) ? "deny" : "allow";

export function panelStateOf(
  state: ApprovalsState,
  requestId: string,
  kind: ApprovalClass,
): PanelState {
  if (state.panel?.requestId === requestId) return state.panel;
  return { requestId, row: defaultApprovalRow(kind), denyOpen: false, denyText: "" };
}

/** The request to show first, and how many there are. Plans have a card of their own. */
export function firstPendingRequest(
  { items }: ApprovalsState,
  runId?: string,
): { readonly item: ApprovalItem; readonly count: number } | undefined {
  const pending = items.filter(
    (item) => item.plan === undefined && (runId === undefined || item.runId === runId),
  );
  return pending[0] && { item: pending[0], count: pending.length };
}

export function picksOf(
  state: ApprovalsState,
  { requestId, questions = [] }: ApprovalItem,
): readonly QuestionPick[] {
  const picks = state.questions?.find((entry) => entry.requestId === requestId)?.picks;
  return questions.map((_, at) => picks?.[at] ?? EMPTY_PICK);
}

/** The picks of requests that still wait, with those of one request replaced. */
export function keptQuestionPicks(
  state: ApprovalsState,
  items: readonly ApprovalItem[],
  requestId?: string,
  picks?: readonly QuestionPick[],
): readonly QuestionPicks[] {
  const kept = (state.questions ?? []).filter(
    (entry) =>
      entry.requestId !== requestId && items.some((item) => item.requestId === entry.requestId),
  );
  return requestId !== undefined && picks ? [...kept, { requestId, picks }] : kept;
}

/** The answers by question; nothing as long as one is missing or too long to send. */
export function questionAnswers(
  { questions = [] }: ApprovalItem,
  picks: readonly QuestionPick[],
): Readonly<Record<string, string>> | undefined {
  const answers: [string, string][] = [];
  for (const [at, { question, options }] of questions.entries()) {
    const { labels, other, text } = picks[at] ?? EMPTY_PICK;
    const chosen = options.map(({ label }) => label).filter((label) => labels.includes(label));
    const own = other ? text.trim() : "";
    const answer = [...chosen, ...(own ? [own] : [])].join(", ");
    if (answer === "" || answer.length > QUESTION_ANSWER_MAX) return undefined;
    answers.push([question, answer]);
  }
  return Object.fromEntries(answers);
}
