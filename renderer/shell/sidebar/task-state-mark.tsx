/*
 * Turns the state of a row into what is drawn: a dot with a title, or the age as text. The looks
 * come from two tables, and a team's phase can replace the title but not the look.
 */
import type { TaskView } from "@app/shared/ipc/tasks";
import { PHASES_AGENT_RUNNING, PHASES_WAITING_USER } from "@app/shared/team/team-phase";
import { useT } from "../../foundation/text.tsx";
import { StateDot, type StateDotProps } from "../../kit/state-dot.tsx";
import { ageLabel, type ProjectBadge, type TaskRowState } from "./task-rows.ts";

type DotLook = Pick<StateDotProps, "tone" | "pulse"> & { readonly titleKey: string };

/**
 * Its keys are task states as well, so the table below takes these looks over and both kinds of
 * row match.
 */
export const PROJECT_BADGES: Readonly<Record<ProjectBadge, DotLook>> = {
  needsUser: { tone: "warn", titleKey: "ui.tasks.state.needsUser" },
  running: { pulse: true, titleKey: "ui.tasks.state.running" },
  unseen: { titleKey: "ui.sidebar.unseen" },
};

/**
 * The type asks for an entry for each state but "age", which is drawn as text, so a new state
 * without a look fails the type check.
 */
const TASK_DOTS: Readonly<Record<Exclude<TaskRowState, "age">, DotLook>> = {
  ...PROJECT_BADGES,
  preparing: { pulse: true, titleKey: "ui.tasks.state.preparing" },
  prepFailed: { tone: "warn", titleKey: "ui.tasks.state.prepFailed" },
  mergeFailed: { tone: "warn", titleKey: "ui.tasks.state.mergeFailed" },
};

/** A team says more exactly than the dot what it does, or waits for. */
function teamTitleKey(state: TaskRowState, { teamPhase }: TaskView): string | undefined {
  if (!teamPhase) return undefined;
  // The phase has to fit the state. A waiting phase on a row marked "unseen" keeps the dot's
  // general title.
  const told =
    (state === "needsUser" && PHASES_WAITING_USER.has(teamPhase)) ||
    (state === "running" && PHASES_AGENT_RUNNING.has(teamPhase));
  return told ? `ui.team.status.${teamPhase}` : undefined;
}

export interface TaskStateMarkProps {
  readonly state: TaskRowState;
  readonly task: TaskView;
  readonly nowMs: number;
}

/** How a task stands: a dot where something is going on, else how long ago it changed. */
export function TaskStateMark({ state, task, nowMs }: TaskStateMarkProps) {
  const t = useT();
  if (state === "age") {
    const { key, count } = ageLabel(task.updatedAt, nowMs);
    return (
      <span className="age" data-slot="age">
        {t(key, count === undefined ? undefined : { count })}
      </span>
    );
  }
  // Takes titleKey out, so that only tone and pulse are spread onto the dot.
  const { titleKey, ...look } = TASK_DOTS[state];
  return <StateDot {...look} slot={state} title={t(teamTitleKey(state, task) ?? titleKey)} />;
}
