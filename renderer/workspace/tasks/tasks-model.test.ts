/*
 * Drives the tasks model over a fake bridge and checks what its state says afterwards: unseen
 * marks, runs and their tasks, permissions, the limit on tasks, late lists and the order. All but
 * the last test open a model on a new bridge, then emit events or call methods. Opening a project
 * starts work that nobody awaits, so tests that rely on its list or selection let things settle
 * first.
 */
import type { IpcData } from "@app/shared/ipc/channels";
import type { TaskView } from "@app/shared/ipc/tasks";
import { expect, test } from "vitest";
import { createFakeBridge } from "../../dev-bridge/fake-bridge.ts";
import { project, task } from "../../dev-bridge/worlds/work.ts";
import { getApprovals } from "../approvals/approvals-model.ts";
import { getProjectsModel } from "../projects/projects-model.ts";
import { getTasksModel } from "./tasks-model.ts";
import { orderTasks, projectTasks, selectedTask, taskKey, taskNeedsUser } from "./tasks-state.ts";

/**
 * A seed replaces whole fields: one that gives `tasks` for "bep" alone leaves "tet" without its
 * tasks.
 */
async function openModel(seed: Parameters<typeof createFakeBridge>[0] = {}) {
  const bridge = createFakeBridge({
    projects: [project("bep", "Bếp Mây", "bep", 3), project("tet", "Quà Tết", "tet", 2)],
    tasks: {
      bep: [task("main", "", 9), task("qr", "Mã QR", 5, 1), task("anh", "Ảnh bánh", 2, 2)],
      tet: [task("main", "", 9)],
    },
    ...seed,
  });
  const projects = getProjectsModel(bridge);
  const tasks = getTasksModel(bridge);
  tasks.attach();
  await projects.load();
  // The state starts on "home", where no task counts as in view.
  tasks.setRoute("projects");
  return { bridge, projects, tasks, state: tasks.store.get };
}

/** Lets the answers that are on their way arrive. */
const settled = () => new Promise((resolve) => setTimeout(resolve));

test("marks what ended out of sight, until it is looked at", async () => {
  const { bridge, projects, tasks, state } = await openModel();
  projects.open("bep");
  await settled();
  expect(selectedTask(state(), "bep")?.id).toBe("main");

  const end = (id: string) => {
    const known = projectTasks(state(), "bep").tasks.find((one) => one.id === id)!;
    // Only the step from running to not running marks a task, so an end takes both events.
    bridge.emit({ kind: "task", projectId: "bep", task: { ...known, running: true } });
    bridge.emit({ kind: "task", projectId: "bep", task: { ...known, running: false } });
  };
  end("main");
  end("qr");
  // The main task is in view and gets no mark; "qr" is not.
  expect([...state().unseen]).toEqual([taskKey("bep", "qr")]);
  tasks.setRoute("home");
  end("main");
  // Away from the projects nothing is in view, so the main task joins "qr".
  expect(state().unseen.size).toBe(2);

  // Coming back clears the main task's mark, as it is still the chosen one; the focus event then
  // clears that of "qr".
  tasks.setRoute("projects");
  bridge.emit({ kind: "taskFocus", projectId: "bep", taskId: "qr" });
  expect(state().unseen.size).toBe(0);
});

test("follows a run to its task, and forgets the one reported longest ago", async () => {
  const { bridge, tasks, state } = await openModel();
  // Fills the map to its limit of 500, with "r0" as the oldest.
  for (let n = 0; n < 500; n += 1) tasks.trackRun(`r${n}`, "bep", "qr");
  // Reported again, "r0" moves to the end and takes its new task; the count stays 500. That leaves
  // "r1" as the oldest, and "r500" pushes it out.
  tasks.trackRun("r0", "tet", "main");
  tasks.trackRun("r500", "bep", "qr");
  expect(["r0", "r1", "r2"].map((id) => tasks.taskOfRun(id)?.projectId)).toEqual([
    "tet",
    undefined,
    "bep",
  ]);
  // The event names only the run; the task comes from the map, by the latest report of "r0".
  bridge.emit({
    kind: "run",
    runId: "r0",
    event: { type: "run_finished", status: "success", sessionId: "s" },
  });
  expect([...state().unseen]).toEqual([taskKey("tet", "main")]);
});

