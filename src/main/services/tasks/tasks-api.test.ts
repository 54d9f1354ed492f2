import { join } from "node:path";
import type { IpcChannel } from "@app/shared/ipc/channels";
import type { AppEvent } from "@app/shared/ipc/events";
import type { TeamPhase } from "@app/shared/team/team-phase";
import { expect, test } from "vitest";
import { dispatch } from "../../ipc/frame.ts";
import { createChatHistory } from "./chat-history.ts";
import { createTaskStore } from "./task-store.ts";
import { createTasksApi } from "./tasks-api.ts";
import type { TasksApiDeps } from "./tasks-api.ts";
import { taskPorts } from "./testing/task-ports.ts";
import { dataFolder } from "../../persisted/testing/data-folder.ts";

const log = { info: () => {}, warn: () => {}, error: () => {} };

/**
 * `changes` is spread last, so a test's own ports win over the defaults. Creating copies still
 * ends in the real store, which is where the limit on open tasks comes from.
 */
async function setUp(changes: Partial<TasksApiDeps> = {}) {
  const data = await dataFolder();
  const events: AppEvent[] = [];
  const store = createTaskStore({ file: join(data, "tasks.json"), log });
  const history = createChatHistory({ dir: join(data, "chats"), log });
  const api = createTasksApi({
    store,
    ...taskPorts(store),
    history,
    running: () => [],
    runningProjects: () => new Map(),
    activeRuns: () => ["run-1"],
    projectExists: async (id) => id !== "gone",
    isLoose: async (id) => id === "loose",
    hiddenProjects: async () => new Set(["hidden"]),
    emit: (event) => void events.push(event),
    log,
    ...changes,
  });
  const ask = async (channel: IpcChannel, request: unknown): Promise<unknown> => {
    const answer = await dispatch(channel, request, api.handlers, log, true);
    // A refusal is answered by its key, so the tests can compare it with a plain string.
    return answer.ok ? answer.data : (answer.error.key ?? answer.error.code);
  };
  return { store, history, api, ask, events };
}

test("a project has its main task from the first look on", async () => {
  const { store, ask, api, events } = await setUp();
  const main = { place: "folder", title: "", running: false, merge: "idle" };
  const listed = await ask("tasks.list", { projectId: "p" });
  expect(listed).toMatchObject({ tasks: [main], canAdd: false, reason: "noGit" });
  expect(await ask("tasks.list", { projectId: "loose" })).toMatchObject({ reason: "loose" });
  // Nine copies beside the main task make ten. The reason then changes from "noGit" to "tooMany",
  // because the count is looked at before the copies are asked.
  for (let n = 1; n < 10; n++) await ask("tasks.create", { projectId: "p", source: "addRow" });
  expect(await ask("tasks.list", { projectId: "p" })).toMatchObject({ reason: "tooMany" });
  expect(await ask("tasks.create", { projectId: "p", source: "addRow" })).toBe(
    "tasks.error.tooMany",
  );
  expect(await ask("tasks.create", { projectId: "loose", source: "addRow" })).toBe(
    "tasks.error.loose",
  );
  // `projectExists` denies only "gone"; the other two are refused because they are internal
  // projects.
  for (const projectId of ["gone", "posting", "company-guide"])
    expect(await ask("tasks.list", { projectId })).toBe("tasks.error.notFound");

  const taskId = (await store.ensureMain("p")).id;
  expect(await ask("tasks.rename", { projectId: "p", taskId, title: " \u0007 " })).toBe(
    "errors.unknown",
  );
  expect(await ask("tasks.rename", { projectId: "p", taskId, title: " Quán " })).toMatchObject({
    task: { title: "Quán", titleSet: true },
  });
  await api.announce("p", taskId);
  // An unknown task emits nothing. The store has no `changed` callback here, so the first
  // `announce` accounts for the single event.
  await api.announce("p", "t-unknown");
  expect(events).toMatchObject([{ kind: "task", projectId: "p", task: { title: "Quán" } }]);
});

test("the chat of a closed task is read among the closed ones only", async () => {
  const { store, history, ask } = await setUp();
  const { id: taskId } = await store.createCopy("p");
  // The first forty characters end right after "thực", and the space behind them is where the
  // title is cut.
  const text = `Đổi giá cà phê sữa và trà đào trong thực đơn ${"🍵".repeat(40)}`;
  await history.append("p", taskId, { type: "user", text, attachments: [], profileId: "x" });
  const open = await ask("tasks.history", { projectId: "p", taskId });
  expect(open).toMatchObject({ records: [{ text }], active: ["run-1"] });
  // The id of an archived chat is that of its task. While the task is open this read is refused,
  // and after closing it is `tasks.history` that refuses.
  const read = { projectId: "p", archiveId: taskId };
  expect(await ask("tasks.archiveRead", read)).toBe("tasks.error.notFound");
  await store.close("p", taskId, "2026-03-02T00:00:00.000Z");
  expect(await ask("tasks.history", { projectId: "p", taskId })).toBe("tasks.error.notFound");
  expect(await ask("tasks.archived", { projectId: "p" })).toMatchObject({
    items: [{ archiveId: taskId, title: "Đổi giá cà phê sữa và trà đào trong thực…" }],
  });
  expect(await ask("tasks.archiveRead", read)).toEqual({
    records: (open as { records: unknown }).records,
  });
});

test("the summary names the projects in which something goes on", async () => {
  const phases: Readonly<Record<string, TeamPhase | null>> = {
    decides: "waiting_decision",
    builds: "working",
    done: "done",
  };
  // Neither project has a stored task: they reach the summary through their running chats alone,
  // and "hidden" is then dropped.
  const chats: Readonly<Record<string, readonly string[]>> = { chats: ["t1"], hidden: ["t2"] };
  const { store, ask } = await setUp({
    running: (projectId) => chats[projectId] ?? [],
    runningProjects: () => new Map(Object.entries(chats).map(([id, ids]) => [id, ids.length])),
    approvalProjects: () => ["asks"],
    // A project without an entry rejects, which counts as an unknown phase, so `teamActive`
    // decides for it.
    teamPhase: (projectId) => phases[projectId] ?? Promise.reject(new Error("no team")),
    teamActive: (projectId) => projectId === "unknownPhase",
    merge: {
      isMerging: (projectId) => projectId === "merges",
      viewState: async () => "idle",
    },
  });
  // "done" and "idle" have a main task but nothing going on, so they are missing from the expected
  // list.
  for (const projectId of [...Object.keys(phases), "unknownPhase", "merges", "idle"])
    await store.ensureMain(projectId);
  const entry = { running: 0, needsUser: false, team: false, merging: 0, busy: 0 };
  // The order counts as well: running chats, then approvals, merges and teams. "merges" has a main
  // task too but keeps its earlier place.
  expect(await ask("tasks.summary", {})).toEqual({
    projects: [
      { projectId: "chats", ...entry, running: 1, busy: 1 },
      { projectId: "asks", ...entry, needsUser: true },
      { projectId: "merges", ...entry, merging: 1, busy: 1 },
      { projectId: "decides", ...entry, needsUser: true, teamPhase: "waiting_decision" },
      { projectId: "builds", ...entry, team: true, busy: 1, teamPhase: "working" },
      { projectId: "unknownPhase", ...entry, team: true, busy: 1 },
    ],
  });
});
