/*
 * Runs the sidebar's model against a fake bridge and checks what the user would see: the place on
 * the screen, the open dialog and the requests sent. `openSidebar` builds a small world with two
 * projects and one quick task, attaches and loads the model, and hands back helpers to read it.
 * Time is a plain number that a test moves by hand. The history, search and row helpers are also
 * called directly where no model is needed.
 */
import type { IpcData } from "@app/shared/ipc/channels";
import { expect, test } from "vitest";
import { createFakeBridge } from "../../dev-bridge/fake-bridge.ts";
import { project, task } from "../../dev-bridge/worlds/work.ts";
import { selectedTask } from "../../workspace/tasks/tasks-state.ts";
import type { Route } from "../../navigation/routes.ts";
import { EMPTY_HISTORY, pushHistory, type NavEntry } from "./nav-history.ts";
import { paletteSearch } from "./palette-search.ts";
import { createSidebarModel } from "./sidebar-model.ts";
import { ageLabel, taskRowState, visibleTaskRows } from "./task-rows.ts";

/**
 * A timer fires after the promise callbacks already queued, so work set off by a step can finish
 * before the next one.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

const loose = (id: string) => ({ ...project(id, id, id, 1), loose: true }) as const;

/**
 * A seed replaces whole entries: giving `projects` drops the default list but keeps the default
 * tasks.
 */
async function openSidebar(seed: Parameters<typeof createFakeBridge>[0] = {}) {
  const bridge = createFakeBridge({
    projects: [
      project("bep", "Bếp Mây", "bep", 3),
      project("tet", "Quà Tết", "tet", 2),
      loose("le"),
    ],
    tasks: {
      bep: [task("main", "", 9), task("qr", "Mã QR", 5, 1), task("de", "Đề xuất giá", 2, 2)],
      tet: [task("main", "", 9)],
      le: [task("main", "", 9)],
    },
    ...seed,
  });
  const clock = { now: 0 };
  // `go` is declared further down and itself needs the model. The arrow puts off reading it until
  // the first navigation, which must therefore not happen while the model is being created.
  const model = createSidebarModel(bridge, (route) => go(route), {
    now: () => clock.now,
    tickMs: 0,
    dom: new EventTarget() as Document,
  });
  const go = (route: Route) => model.tasks.setRoute(route);
  const detach = model.attach();
  await model.load();
  // Reads as route/project/task with empty parts left empty. The project stays open under other
  // routes, hence places like "home/bep/qr".
  const place = () => {
    const { openId = "" } = model.projects.store.get();
    const { route } = model.tasks.store.get();
    return [route, openId, selectedTask(model.tasks.store.get(), openId)?.id ?? ""].join("/");
  };
  const sent = (channel: string) => bridge.calls.filter((call) => call.channel === channel);
  return { bridge, model, clock, go, detach, place, sent };
}

// The first step back from settings passes over the closed task "de" and the removed project "tet"
// and lands on "qr". The second reaches home, the third has nowhere to go and stays. Going forward
// skips the same two places.
test("goes back and forward through places that still exist", async () => {
  const { model, go, place } = await openSidebar();
  const visits: (() => unknown)[] = [
    () => model.openTask("bep", "qr"),
    () => model.openTask("tet", "main"),
    () => model.openTask("bep", "de"),
    () => go("settings"),
  ];
  // Each visit settles before the next, so that it is recorded as a place of its own.
  for (const visit of visits) {
    visit();
    await settled();
  }
  await model.projects.remove("tet");
  await model.tasks.close("bep", "de", false);
  const seen: string[] = [];
  for (const step of [model.back, model.back, model.back, model.forward, model.forward]) {
    step();
    await settled();
    seen.push(place());
  }
  expect(seen).toEqual([
    "projects/bep/qr",
    "home/bep/qr",
    "home/bep/qr",
    "projects/bep/qr",
    "settings/bep/qr",
  ]);
});

