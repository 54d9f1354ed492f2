/*
 * Keeps the task records of all projects in one file and hands out copies of its state as plain
 * lists. Each operation opens the file anew: lookups go through `read`, changes through `write`,
 * which runs a function over the projects and passes its answer back to the caller. An unreadable
 * file looks empty to a lookup but makes a change fail with a refusal. Two flags, shared by all
 * calls of one store, remember such faults and are never reset. Creating, changing, closing or
 * removing a task is announced only after its write has succeeded.
 */
import { randomBytes } from "node:crypto";
import type { Logger } from "@app/shared/log";
import type { TaskRecord, TasksFile } from "@app/shared/persisted/files/tasks";
import { PersistedError } from "@app/shared/persisted/row";
import { errorName } from "../../log/error-name.ts";
import { openPersisted } from "../../persisted/open-persisted.ts";
import { reportUnreadable } from "../../persisted/unreadable-files.ts";
import { taskRefusal } from "./refusal.ts";

export type { TaskRecord };

/** The store's file in the data folder. */
export const TASKS_FILE = "tasks.json";

/** How many tasks of a project may be open at once, the main task among them. */
export const OPEN_TASKS_MAX = 10;

type Tasks = readonly TaskRecord[];
type Projects = TasksFile["projects"];

/**
 * The tasks of all projects. A closed one stays only for its chat: every operation that does not say
 * otherwise knows the open ones alone.
 */
export interface TaskStore {
  list(projectId: string): Promise<Tasks>;
  get(projectId: string, taskId: string): Promise<TaskRecord | null>;
  /** The task that works in the project folder, made when there is none. */
  ensureMain(projectId: string): Promise<TaskRecord>;
  createCopy(projectId: string): Promise<TaskRecord>;
  /** The change gets the record and the project's other open tasks; null when the task is gone. */
  update(
    projectId: string,
    taskId: string,
    change: (record: TaskRecord, others: Tasks) => TaskRecord,
  ): Promise<TaskRecord | null>;
  /**
   * Finds closed tasks too, unlike `get` and `update`; null when the project has no task of that
   * id.
   */
  remove(projectId: string, taskId: string): Promise<TaskRecord | null>;
  /**
   * Marks an open task with `at` as its closing time and keeps the record. A second close finds no
   * open task and gives null, so the first time stands.
   */
  close(projectId: string, taskId: string, at: string): Promise<TaskRecord | null>;
  listClosed(projectId: string): Promise<Tasks>;
  dropProject(projectId: string): Promise<void>;
  readAll(): Promise<{
    readonly readable: boolean;
    readonly projects: Readonly<Record<string, Tasks>>;
  }>;
  /** Whether the file has read without a fault so far. */
  sweepAllowed(): boolean;
}

export interface TaskStoreDeps {
  readonly file: string;
  readonly log: Logger;
  /** Told of each change; `gone` when the task was closed or removed. Nobody waits for it. */
  readonly changed?: (projectId: string, record: TaskRecord, gone: boolean) => unknown;
  /**
   * Milliseconds since 1970, as `Date.now` gives them: the result goes into `new Date`.
   */
  readonly now?: () => number;
  readonly newId?: () => string;
  readonly openMax?: number;
}

const isOpen = (record: TaskRecord): boolean => record.closedAt === undefined;
const isMain = (record: TaskRecord): boolean => record.place === "folder";

/**
 * Asks for an own property, so that a project id such as "constructor" finds no inherited member
 * of the object. An unknown project has an empty list.
 */
const tasksOf = (projects: Projects, projectId: string): Tasks =>
  (Object.hasOwn(projects, projectId) && projects[projectId]) || [];

