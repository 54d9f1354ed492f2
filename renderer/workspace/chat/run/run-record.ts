import type { ProviderId, RunEvent, RunStatus, ToolCallEvent } from "@app/shared/runs/run-events";
import type { RunEntry, RunRecord, RunStep, StepState } from "../chat-state.ts";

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