test("remembers the newest 50 places; choosing a task is part of opening its project", () => {
  const at = (projectId: string, taskId?: string): NavEntry => ({
    route: "projects",
    projectId,
    ...(taskId && { taskId }),
  });
  let history = EMPTY_HISTORY;
  // 51 places, p0 to p50, are one too many: p0 falls out, and the index stays on the last of the
  // 50.
  for (let n = 0; n < 51; n += 1) history = pushHistory(history, at(`p${n}`));
  expect([history.entries.length, history.index]).toEqual([50, 49]);
  // The newest entry is p50 without a task, so adding its task completes that entry instead of
  // making a second one.
  history = pushHistory(history, at("p50", "t"));
  expect(history.entries.at(-1)).toEqual(at("p50", "t"));
  // With p0 gone, index 46 holds p47. A new place from there cuts off p48 to p50, as a browser's
  // history does.
  history = pushHistory({ ...history, index: 46 }, at("new"));
  expect(history.entries.slice(46).map(({ projectId }) => projectId)).toEqual(["p47", "new"]);
});

test("an answer comes back to the dialog that asked, not to the one that is open by then", async () => {
  // The executor runs at once, so `answer` is the real resolver before the bridge can ask for it.
  let answer: () => void = () => {};
  const late = new Promise<void>((resolve) => (answer = resolve));
  const kept = { keptFolder: "D:\\Bếp\\ban-rieng", reason: "kept" } as const;
  const { model, sent } = await openSidebar({
    answers: {
      "tasks.close": () => late.then((): IpcData<"tasks.close"> => kept),
    },
  });
  const [, qr, de] = (
    await model.tasks.ensureListed("bep").then(() => model.tasks.store.get())
  ).projects.get("bep")!.tasks;
  model.openClose("bep", qr!);
  // Two confirmations in the same moment must send one request; the second finds the first under
  // way.
  const closing = Promise.all([model.confirmClose(false), model.confirmClose(false)]);
  model.closeDialog();
  model.openClose("bep", de!);
  // Kept to compare by identity: the late answer about "qr" may not even replace the dialog of
  // "de" with an equal copy.
  const open = model.store.get().dialog;
  answer();
  await closing;
  expect(sent("tasks.close")).toHaveLength(1);
  expect(model.store.get().dialog).toBe(open);
  // The news about what stayed of "qr" waited behind the open dialog and shows once that one is
  // closed.
  model.closeDialog();
  expect(model.store.get().dialog).toMatchObject({ kind: "kept", taskId: "qr", kept: "kept" });
});

test("work that is not in the project yet is closed only after a second yes", async () => {
  const { bridge, model, sent } = await openSidebar();
  model.openClose("bep", task("qr", "", 1, 1));
  // Fails just the next close, so the second confirmation goes through.
  bridge.failNext("tasks.close", "failed", "tasks.error.unmerged");
  await model.confirmClose(false);
  expect(model.store.get().dialog).toMatchObject({ kind: "close", unmerged: true });
  await model.confirmClose(true);
  expect(model.store.get().dialog).toBeUndefined();
  // The failed attempt counts as sent too. `discard` goes along with the second request, after the
  // user has seen the warning.
  expect(sent("tasks.close").map(({ request }) => request)).toEqual([
    { projectId: "bep", taskId: "qr" },
    { projectId: "bep", taskId: "qr", discard: true },
  ]);
});

test("makes one task at a time: in the open project, else a quick one", async () => {
  const { model, clock, place, sent } = await openSidebar();
  // Three requests at once on the home screen: no project is open, so the first makes a quick
  // task, and the other two are dropped, even the one that names a project.
  await Promise.all([model.newTask(), model.newTask(), model.addTask("bep")]);
  expect(sent("projects.createLoose")).toHaveLength(1);
  const { openId } = model.projects.store.get();
  expect(
    model.tasks.wantsComposerFocus(openId!, selectedTask(model.tasks.store.get(), openId!)!.id),
  ).toBe(true);

  // Time stood at 0 when the quick task was made. At 1,999 ms a further request is still ignored,
  // at 2,000 ms it is accepted, and the ignored one has not started the wait anew.
  clock.now = 1_999;
  await model.addTask("tet");
  expect(sent("tasks.create")).toEqual([]);
  clock.now = 2_000;
  model.openTask("tet", "main");
  await model.newTask();
  expect(sent("tasks.create").map(({ request }) => request)).toEqual([
    { projectId: "tet", source: "shortcut" },
  ]);
  expect(place()).toMatch(/^projects\/tet\/t\d/);
});