test("a task whose AI asks for permission waits for the user, until it is answered", async () => {
  const { bridge, tasks, state } = await openModel();
  // No project is opened in this test, so the list is asked for directly.
  await tasks.ensureListed("bep");
  const [, qr] = projectTasks(state(), "bep").tasks;
  bridge.emit({
    kind: "approval",
    requestId: "a1",
    runId: "r1",
    tool: "Bash",
    target: "npm install qrcode",
    class: "install",
    inside: true,
    preset: "balanced",
  });
  // The request names a run that is not yet tied to a task. `trackRun` makes the tie and works out
  // the waiting tasks anew.
  expect(taskNeedsUser(state(), "bep", qr!)).toBe(false);
  tasks.trackRun("r1", "bep", "qr");
  expect(taskNeedsUser(state(), "bep", qr!)).toBe(true);
  expect(tasks.focusRun("r1")).toBe(true);
  expect(selectedTask(state(), "bep")?.id).toBe("qr");
  await getApprovals(bridge).answer("a1", true);
  expect(taskNeedsUser(state(), "bep", qr!)).toBe(false);
});

test("a closed task gives its place to the main one, and room for another", async () => {
  // The main task and eight others make nine, so a single new one reaches the limit of ten.
  const ten: readonly TaskView[] = [
    task("main", "", 9),
    ...Array.from({ length: 8 }, (_, n) => task(`w${n}`, "", n, n + 1)),
  ];
  const { bridge, projects, tasks, state } = await openModel({ tasks: { bep: ten } });
  projects.open("bep");
  await settled();
  expect(await tasks.create("addRow")).toBe(true);
  const entry = () => projectTasks(state(), "bep");
  // `putKnownTask` leaves `canAdd` alone, so this comes from the task event that accompanies the
  // creation.
  expect(entry()).toMatchObject({ canAdd: false, reason: "tooMany" });
  const created = selectedTask(state(), "bep")!;
  expect(created.n).toBe(9);

  expect(await tasks.close("bep", created.id, false)).toEqual({});
  expect(selectedTask(state(), "bep")?.id).toBe("main");
  // Closing brings the count from ten to nine, which lifts the "tooMany" refusal.
  expect([entry().canAdd, entry().reason]).toEqual([true, undefined]);
  // The one request came from opening the project; after that, events and answers kept the list up
  // to date.
  expect(bridge.calls.filter(({ channel }) => channel === "tasks.list")).toHaveLength(1);
});

test("a list that comes late does not draw the user back to its project", async () => {
  let answer: (list: IpcData<"tasks.list">) => void = () => {};
  // The function given to a promise runs at once, so `answer` is the real resolver before anybody
  // calls it.
  const late = new Promise<IpcData<"tasks.list">>((resolve) => (answer = resolve));
  const quick = { tasks: [task("main", "", 9)], canAdd: true };
  const { projects, tasks, state } = await openModel({
    answers: { "tasks.list": ({ projectId }) => (projectId === "bep" ? late : quick) },
  });
  projects.open("bep");
  projects.open("tet");
  await settled();
  // The list of "bep" arrives only now, with "tet" shown last: its main task is chosen, but
  // `lastOpened` stays.
  answer(quick);
  await settled();
  // Away from the projects, `target` goes by `lastOpened` alone, which is what is to be checked.
  tasks.setRoute("home");
  expect(tasks.target()).toBe("tet");
  expect(selectedTask(state(), "bep")?.id).toBe("main");
});

test("puts the main task first, then what changed last", () => {
  const old = task("old", "", 30, 1);
  // "never" is not a time and counts as 0, which puts this task behind "old".
  const odd = { ...task("odd", "", 1, 2), updatedAt: "never" };
  const order = orderTasks([old, odd, task("main", "", 99), task("new", "", 1, 3)]);
  expect(order.map(({ id }) => id)).toEqual(["main", "new", "old", "odd"]);
});
