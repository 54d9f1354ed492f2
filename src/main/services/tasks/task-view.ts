import { cutUnits } from "@app/shared/text-length";
import { TASK_TITLE_MAX } from "@app/shared/ipc/tasks";
import type { TaskView } from "@app/shared/ipc/tasks";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import type { TeamPhase } from "@app/shared/team/team-phase";
import type { TasksApiDeps } from "./ports.ts";

/** What is going on in a task, beside what its record says. */
interface TaskLife {
  readonly running: boolean;
  readonly teamRunning?: boolean;
  readonly merge?: TaskView["merge"];
  readonly teamPhase?: TeamPhase | null;
}

/** A task as the page sees it. */
export function toTaskView(record: TaskRecord, life: TaskLife): TaskView {
  const { id, place, title, titleSet, createdAt, updatedAt = createdAt, n, adoptedAt } = record;
  const { running, teamRunning = false, merge = "idle", teamPhase = null } = life;
  return {
    id,
    ...(place !== undefined && { place }),
    title: cutUnits(title, TASK_TITLE_MAX),
    titleSet,
    createdAt,
    updatedAt,
    running,
    ...(teamRunning && { teamRunning }),
    ...(teamPhase !== null && { teamPhase }),
    merge,
    ...(n !== undefined && { n }),
    ...(adoptedAt !== undefined && { adoptedAt }),
  };
}

/** A team whose phase cannot be told has none. */
export async function phaseOf(
  { teamPhase }: Pick<TasksApiDeps, "teamPhase">,
  projectId: string,
): Promise<TeamPhase | null> {
  try {
    return await teamPhase(projectId);
  } catch {
    return null;
  }
}

/** A task's view with all that goes on in it now. */
export async function liveView(
  deps: TasksApiDeps,
  projectId: string,
  record: TaskRecord,
): Promise<TaskView> {
  const running = deps.running(projectId).includes(record.id);
  if (record.place === "copy") {
    const merge = await deps.merge
      .viewState(projectId, record, running)
      .catch(() => "idle" as const);
    return toTaskView(record, { running, merge });
  }
  const [teamPhase, teamRunning] = await Promise.all([
    phaseOf(deps, projectId),
    deps.teamActive(projectId),
  ]);
  return toTaskView(record, { running, teamRunning, teamPhase });
}