test("a quick task becomes a project, or a task of one", async () => {
  const { bridge, model, place } = await openSidebar({
    projects: [project("bep", "Bếp Mây", "bep", 3), loose("le"), loose("thu")],
  });
  const main = task("main", "", 9);
  model.openPromote("le", main);
  // A title of blanks is refused, and the dialog stays open with the error so that it can be
  // corrected.
  await model.submitPromote(" ");
  expect(model.store.get().dialog).toMatchObject({ errorKey: "projects.error.bad_title" });
  await model.submitPromote("Bảng giá");
  expect(place()).toBe("projects/le/main");
  expect(model.projects.store.get().projects.find(({ id }) => id === "le")?.loose).toBeUndefined();

  model.openAdopt("thu", main);
  // A quick task cannot be moved into itself: the choice is not taken, and submitting without a
  // target leaves the dialog as it was.
  model.chooseAdoptTarget("thu");
  await model.submitAdopt();
  expect(model.store.get().dialog).toEqual({ kind: "adopt", projectId: "thu", taskId: "main" });
  model.chooseAdoptTarget("bep");
  bridge.failNext("tasks.adopt", "failed", "tasks.error.adopt.target_full", "noGit");
  await model.submitAdopt();
  expect(model.store.get().dialog).toMatchObject({ reasonKey: "ui.tasks.cannotAdd.noGit" });
  // No new choice is needed here, since the target outlived the failed attempt.
  await model.submitAdopt();
  expect(model.store.get().dialog).toBeUndefined();
  // The adopted task has a new id in its new project, and the quick project it came from is gone
  // from the list.
  expect(place()).toMatch(/^projects\/bep\/t\d/);
  expect(model.projects.store.get().projects.map(({ id }) => id)).toEqual(["bep", "le"]);
});

test("finds names without their marks, projects before quick tasks", async () => {
  const { model } = await openSidebar();
  // Tasks are found once their project has been listed. "tet" never is here, so its main task is
  // missing from the results below.
  await model.tasks.ensureListed("bep");
  const find = (query: string) =>
    paletteSearch(
      model.projects.store.get().projects,
      model.tasks.store.get(),
      query,
      ({ title }) => title || "Việc chính",
    ).map(({ label }) => label);
  // Leading blanks do not count. The letter Đ has no Unicode decomposition, so stripping combining
  // marks alone would not turn it into a d.
  expect(find(" de xuat")).toEqual(["Bếp Mây · Đề xuất giá"]);
  expect(find("viec chinh")).toEqual(["Bếp Mây · Việc chính", "Việc chính"]);
  expect(find("không có gì")).toEqual([]);
});

// The order of precedence: a failed preparation, a wait for the user and a failed merge each win
// over `running`. Resolving a merge and checking count as running by themselves, and the age is
// told when nothing else is.
test.each([
  [{ prep: "failed", running: true }, "prepFailed"],
  [{ merge: "needsUser", running: true }, "needsUser"],
  [{ teamPhase: "waiting_permission" }, "needsUser"],
  [{ merge: "failed", running: true }, "mergeFailed"],
  [{ merge: "resolving" }, "running"],
  [{ teamPhase: "checking" }, "running"],
  [{}, "age"],
] as const)("the row of a task with %j tells: %s", async (part, expected) => {
  const { model } = await openSidebar();
  const row = { ...task("qr", "", 1, 1), ...part };
  expect(taskRowState(model.tasks.store.get(), "bep", row)).toBe(expected);
});

test("keeps long groups short, and tells ages in words", () => {
  // Seven rows are cut to five, while `count` still tells all seven, so the button can name the
  // full number.
  const seven = Array.from({ length: 7 }, (_, n) => task(`t${n}`, "", n, n + 1));
  expect(visibleTaskRows(seven, false)).toMatchObject({ count: 7, more: true, less: false });
  expect(visibleTaskRows(seven, false).rows).toHaveLength(5);
  expect(visibleTaskRows(seven, true)).toMatchObject({ count: 7, more: false, less: true });

  const now = Date.parse("2026-12-23T12:00:00Z");
  const age = (iso: string) => ageLabel(iso, now);
  // A time in the future counts as now. 59 minutes and 59 seconds are rounded down to 59 minutes,
  // and 25 hours to one day.
  expect(age("2026-12-23T13:00:00Z")).toEqual({ key: "ui.sidebar.age.now" });
  expect(age("2026-12-23T11:00:01Z")).toEqual({ key: "ui.sidebar.age.minutes", count: 59 });
  expect(age("2026-12-22T11:00:00Z")).toEqual({ key: "ui.sidebar.age.days", count: 1 });
});
