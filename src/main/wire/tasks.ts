/*
 * Creates the task store and the chat history in the app's data folder, and passes changes of a
 * task on to the page. The store exists before the tasks API, so that is reached through later.
 */
import { createChatHistory } from "../services/tasks/chat-history.ts";
import { TASKS_FILE, createTaskStore } from "../services/tasks/task-store.ts";
import { toTaskView } from "../services/tasks/task-view.ts";
import type { Core } from "./core.ts";
import type { Later } from "./later.ts";

export type Tasks = ReturnType<typeof wireTasks>;

/** What is kept of every project's tasks and of what was said in them. */
export function wireTasks({ emit, inData, log }: Core, later: Later) {
  const store = createTaskStore({
    file: inData(TASKS_FILE),
    log,
    changed(projectId, record, gone) {
      // A task that still exists is announced by the tasks API; before that is there, nothing is
      // told.
      if (!gone) return later.tasksApi?.announce(projectId, record.id);
      // A removed task is told from its last record, as not running and closed.
      const task = toTaskView(record, { running: false });
      return emit({ kind: "task", projectId, task, closed: true });
    },
  });
  return { store, history: createChatHistory({ dir: inData("chats"), log }) };
}
