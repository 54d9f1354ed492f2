import path from "node:path";
import type { Logger } from "@app/shared/log";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import type { ProviderId } from "@app/shared/runs/run-events";
import { errorName } from "../../log/error-name.ts";
import type { TaskStore } from "../tasks/task-store.ts";

/** The AI tool's own memory of a conversation, by which the next message goes on with it. */
export interface ChatSession {
  /** The conversation to go on with. */
  readonly resumeId?: string;
  keep(sessionId: string): Promise<void>;
  /** The tool no longer knows the conversation. */
  forget(): void;
}

/** A session of one of the app's own chats lasts as long as the program. */
export function memorySession(
  sessions: Map<string, string>,
  projectId: string,
  profileId: string,
  stage: number | null,
): ChatSession {
  const key = [projectId, profileId, ...(stage === null ? [] : [stage])].join("\u0000");
  const resumeId = sessions.get(key);
  return {
    ...(resumeId !== undefined && { resumeId }),
    keep: async (sessionId) => void sessions.set(key, sessionId),
    forget: () => void sessions.delete(key),
  };
}

export interface TaskSessionOf {
  readonly projectId: string;
  readonly task: TaskRecord;
  readonly profileId: string;
  readonly provider: ProviderId;
  /** Where the run works: a tool goes on with a conversation only where it began. */
  readonly folder: string;
  readonly runId: string;
}

/** A task keeps its session also when the tool refuses it once. */
export function taskSession(store: TaskStore, of: TaskSessionOf, log: Logger): ChatSession {
  const { projectId, task, profileId, provider, folder, runId } = of;
  const known = Object.hasOwn(task.sessions, profileId) ? task.sessions[profileId] : undefined;
  return {
    ...(known && slotFits(known, folder) && { resumeId: known.id }),
    async keep(id) {
      try {
        await store.update(projectId, task.id, (record) => ({
          ...record,
          sessions: { ...record.sessions, [profileId]: { id, folder } },
        }));
      } catch (error) {
        log.warn("task_session_write_failed", { runId, provider, name: errorName(error) });
      }
    },
    forget: () => {},
  };
}

const slotFits = (session: { readonly folder?: string }, folder: string): boolean =>
  session.folder === undefined || path.resolve(session.folder) === path.resolve(folder);
