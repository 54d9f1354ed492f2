/*
 * Draws the progress card of one AI run from its RunRecord. While the run goes on, the card shows
 * the AI's to-do list if there is one, else its last few steps; once `ended` is set, it shrinks to
 * an icon, a title and the details. The details list all entries in their order, notes included,
 * in the exact wording of toolLine, whereas StepRow uses the plain words of stepLabel. The
 * components here keep no state of their own, so a new record is all it takes to update them.
 */
import type { TodoState } from "@app/shared/runs/run-events";
import { useT } from "../../../foundation/text.tsx";
import type { Translator } from "../../../foundation/translator.ts";
import { Card } from "../../../kit/card.tsx";
import { Details } from "../../../kit/details.tsx";
import { Icon } from "../../../kit/icon.tsx";
import type { RunEntry, RunRecord, RunStep, StepState } from "./run-record.ts";
import { stepLabel, toolLine } from "./step-label.ts";

/** While an AI works, so many of its last steps are in sight. */
const LAST_STEPS = 5;

/**
 * Holds just the states that are left once StepMark has returned for running and pending; a new
 * state needs an icon here or a branch there.
 */
const STEP_ICONS = { done: "check", failed: "close", stopped: "stop" } as const;

/**
 * The spinner and the open mark are aria-hidden, so both callers also write the state as text for
 * screen readers.
 */
export function StepMark({ state }: { readonly state: StepState | TodoState }) {
  if (state === "running") return <span className="spinner" aria-hidden data-step-mark={state} />;
  if (state === "pending") return <span className="step-open" aria-hidden data-step-mark={state} />;
  return <Icon name={STEP_ICONS[state]} />;
}

export function StepRow({ step }: { readonly step: RunStep }) {
  const t = useT();
  const { key, params } = stepLabel(step.kind, step.target, step.description);
  return (
    <li className="step" data-state={step.state} data-step-state={step.state}>
      <StepMark state={step.state} />
      <span>
        {t(key, params)}
        <span className="sr-only"> ({t(`ui.chat.step.state.${step.state}`)})</span>
      </span>
    </li>
  );
}

/**
 * The failed count matters only for a run that ended in success, since such a run can still hold
 * failed steps, say 2 of 7. The cases cover undefined and every RunStatus, so no default is
 * needed.
 */
function progressTitle(t: Translator, run: RunRecord, count: number, failed: number): string {
  switch (run.ended) {
    case undefined:
      return t("ui.chat.progress.running", { count });
    case "interrupted":
      return t("ui.chat.progress.stopped", { count });
    case "error":
      return t("ui.chat.progress.error", { count });
    case "success":
      return failed > 0
        ? t("ui.chat.progress.doneFailed", { count, failed })
        : t("ui.chat.progress.done", { count });
  }
}

/** What an AI has done so far, and what it means to do. */
export function RunProgress({ run }: { readonly run: RunRecord }) {
  const t = useT();
  // Notes don't count: 3 steps and 2 notes give the title a count of 3, though the details list
  // all 5 entries.
  const steps = run.entries.filter((entry) => entry.type === "step");
  const failed = steps.filter(({ state }) => state === "failed").length;
  const title = progressTitle(t, run, steps.length, failed);
  // React draws nothing for false, so a run without entries has no details to open.
  const details = run.entries.length > 0 && <RunDetails entries={run.entries} />;
  if (run.ended)
    return (
      <Card compact>
        <div className="run-ended" data-run-progress={run.ended}>
          <Icon name={run.ended === "success" ? "ok" : "warn"} size={18} />
          <p className="label strong grow" data-run-progress-title>
            {title}
          </p>
          {details}
        </div>
      </Card>
    );
  return (
    <Card compact>
      <div className="stack-close" data-run-progress="running">
        <p className="label strong" data-run-progress-title>
          {title}
        </p>
        {run.todo ? <TodoList items={run.todo} /> : <LastSteps steps={steps} />}
        {details}
      </div>
    </Card>
  );
}

function TodoList({ items }: { readonly items: NonNullable<RunRecord["todo"]> }) {
  const t = useT();
  return (
    <ul className="steps" aria-label={t("ui.chat.progress.todo")} data-run-todo>
      {items.map(({ text, state }, at) => (
        // An AI may name two steps alike; the list is small and has no state of its own.
        // oxlint-disable-next-line react/no-array-index-key
        <li key={at} className="step" data-state={state} data-todo-state={state}>
          <StepMark state={state} />
          <span>
            {text}
            <span className="sr-only"> ({t(`ui.chat.progress.todoState.${state}`)})</span>
          </span>
        </li>
      ))}
    </ul>
  );
}

/**
 * Rows are keyed by their place in the whole run, not in the visible part. When a seventh step is
 * followed by an eighth, the rows that stay in sight keep their keys 3 to 6, and React reuses
 * them.
 */
function LastSteps({ steps }: { readonly steps: readonly RunStep[] }) {
  const t = useT();
  // With 7 steps this is 2, and steps 3 to 7 are shown. With 4 steps it is held at 0, as slice(-1)
  // would leave only the last one.
  const earlier = Math.max(0, steps.length - LAST_STEPS);
  return (
    <div data-run-steps>
      {earlier > 0 && (
        <p className="caption muted">{t("ui.chat.progress.earlier", { count: earlier })}</p>
      )}
      <ul className="steps">
        {steps.slice(earlier).map((step, at) => (
          <StepRow key={earlier + at} step={step} />
        ))}
      </ul>
    </div>
  );
}

function RunDetails({ entries }: { readonly entries: readonly RunEntry[] }) {
  const t = useT();
  return (
    <Details>
      <ul className="run-details" data-run-details>
        {entries.map((entry, at) =>
          entry.type === "note" ? (
            // Entries are only added at the end.
            // oxlint-disable-next-line react/no-array-index-key
            <li key={at} className="run-note" data-run-note>
              {entry.text}
            </li>
          ) : (
            // oxlint-disable-next-line react/no-array-index-key
            <li key={at} data-run-detail-step={entry.state}>
              {toolLine(t, entry.kind, entry.target)} ({t(`ui.chat.step.state.${entry.state}`)})
            </li>
          ),
        )}
      </ul>
    </Details>
  );
}
