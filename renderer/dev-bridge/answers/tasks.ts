/*
 * Answers the task calls and keeps each project's list of tasks in the world. Lists and tasks are
 * replaced rather than changed in place, so those handed out earlier stay as they were. tasksOf is
 * the usual way to a list, and creates the main task on first use; changes are then sent out as
 * task events, by changeTask itself or by the caller of addTask.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import type { ProjectSummary, TaskView } from "@app/shared/ipc/tasks";
import { PHASES_AGENT_RUNNING, PHASES_HOLDING } from "@app/shared/team/team-phase";
import { FakeBridgeError } from "../fake-bridge-error.ts";
import type { Runs } from "../runs.ts";
import type { World } from "../world.ts";

const TASKS_MAX = 10;
const MERGING: ReadonlySet<TaskView["merge"]> = new Set(["waiting", "merging", "resolving"]);

/** A project's tasks; a project that was never asked about gets its main task now. */
export function tasksOf(world: World, projectId: string): readonly TaskView[] {
  const known = world.tasks.get(projectId);
  if (known) return known;
  const main: TaskView = {
    id: world.freshTaskId(),
    place: "folder",
    title: "",
    titleSet: false,
    createdAt: world.now(),
    updatedAt: world.now(),
    running: false,
    merge: "idle",
  };
  world.tasks.set(projectId, [main]);
  return [main];
}

/** Changes one task and tells the page. */
export function changeTask(
  world: World,
  projectId: string,
  taskId: string,
  part: Partial<TaskView>,
): TaskView {
  const list = tasksOf(world, projectId);
  // An unknown task fails before anything is stored or sent.
  const known = list.find((task) => task.id === taskId);
  if (!known) throw new FakeBridgeError("failed", "tasks.error.notFound");
  // updatedAt comes last, so a time given in part has no effect.
  const task = { ...known, ...part, updatedAt: world.now() };
  world.tasks.set(
    projectId,
    list.map((other) => (other.id === taskId ? task : other)),
  );
  world.emit({ kind: "task", projectId, task });
  return task;
}

export function summaryOf(projectId: string, tasks: readonly TaskView[]): ProjectSummary {
  const merging = tasks.filter((task) => MERGING.has(task.merge));
  // Narrower than the team flag below: here the phase must be one with an agent running, while the
  // flag uses the holding phases.
  const teamWorks = (task: TaskView) =>
    task.teamRunning === true ||
    (task.teamPhase !== undefined && PHASES_AGENT_RUNNING.has(task.teamPhase));
  // A task counts once in busy however many reasons it has. One that is running while its merge
  // waits adds 1 to running and 1 to busy, but nothing to merging.
  return {
    projectId,
    running: tasks.filter((task) => task.running).length,
    needsUser: tasks.some((task) => task.merge === "needsUser"),
    team: tasks.some(
      (task) =>
        task.teamRunning === true ||
        (task.teamPhase !== undefined && PHASES_HOLDING.has(task.teamPhase)),
    ),
    busy: tasks.filter((task) => task.running || teamWorks(task) || MERGING.has(task.merge)).length,
    merging: merging.filter((task) => !task.running).length,
  };
}

