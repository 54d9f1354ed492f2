/*
 * Builds the names under which notices mention a project and a task. Tasks marked loose appear
 * under a common heading instead of a project title, and a waiting run falls back to its folder's
 * name when no better name applies.
 */
import path from "node:path";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import type { Messages } from "../../brand/messages.ts";
import { shownTaskTitle } from "../tasks/task-titles.ts";
import { apiFor } from "../../approval/folders.ts";

type NamedTask = Pick<TaskRecord, "title" | "place" | "n">;

/** A folder by its own name; a whole drive by its path. */
export const projectLabel = (root: string): string =>
  apiFor(root).basename(root) || path.basename(root) || root;

/** Where a waiting run belongs, as the user knows it. */
export function approvalProjectLabel(
  task: NamedTask | null,
  projectTitle: string | null,
  folderLabel: string,
  messages: Messages,
  loose: boolean,
): string {
  // Loose goes first, so it wins whatever the task's place is.
  if (task && loose)
    return `${messages("ui.loose.heading")} · ${shownTaskTitle(task, messages, true)}`;
  // Only a task working in a copy gets the project's title; a run without a task, or without a
  // known title, shows its folder, such as "shop".
  if (task?.place !== "copy" || !projectTitle) return folderLabel;
  return `${projectTitle} · ${shownTaskTitle(task, messages)}`;
}

export function taskNoticeLabels(
  project: { readonly title: string; readonly loose?: boolean },
  task: NamedTask,
  messages: Messages,
): { readonly project: string; readonly task: string } {
  const loose = project.loose === true;
  return {
    project: loose ? messages("ui.loose.heading") : project.title,
    task: shownTaskTitle(task, messages, loose),
  };
}
