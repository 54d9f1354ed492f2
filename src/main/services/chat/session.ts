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

interface SessionOf {
  readonly projectId: string;
  /** Null in the app's own chats. */
  readonly task: TaskRecord | null;
  readonly stage: number | null;
  readonly profileId: string;
  readonly provider: ProviderId;
  /** Where the run works: a tool goes on with a conversation only where it began. */
  readonly folder: string;
  readonly runId: string;
}

/** Finds the session of a run. That of a task lasts, one of the app's own chats until the program ends. */
export function createSessions(store: TaskStore, log: Logger): (of: SessionOf) => ChatSession {
  const sessions = new Map<string, string>();
  return ({ task, ...of }) =>
    task ? taskSession(store, task, of, log) : memorySession(sessions, of);
}

function memorySession(
  sessions: Map<string, string>,
  { projectId, profileId, stage }: Omit<SessionOf, "task">,
): ChatSession {
  const key = [projectId, profileId, ...(stage === null ? [] : [stage])].join("\u0000");
  const resumeId = sessions.get(key);
  return {
    ...(resumeId !== undefined && { resumeId }),
    keep: async (sessionId) => void sessions.set(key, sessionId),
    forget: () => void sessions.delete(key),
  };
}

/** A task keeps its session also when the tool refuses it once. */
function taskSession(
  store: TaskStore,
  task: TaskRecord,
  { projectId, profileId, provider, folder, runId }: Omit<SessionOf, "task">,
  log: Logger,
): ChatSession {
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
