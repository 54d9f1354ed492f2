/*
 * Updates the task's record first and appends the user's words to its history second, so a failed
 * update rejects before anything is appended.
 */
import { cutUnits } from "@app/shared/text-length";
import type { ChatSendRequest } from "@app/shared/ipc/chat";
import { TASK_TITLE_MAX } from "@app/shared/ipc/tasks";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import { titleFromMessage, uniqueTitle } from "../tasks/task-titles.ts";
import type { ChatTasks } from "./ports.ts";

/** Puts a message into its task's chat. A task without a title is named after it. */
export async function keepMessage(
  { store, history }: ChatTasks,
  { id }: TaskRecord,
  { projectId, profileId, text, attachments, model, effort }: ChatSendRequest,
): Promise<void> {
  await store.update(projectId, id, (record, others) => {
    const named = { ...record, lastProfileId: profileId };
    // An empty title with titleSet true stays empty; only the last profile changes then.
    if (record.title !== "" || record.titleSet) return named;
    const title = uniqueTitle(titleFromMessage(text), others);
    return { ...named, title: cutUnits(title, TASK_TITLE_MAX) };
  });
  // A model or effort that was not chosen leaves no key in the record, rather than one holding
  // undefined.
  await history.append(projectId, id, {
    type: "user",
    text,
    attachments,
    profileId,
    ...(model !== undefined && { model }),
    ...(effort !== undefined && { effort }),
  });
}
