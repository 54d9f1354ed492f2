import { stat } from "node:fs/promises";
import type { Logger } from "@app/shared/log";
import type { ChatHistoryLine } from "@app/shared/persisted/files/chat-history";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import { errorCode, isMissing } from "../../log/error-code.ts";

/** A chat whose task was closed. */
export interface ArchivedChat {
  readonly archiveId: string;
  /** What its first message said. */
  readonly firstUser?: string;
  readonly createdAt: string;
  readonly closedAt: string;
}

export interface ClosedChatSource {
  readonly archiveId: string;
  readonly file: string;
  /** Missing for a chat whose task is no longer known. */
  readonly task?: TaskRecord;
}

const LISTED_MAX = 200;

/** The closed chats of one project, newest first. One that cannot be read is left out. */
export async function listClosedChats(
  projectId: string,
  sources: readonly ClosedChatSource[],
  read: (file: string) => Promise<readonly ChatHistoryLine[]>,
  log: Logger,
): Promise<readonly ArchivedChat[]> {
  const chats: ArchivedChat[] = [];
  for (const { archiveId, file, task } of sources)
    try {
      const changedAt = (await stat(file)).mtime.toISOString();
      const records = await read(file);
      const first = records.find((record) => record.type === "user");
      chats.push({
        archiveId,
        ...(first && { firstUser: first.text }),
        createdAt: task?.createdAt ?? records[0]?.at ?? changedAt,
        closedAt: task?.closedAt ?? records.at(-1)?.at ?? changedAt,
      });
    } catch (error) {
      if (isMissing(error)) continue; // Nothing was ever said there.
      log.warn("chat_history_archive_skipped", { projectId, code: errorCode(error) });
    }
  const newestFirst = (a: ArchivedChat, b: ArchivedChat) =>
    b.closedAt < a.closedAt ? -1 : Number(b.closedAt > a.closedAt);
  return chats.toSorted(newestFirst).slice(0, LISTED_MAX);
}
