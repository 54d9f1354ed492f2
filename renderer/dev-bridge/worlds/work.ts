/*
 * Makes the projects, tasks and past conversations that the worlds are filled with. Callers give
 * ages, in days for a project and in hours for the rest, and these become timestamps counted back
 * from now.
 */
import type { ChatRecord } from "@app/shared/ipc/chat-records";
import type { ProjectView } from "@app/shared/ipc/projects";
import type { TaskView } from "@app/shared/ipc/tasks";
import { daysAgo, hoursAgo } from "./ago.ts";

/**
 * Days may be a fraction: 0.2 is 4.8 hours ago. The folder may hold a backslash of its own to lie
 * one level deeper.
 */
export const project = (id: string, title: string, folder: string, days: number): ProjectView => ({
  id,
  title,
  path: `D:\\Bếp Mây\\${folder}`,
  createdAt: daysAgo(days),
});

/** The main task of a project, or with a number one of its others. */
export function task(id: string, title: string, hours: number, n?: number): TaskView {
  // Creation is put 5 hours before the last change, so the two stay in order for any age. An empty
  // title counts as not set.
  return {
    id,
    title,
    titleSet: title !== "",
    createdAt: hoursAgo(hours + 5),
    updatedAt: hoursAgo(hours),
    running: false,
    merge: "idle",
    ...(n === undefined ? { place: "folder" } : { place: "copy", n }),
  };
}

/** A conversation of one question and one answer. */
export function talk(hours: number, asked: string, answered: string): readonly ChatRecord[] {
  // All the records carry this one time, so only their place in the list tells their order.
  const at = hoursAgo(hours);
  // The run id comes from the age, 49 giving earlier-49, so talks that must be told apart need
  // different hours.
  const runId = `earlier-${hours}`;
  const written = { v: 1, at } as const;
  const run = { ...written, type: "run", runId } as const;
  return [
    { ...written, type: "user", text: asked, attachments: [], profileId: "claude:default" },
    {
      ...run,
      event: {
        type: "run_started",
        sessionId: runId,
        provider: "claude",
        model: "claude-opus-5-5",
      },
    },
    { ...run, event: { type: "tool_call", kind: "read", target: "gioi-thieu.md" } },
    { ...run, event: { type: "tool_result", ok: true } },
    { ...written, type: "text", runId, text: answered },
    { ...run, event: { type: "run_finished", status: "success", sessionId: runId } },
  ];
}
