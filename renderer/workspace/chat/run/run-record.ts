import type {
  ProviderId,
  RunEvent,
  RunStatus,
  TodoEvent,
  ToolCallEvent,
  ToolKind,
} from "@app/shared/runs/run-events";

export type StepState = "running" | "done" | "failed" | "stopped";

export interface RunStep {
  readonly type: "step";
  readonly kind: ToolKind;
  readonly target: string;
  readonly description?: string;
  readonly state: StepState;
}

/** What the AI wrote between two steps. */
export interface RunNote {
  readonly type: "note";
  readonly text: string;
}

export type RunEntry = RunStep | RunNote;

/** How one AI run goes. */
export interface RunRecord {
  readonly entries: readonly RunEntry[];
  /** Written since the last step; it becomes a note, or the answer. */
  readonly pending: string;
  readonly provider?: ProviderId;
  readonly todo?: TodoEvent["items"];
  readonly ended?: RunStatus;
}

export const NEW_RUN: RunRecord = { entries: [], pending: "" };

/** Steps part what an AI writes into notes and the answer. */
export const isStep = ({ type }: RunEvent): boolean =>
  type === "tool_call" || type === "tool_result" || type === "todo";

const isRunning = (entry: RunEntry): entry is RunStep =>
  entry.type === "step" && entry.state === "running";

function endRunning(entries: readonly RunEntry[], state: StepState): readonly RunEntry[] {
  if (!entries.some(isRunning)) return entries;
  return entries.map((entry) => (isRunning(entry) ? { ...entry, state } : entry));
}

/** Antigravity never says that a step has ended: whatever comes next tells it. */
export const withStepsOver = (run: RunRecord, provider?: ProviderId): RunRecord =>
  provider === "antigravity" ? { ...run, entries: endRunning(run.entries, "done") } : run;

/** What was written so far stands before the step that follows. */
export function withNote(run: RunRecord): RunRecord {
  const text = run.pending.trim();
  if (run.pending === "") return run;
  const entries = text === "" ? run.entries : [...run.entries, { type: "note", text } as const];
  return { ...run, entries, pending: "" };
}

export function withStep(run: RunRecord, call: ToolCallEvent): RunRecord {
  const { kind, target, description } = call;
  const step: RunStep = {
    type: "step",
    kind,
    target,
    ...(description !== undefined && { description }),
    state: "running",
  };
  return { ...run, entries: [...run.entries, step] };
}

/** Results come in the order of the steps. */
export function withResult(run: RunRecord, ok: boolean): RunRecord {
  const at = run.entries.findIndex(isRunning);
  const step = run.entries[at];
  if (!step) return run;
  return {
    ...run,
    entries: run.entries.with(at, { ...step, state: ok ? "done" : "failed" } as RunStep),
  };
}

const STEPS_END_AS: Readonly<Record<RunStatus, StepState>> = {
  success: "done",
  error: "failed",
  interrupted: "stopped",
};

export const ended = (run: RunRecord, status: RunStatus): RunRecord => ({
  ...run,
  entries: endRunning(run.entries, STEPS_END_AS[status]),
  pending: "",
  ended: status,
});

function withoutLast(text: string, block: string): string {
  const at = block === "" ? -1 : text.lastIndexOf(block);
  return at < 0 ? text : text.slice(0, at) + text.slice(at + block.length);
}

/** The answer without the blocks that it wrote for the program, not for people. */
export function answerText(pending: string, blocks: readonly string[]): string {
  return blocks.reduce(withoutLast, pending.replaceAll("\r\n", "\n")).trim();
}
