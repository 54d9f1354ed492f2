/*
 * Tests the projects model against a fake bridge that answers requests, records them and can emit
 * events. Each test builds its own bridge and so its own model, then drives the public actions and
 * checks the store or the requests sent. The main concerns are that answers reach the right
 * project, that actions do not overlap, and that steps needing a yes wait for it.
 */
import type { IpcData } from "@app/shared/ipc/channels";
import { expect, test } from "vitest";
import { createFakeBridge } from "../../dev-bridge/fake-bridge.ts";
import { project } from "../../dev-bridge/worlds/work.ts";
import { getOpenProjectStore, getProjectsModel } from "./projects-model.ts";

const projects = [
  project("bep", "Bếp Mây", "bep", 3),
  project("tet", "Quà Tết", "tet", 2),
  project("so", "Sổ thu chi", "so", 1),
];

const FORM = { templateId: "idea", title: "Ý tưởng" };
const idea = {
  id: "idea",
  titleKey: "projects.template.blank_idea.title",
  descriptionKey: "projects.template.blank_idea.description",
  fields: ["title"],
};

/**
 * The seed is spread last, so a test can replace the default projects and templates. The model is
 * loaded before it is handed over, so the tests start with a filled list.
 */
async function openModel(seed: Parameters<typeof createFakeBridge>[0] = {}) {
  const bridge = createFakeBridge({ projects, templates: [idea], ...seed });
  const model = getProjectsModel(bridge);
  await model.load();
  const titles = () => model.store.get().projects.map(({ title }) => title);
  const sent = (channel: string) => bridge.calls.filter((call) => call.channel === channel);
  return { bridge, model, titles, sent };
}

test("a yes to moving secrets reaches the project that asked, and no other", async () => {
  const { model, sent, bridge } = await openModel({
    envNames: ["BUFFER_KEY"],
    answers: { "projects.importEnv": () => ({ moved: ["BUFFER_KEY"] }) },
  });
  model.openWorkFolder("have");
  await model.pickFolder("open");
  expect(await model.openFolder()).toBe(true);
  const asked = model.store.get().openId!;
  expect(getOpenProjectStore(bridge).get()).toEqual({ projectId: asked });

  // With another project open the yes finds no offer of its own and sends nothing. The offer is
  // not used up, so the same answer works once the asking project is open again.
  model.open("tet");
  await model.answerEnv(true);
  expect(sent("projects.importEnv")).toEqual([]);

  model.open(asked);
  await model.answerEnv(true);
  expect(sent("projects.importEnv").map(({ request }) => request)).toEqual([
    { projectId: asked, accept: true },
  ]);
  expect(model.store.get().envMoved).toEqual({ projectId: asked, names: ["BUFFER_KEY"] });
  model.open("tet");
  expect(model.store.get().envMoved).toBeUndefined();
});

test("a new project comes last, a renamed one stays where it was", async () => {
  const { model, titles } = await openModel();
  await model.saveRename("bep", "Bếp Mây Đà Lạt");
  await model.create(FORM);
  expect(titles()).toEqual(["Bếp Mây Đà Lạt", "Quà Tết", "Sổ thu chi", "Ý tưởng"]);
});

test("two presses make one project", async () => {
  const { model, titles } = await openModel();
  // Both calls start before either is awaited. The second finds the first still running and
  // answers false, so three projects become four, not five.
  expect(await Promise.all([model.create(FORM), model.create(FORM)])).toEqual([true, false]);
  expect(titles()).toHaveLength(4);
});

test("installs Python after a yes, then makes the project", async () => {
  const { model, bridge, titles } = await openModel({ templateNeeds: "missing" });
  expect(await model.create(FORM)).toBe(false);
  expect(model.store.get().pythonConsent).toMatchObject({ display: "install python" });
  model.declinePython();
  expect(model.store.get().noticeKey).toBe("ui.python.declined");

  await model.create(FORM);
  const finished = { kind: "setup", item: "python", phase: "finished" } as const;
  // The promise is held and not awaited yet, because the event that settles it is emitted on the
  // next line.
  const failed = model.confirmPython();
  // A finished phase alone is no success: the check still says "missing", so the answer is false
  // and the list stays at three.
  bridge.emit({ ...finished, check: { item: "python", state: "missing", blocking: false } });
  expect(await failed).toBe(false);
  expect(model.store.get().noticeKey).toBe("setup.fix.python.install_failed");
  expect(titles()).toHaveLength(3);

  await model.create(FORM);
  const done = model.confirmPython();
  const check = { item: "python", state: "ok", blocking: false, version: "3.13.1" } as const;
  bridge.emit({ ...finished, check });
  expect(await done).toBe(true);
  expect(model.store.get().installedVersion).toBe("3.13.1");
  expect(titles().at(-1)).toBe("Ý tưởng");
});

test("tells what keeps a project from being removed, until something else is done with it", async () => {
  const blockers = [{ kind: "held_post", count: 2 }] as const;
  const { model, titles } = await openModel({
    removeRefusal: { so: "projects.error.remove_busy" },
    removeBlockers: { so: blockers },
  });
  model.open("tet");
  // "so" is refused and "tet" is removed. The second removal must leave the first card's blockers
  // alone, since they are kept by project id.
  for (const id of ["so", "tet"]) {
    model.askRemove(id);
    await model.confirmRemove();
  }
  expect(titles()).toEqual(["Bếp Mây", "Sổ thu chi"]);
  expect(model.store.get().openId).toBeUndefined();
  expect(model.store.get().manage.blockers).toEqual({ so: blockers });
  // Starting a rename clears the card's error, and the blockers go with it.
  model.startRename("so");
  expect(model.store.get().manage.blockers).toEqual({});
});

test("a folder without save points needs a yes, and nothing moves while the picker is open", async () => {
  let pick: (folder: IpcData<"projects.pickFolder">) => void = () => {};
  // A promise runs its executor at once, so pick is already the real resolver when the test calls
  // it below. Until then the folder picker counts as open.
  const picking = new Promise<Parameters<typeof pick>[0]>((resolve) => (pick = resolve));
  const { model, sent } = await openModel({
    answers: { "projects.pickFolder": () => picking },
  });
  model.openWorkFolder("have");
  const picked = model.pickFolder("open");
  // Closing is ignored while the picker is open, so the flow is still there and pending.
  model.closeWorkFolder();
  expect(model.store.get().workFolder?.pending).toBe(true);
  pick({ path: "D:\\Bếp", repo: "none", big: false });
  await picked;
  // The picked folder has repo "none", so opening is refused until the user agrees to save points.
  // The last check shows that the refused try sent no request.
  expect(await model.openFolder()).toBe(false);
  model.setSavePointsAgreed(true);
  expect(await model.openFolder()).toBe(true);
  expect(sent("projects.openFolder").map(({ request }) => request)).toEqual([{ savePoints: true }]);
});
