import { randomBytes } from "node:crypto";
import { lstat, mkdir, readFile, readdir, rename, rm, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { SAFE_ID } from "@app/shared/ipc/tasks";
import type { Logger } from "@app/shared/log";
import type { ChatHistoryLine } from "@app/shared/persisted/files/chat-history";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import { errorCode, isMissing } from "../../log/error-code.ts";
import { openPersisted } from "../../persisted/open-persisted.ts";
import { assertPersistedWritable } from "../../persisted/writer-access.ts";
import { serialized } from "../../headless/files/serialized.ts";
import { listClosedChats } from "./closed-chats.ts";
import type { ArchivedChat } from "./closed-chats.ts";

type Lines = readonly ChatHistoryLine[];

/** A record as its writer has it; the history adds the version and the time. */
export type NewChatRecord = ChatHistoryLine extends infer Line
  ? Line extends ChatHistoryLine
    ? Omit<Line, "v" | "at">
    : never
  : never;

/** What was said and done in each task's chat. */
export interface ChatHistory {
  /** A failure is logged and, unless `strict`, stays with the history: no run ends for it. */
  append(
    projectId: string,
    taskId: string,
    record: NewChatRecord,
    options?: { readonly strict?: boolean },
  ): Promise<void>;
  /** The latest records, as many as a page can take. */
  read(projectId: string, taskId: string): Promise<Lines>;
  removeProject(projectId: string): Promise<void>;
  /** Gives a task without a history that of another one. */
  copyFile(
    fromProject: string,
    fromTask: string,
    toProject: string,
    toTask: string,
  ): Promise<"copied" | "none">;
  listArchived(projectId: string, closed: readonly TaskRecord[]): Promise<readonly ArchivedChat[]>;
  readArchived(projectId: string, archiveId: string): Promise<Lines>;
}

export interface ChatHistoryDeps {
  /** The folder of all chats. */
  readonly dir: string;
  readonly log: Logger;
  readonly now?: () => number;
  /** A longer file loses its oldest messages until `keepBytes` are left. */
  readonly maxBytes?: number;
  readonly keepBytes?: number;
  readonly readBytes?: number;
}

const MIB = 1024 * 1024;
const ENDING = ".jsonl";

export function createChatHistory({
  dir,
  log,
  now = Date.now,
  maxBytes = 4 * MIB,
  keepBytes = 2 * MIB,
  readBytes = 2 * MIB,
}: ChatHistoryDeps): ChatHistory {
  /** Files that hold one endless answer: reading them again before the next message finds no cut. */
  const uncuttable = new Set<string>();

  const open = (file: string) => openPersisted("P4", file, { log });
  const queued = <T>(file: string, task: () => Promise<T>) => serialized(`${file}.append`, task);
  const archiveOf = (projectId: string) => join(dir, `${projectId}.archive`);

  /** An id of any other form could lead out of the folder: it has no file. */
  const fileOf = (projectId: string, taskId: string, folder = join(dir, projectId)) =>
    SAFE_ID.test(projectId) && SAFE_ID.test(taskId) ? join(folder, `${taskId}${ENDING}`) : null;

  const readFrom = async (file: string | null): Promise<Lines> =>
    file === null ? [] : recentRecords((await open(file).readLines()).records, readBytes);

  async function shorten(file: string): Promise<void> {
    if (uncuttable.has(file) || (await stat(file)).size <= maxBytes) return;
    let dropped = 0;
    await open(file).dropFirst((records) => (dropped = capCount(records, keepBytes)));
    if (dropped === 0) uncuttable.add(file);
  }

  async function removeFolder(folder: string): Promise<void> {
    const names = await namesIn(folder);
    if (names === null) return;
    assertPersistedWritable("P4", join(folder, `x${ENDING}`));
    for (const name of names.filter((each) => each.endsWith(ENDING))) {
      const file = join(folder, name);
      await queued(file, () => open(file).remove());
      uncuttable.delete(file);
    }
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  }

  return {
    async append(projectId, taskId, record, { strict = false } = {}) {
      const file = fileOf(projectId, taskId);
      if (file === null) return;
      const line = { v: 1, at: new Date(now()).toISOString(), ...record } as ChatHistoryLine;
      try {
        await queued(file, async () => {
          await open(file).append(line);
          if (line.type === "user") uncuttable.delete(file);
          await shorten(file);
        });
      } catch (error) {
        log.warn("chat_history_write_failed", { projectId, taskId, code: errorCode(error) });
        if (strict) throw error;
      }
    },

    read: (projectId, taskId) => readFrom(fileOf(projectId, taskId)),

    async removeProject(projectId) {
      if (!SAFE_ID.test(projectId)) return;
      await removeFolder(join(dir, projectId));
      await removeFolder(archiveOf(projectId));
    },

    async copyFile(fromProject, fromTask, toProject, toTask) {
      const [from, to] = [fileOf(fromProject, fromTask), fileOf(toProject, toTask)];
      if (from === null || to === null || from === to) throw new Error("chat_history_bad_id");
      return queued(from, () =>
        queued(to, async () => {
          if (await exists(to))
            throw Object.assign(new Error("chat_history_target_exists"), { code: "EEXIST" });
          assertPersistedWritable("P4", to);
          const bytes = await readFile(from).catch(nothingIfMissing);
          if (bytes === null) return "none";
          await mkdir(dirname(to), { recursive: true });
          const temp = `${to}.${randomBytes(4).toString("hex")}.tmp`;
          try {
            await writeFile(temp, bytes, { flag: "wx" });
            await rename(temp, to);
          } catch (error) {
            await rm(temp, { force: true });
            throw error;
          }
          return "copied";
        }),
      );
    },

    async listArchived(projectId, closed) {
      if (!SAFE_ID.test(projectId)) return [];
      const archive = archiveOf(projectId);
      const older = ((await namesIn(archive)) ?? [])
        .filter((name) => name.endsWith(ENDING))
        .map((name) => name.slice(0, -ENDING.length));
      const sources = [
        ...closed.map((task) => ({
          archiveId: task.id,
          file: fileOf(projectId, task.id),
          task,
        })),
        ...older.map((archiveId) => ({ archiveId, file: fileOf(projectId, archiveId, archive) })),
      ].flatMap(({ file, ...source }) => (file === null ? [] : [{ ...source, file }]));
      const read = async (file: string) => (await open(file).readLines()).records;
      return listClosedChats(projectId, sources, read, log);
    },

    async readArchived(projectId, archiveId) {
      const file = fileOf(projectId, archiveId);
      if (file !== null && (await exists(file))) return readFrom(file);
      return readFrom(fileOf(projectId, archiveId, archiveOf(projectId)));
    },
  };
}

const nothingIfMissing = (error: unknown): null => {
  if (isMissing(error)) return null;
  throw error;
};

const namesIn = (folder: string): Promise<readonly string[] | null> =>
  readdir(folder).catch(nothingIfMissing);

const exists = async (path: string): Promise<boolean> =>
  (await lstat(path).catch(nothingIfMissing)) !== null;

/** What a record takes in its file. */
const recordBytes = (record: ChatHistoryLine): number =>
  Buffer.byteLength(JSON.stringify(record)) + 1;

/**
 * How many of the oldest records go when a history has grown too long. A message and its answer go
 * together, and the newest never go.
 */
function capCount(records: Lines, keepBytes: number): number {
  const starts = records.flatMap(({ type }, at) => (type === "user" && at > 0 ? [at] : []));
  let kept = starts.pop() ?? 0;
  let size = sizeFrom(records, kept);
  for (const start of [0, ...starts].toReversed()) {
    size += sizeFrom(records, start, kept);
    if (size > keepBytes) break;
    kept = start;
  }
  return kept;
}

const sizeFrom = (records: Lines, from: number, to?: number): number =>
  records.slice(from, to).reduce((sum, record) => sum + recordBytes(record), 0);

/** The newest records within the budget, from the beginning of a message on if there is one. */
function recentRecords(records: Lines, budget: number): Lines {
  let start = records.length;
  let size = 0;
  while (start > 0 && (size += recordBytes(records[start - 1]!)) <= budget) start--;
  if (start === 0) return records;
  const message = records.findIndex(({ type }, at) => at >= start && type === "user");
  return records.slice(message < 0 ? start : message);
}
