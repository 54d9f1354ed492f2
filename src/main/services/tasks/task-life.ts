/*
 * Adds to a stored task record what is going on at this moment and turns both into the view for
 * the page. A task in a copy returns early, before the team is asked about.
 */
import type { TaskView } from "@app/shared/ipc/tasks";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import type { TeamPhase } from "@app/shared/team/team-phase";
import type { TasksApiDeps } from "./ports.ts";
import { toTaskView } from "./task-view.ts";

/** A team whose phase cannot be told has none. */
export async function phaseOf(
  { teamPhase }: Pick<TasksApiDeps, "teamPhase">,
  projectId: string,
): Promise<TeamPhase | null> {
  try {
    // Awaited inside the `try`, so a rejected promise ends up as null just like a thrown error.
    return (await teamPhase?.(projectId)) ?? null;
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
    const merge = await Promise.resolve(deps.mergeView?.(projectId, record, running)).catch(
      () => "idle" as const,
    );
    return toTaskView(record, { running, ...(merge && { merge }) });
  }
  // `phaseOf` turns failures into null, but a failing `teamActive` makes the whole view fail.
  const [teamPhase, teamRunning = false] = await Promise.all([
    phaseOf(deps, projectId),
    deps.teamActive?.(projectId),
  ]);
  return toTaskView(record, { running, teamRunning, teamPhase });
}
