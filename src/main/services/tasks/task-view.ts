import { cutUnits } from "@app/shared/cut-text";
import { TASK_TITLE_MAX } from "@app/shared/ipc/tasks";
import type { TaskView } from "@app/shared/ipc/tasks";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import type { TeamPhase } from "@app/shared/team/team-phase";

export type MergeView = TaskView["merge"];

/** What is going on in a task, beside what its record says. */
export interface TaskLife {
  readonly running: boolean;
  readonly teamRunning?: boolean;
  readonly merge?: MergeView;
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