export function tasksAnswers(world: World, runs: Runs): Handlers<"tasks"> {
  const { seed, projects, tasks, now, emit } = world;

  function addTask(projectId: string, part: Partial<TaskView>): TaskView {
    // Asking through tasksOf puts the main task in the list first, so a new project's list does
    // not start with a copy.
    const list = tasksOf(world, projectId);
    // The number is one above the highest in the list. The main task has none and counts as 0, so
    // the first copy is 1; with 1 and 3 left the next is 4. Fields in part come last and win over
    // the defaults.
    const task: TaskView = {
      id: world.freshTaskId(),
      place: "copy",
      title: "",
      titleSet: false,
      createdAt: now(),
      updatedAt: now(),
      running: false,
      merge: "idle",
      n: Math.max(0, ...list.map((other) => other.n ?? 0)) + 1,
      ...part,
    };
    tasks.set(projectId, [...list, task]);
    return task;
  }

  // The summary covers only projects whose tasks have been stored, and leaves out those with
  // nothing running, merging or waiting for the user and no team at work.
  return {
    "tasks.list"({ projectId }) {
      const list = tasksOf(world, projectId);
      // A loose project is refused first, then a full list, and only then the seeded reason. The
      // main task counts towards the ten, which leaves room for nine copies.
      const reason = projects.get(projectId)?.loose
        ? "loose"
        : list.length >= TASKS_MAX
          ? "tooMany"
          : seed.taskCannotAdd?.[projectId];
      return { tasks: list, canAdd: reason === undefined, ...(reason && { reason }) };
    },
    "tasks.summary": () => ({
      projects: [...tasks]
        .map(([projectId, list]) => summaryOf(projectId, list))
        .filter((row) => row.running > 0 || row.needsUser || row.team || row.merging > 0),
    }),
    "tasks.create"({ projectId }) {
      // The limits of tasks.list are checked again, so a call made in spite of canAdd is refused
      // too. The seeded reason is not checked here.
      if (projects.get(projectId)?.loose) throw new FakeBridgeError("failed", "tasks.error.loose");
      if (tasksOf(world, projectId).length >= TASKS_MAX)
        throw new FakeBridgeError("failed", "tasks.error.tooMany");
      const task = addTask(projectId, {});
      // addTask only stores the task, so the event is sent here.
      emit({ kind: "task", projectId, task });
      return { task };
    },
    "tasks.adopt"({ projectId, targetProjectId }) {
      const refusal = seed.adoptRefusal?.[projectId];
      if (refusal) throw new FakeBridgeError("failed", refusal.key, undefined, refusal.reason);
      // Checked before anything is moved, so a full target leaves the source project whole.
      if (tasksOf(world, targetProjectId).length >= TASKS_MAX)
        throw new FakeBridgeError("failed", "tasks.error.adopt.target_full");
      // Reads the map directly, so a source without stored tasks does not get a main task just for
      // its title. The title is then empty and titleSet is false.
      const main = tasks.get(projectId)?.find((task) => task.place === "folder");
      const title = main?.title ?? "";
      const task = addTask(targetProjectId, { title, titleSet: title !== "", adoptedAt: now() });
      // A loose source disappears together with its tasks, while any other project stays as it is.
      if (projects.get(projectId)?.loose) {
        projects.delete(projectId);
        tasks.delete(projectId);
      }
      emit({ kind: "task", projectId: targetProjectId, task });
      return { taskId: task.id };
    },
    "tasks.rename": ({ projectId, taskId, title }) => ({
      task: changeTask(world, projectId, taskId, { title, titleSet: true }),
    }),
    "tasks.close"({ projectId, taskId }) {
      const list = tasksOf(world, projectId);
      const task = list.find((other) => other.id === taskId);
      if (!task) throw new FakeBridgeError("failed", "tasks.error.notFound");
      // The main task is refused, so closing cannot take away a project's folder task.
      if (task.place === "folder") throw new FakeBridgeError("failed", "tasks.error.mainTask");
      tasks.set(
        projectId,
        list.filter((other) => other !== task),
      );
      // The event carries the task as it last was, with closed telling that it has left the list.
      emit({ kind: "task", projectId, task, closed: true });
      return {};
    },
    "tasks.merge"({ projectId, taskId }) {
      // The merge ends at once; going through changeTask sends the event and refuses an unknown
      // task.
      changeTask(world, projectId, taskId, { merge: "idle" });
      return { status: "merged" };
    },
    "tasks.archived": () => ({ items: [] }),
    "tasks.archiveRead": () => ({ records: [] }),
    "tasks.history"({ projectId, taskId }) {
      // The active field is present only while the task has runs going, so its absence means none.
      const active = runs.active(projectId, taskId);
      return {
        records: world.histories.get(`${projectId}/${taskId}`) ?? [],
        ...(active.length > 0 && { active }),
      };
    },
  };
}