export function createTaskStore(deps: TaskStoreDeps): TaskStore {
  const { file, log, changed, now = Date.now, openMax = OPEN_TASKS_MAX } = deps;
  const newId = deps.newId ?? (() => `t${randomBytes(4).toString("hex")}`);
  // Set when the file as a whole failed with the code "unreadable". `reported` is set when the
  // opened file calls back about something it could not read, which can happen while the rest is
  // still usable.
  let unreadable = false;
  let reported = false;

  const open = () =>
    openPersisted("P3", file, {
      log,
      reportUnreadable(path, reason) {
        reported = true;
        // This is the imported function and not a call to itself: a method's name is not in scope
        // inside its own body.
        reportUnreadable(path, reason);
      },
    });

  function noteUnreadable(error: PersistedError): void {
    if (error.code !== "unreadable") return;
    unreadable = true;
    log.warn("tasks_store_unreadable", { reason: error.reason ?? "unknown" });
  }

  // An unreadable file counts as having no projects, so lists come back empty instead of failing.
  // Other errors go on to the caller. Code that must tell "no tasks" from "could not read" needs
  // `readAll` or `sweepAllowed`.
  async function read(): Promise<Projects> {
    try {
      return (await open().read()).value?.projects ?? {};
    } catch (error) {
      if (!(error instanceof PersistedError) || error.code !== "unreadable") throw error;
      noteUnreadable(error);
      return {};
    }
  }

  /** Checks and changes in one go, so that nobody comes between the two. */
  async function write<T>(
    change: (projects: Projects) => { readonly projects: Projects; readonly answer: T },
  ): Promise<T> {
    // Carries the answer out of the callback, as the result of `update` is not used. An array also
    // fits an answer that is itself undefined, as in `dropProject`.
    const answers: T[] = [];
    try {
      await open().update((document) => {
        const { projects, answer } = change(document?.projects ?? {});
        answers.push(answer);
        return { version: 5, projects };
      });
    } catch (error) {
      // A refusal thrown by `change` itself, such as "tasks.error.tooMany", passes through
      // unaltered. Every persisted error, whatever its code, becomes the one refusal about the
      // store.
      if (!(error instanceof PersistedError)) throw error;
      noteUnreadable(error);
      throw taskRefusal("tasks.error.storeUnreadable");
    }
    return answers[0]!;
  }

  function announce(projectId: string, record: TaskRecord, gone: boolean): void {
    // The async wrapper turns an exception thrown at once by `changed` into a rejection too, so
    // both kinds end in the log and cannot fail a change that is already stored.
    const tell = async () => changed?.(projectId, record, gone);
    tell().catch((error: unknown) => {
      log.warn("tasks_changed_failed", { name: errorName(error) });
    });
  }

  function fresh(projects: Projects, place: "folder" | "copy"): TaskRecord {
    // Ids are unique over all projects, and those of closed tasks stay taken. A `newId` passed in
    // must sooner or later give an unused id, or the loop below never ends.
    const taken = new Set(Object.values(projects).flatMap((tasks) => tasks.map(({ id }) => id)));
    let id = newId();
    while (taken.has(id)) id = newId();
    const at = new Date(now()).toISOString();
    return {
      id,
      place,
      title: "",
      titleSet: false,
      createdAt: at,
      updatedAt: at,
      sessions: {},
      merge: { state: "idle", attempts: 0 },
    };
  }

  /** Puts another record in the place of an open one; null when there is none. */
  function changeOpen(
    projectId: string,
    taskId: string,
    change: (record: TaskRecord, others: Tasks) => TaskRecord,
  ): Promise<TaskRecord | null> {
    return write<TaskRecord | null>((projects) => {
      const tasks = tasksOf(projects, projectId);
      const at = tasks.findIndex((record) => record.id === taskId && isOpen(record));
      if (at < 0) return { projects, answer: null };
      // Left out by position, not by id, so `change` sees the other open tasks without the one it
      // replaces.
      const others = tasks.filter((record, index) => index !== at && isOpen(record));
      const next = change(tasks[at]!, others);
      return { projects: { ...projects, [projectId]: tasks.with(at, next) }, answer: next };
    });
  }

  return {
    list: async (projectId) => tasksOf(await read(), projectId).filter(isOpen),

    get: async (projectId, taskId) =>
      tasksOf(await read(), projectId).find((task) => task.id === taskId && isOpen(task)) ?? null,

    async ensureMain(projectId) {
      // A plain read first, so that the usual case costs no write. The search is repeated inside
      // the write, because another call may have made the main task in between; `made` then stays
      // false and nothing is announced twice.
      const known = tasksOf(await read(), projectId).find(isMain);
      if (known) return known;
      const { record, made } = await write((projects) => {
        const tasks = tasksOf(projects, projectId);
        const main = tasks.find(isMain);
        if (main) return { projects, answer: { record: main, made: false } };
        const first = fresh(projects, "folder");
        return {
          projects: { ...projects, [projectId]: [first, ...tasks] },
          answer: { record: first, made: true },
        };
      });
      if (made) announce(projectId, record, false);
      return record;
    },

    async createCopy(projectId) {
      const record = await write((projects) => {
        const tasks = tasksOf(projects, projectId);
        const numbers = tasks.filter(isOpen).map(({ n = 0 }) => n);
        // Counted within the write, so that two calls at once cannot both take the last place.
        // With the default of 10, a main task and nine open copies leave no room.
        if (numbers.length >= openMax) throw taskRefusal("tasks.error.tooMany");
        // One more than the highest number among the open tasks, where the main task counts as 0.
        // Open copies 1 and 3 give 4, and a gap is not filled. Closed tasks do not count, so their
        // numbers can come back.
        const copy = { ...fresh(projects, "copy"), n: 1 + Math.max(0, ...numbers) };
        return { projects: { ...projects, [projectId]: [...tasks, copy] }, answer: copy };
      });
      announce(projectId, record, false);
      return record;
    },

    async update(projectId, taskId, change) {
      const updatedAt = new Date(now()).toISOString();
      // `updatedAt` comes after the spread, so `change` cannot set it.
      const record = await changeOpen(projectId, taskId, (old, others) => ({
        ...change(old, others),
        updatedAt,
      }));
      if (record) announce(projectId, record, false);
      return record;
    },

    async remove(projectId, taskId) {
      const isIt = ({ id }: TaskRecord) => id === taskId;
      if (!tasksOf(await read(), projectId).some(isIt)) return null;
      const removed = await write<TaskRecord | null>((projects) => {
        const tasks = tasksOf(projects, projectId);
        const record = tasks.find(isIt);
        if (!record) return { projects, answer: null };
        const { [projectId]: _all, ...others } = projects;
        // Compares the record itself, so exactly the one that is returned goes. When the list ends
        // up empty, the project's key goes with it, unless something unreadable was reported.
        const rest = tasks.filter((task) => task !== record);
        // A task that could not be read has its place in this list, also when nothing else has.
        const isListKept = rest.length > 0 || reported;
        return {
          projects: isListKept ? { ...projects, [projectId]: rest } : others,
          answer: record,
        };
      });
      if (removed) announce(projectId, removed, true);
      return removed;
    },

    async close(projectId, taskId, closedAt) {
      const record = await changeOpen(projectId, taskId, (old) => ({ ...old, closedAt }));
      if (record) announce(projectId, record, true);
      return record;
    },

    listClosed: async (projectId) =>
      tasksOf(await read(), projectId).filter((record) => !isOpen(record)),

    dropProject: (projectId) =>
      write((projects) => {
        const { [projectId]: _dropped, ...others } = projects;
        return { projects: others, answer: undefined };
      }),

    async readAll() {
      // The read must come before `unreadable` is looked at, since it is what sets the flag.
      const projects = await read();
      return {
        readable: !unreadable,
        projects: Object.fromEntries(
          Object.entries(projects).map(([id, tasks]) => [id, tasks.filter(isOpen)]),
        ),
      };
    },

    // Both flags start as false, so the answer says something about the file only after a first
    // read.
    sweepAllowed: () => !unreadable && !reported,
  };
}
