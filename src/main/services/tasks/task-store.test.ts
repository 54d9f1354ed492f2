/*
 * Tests the task store on a real `tasks.json` in a data folder made for each test, which may start
 * out absent, partly unreadable or damaged. The `changed` callback notes every change it hears of
 * in `told`, so the tests can check the calls that changed nothing as well as those that did.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTaskStore } from "./task-store.ts";
import { dataFolder } from "../../persisted/testing/data-folder.ts";

const log = { info: () => {}, warn: () => {}, error: () => {} };

async function setUp(text?: string) {
  const file = join(await dataFolder(), "tasks.json");
  // Written before the store exists, so the store meets it as a file from an earlier run.
  if (text !== undefined) writeFileSync(file, text);
  const told: string[] = [];
  const store = createTaskStore({
    file,
    log,
    // It asks the store itself, and fails: neither may hold up the change that it hears of.
    async changed(projectId, { n = 0 }, gone) {
      // Noted before the failure below. The main task carries no number and shows as 0.
      told.push(`${projectId} ${n}${gone ? " gone" : ""}`);
      await store.list(projectId);
      throw new Error("x");
    },
  });
  return { file, store, told };
}

test("two that look for the main task at once find one", async () => {
  const { file, store, told } = await setUp();
  expect(await store.list("p")).toEqual([]);
  // Looking alone does not create the file.
  expect(existsSync(file)).toBe(false);
  const [one, other] = await Promise.all([store.ensureMain("p"), store.ensureMain("p")]);
  expect(one.id).toBe(other.id);
  expect(await store.list("p")).toEqual([one]);
  // One entry shows that the second caller created nothing.
  expect(told).toEqual(["p 0"]);
});

test("a project has ten open tasks at most; a closed one makes room and gives its number back", async () => {
  const { store, told } = await setUp();
  await store.ensureMain("p");
  const copies = [];
  // Nine copies, numbered 1 to 9, and the main task make ten.
  for (let n = 1; n < 10; n++) copies.push(await store.createCopy("p"));
  await expect(store.createCopy("p")).rejects.toMatchObject({ key: "tasks.error.tooMany" });
  const last = copies[8]!;
  expect(await store.close("p", last.id, "2026-03-02")).toMatchObject({ closedAt: "2026-03-02" });
  // A task closes once; the second call finds no open task.
  expect(await store.close("p", last.id, "2026-03-03")).toBeNull();
  expect(await store.get("p", last.id)).toBeNull();
  expect(await store.update("p", last.id, (record) => record)).toBeNull();
  expect((await store.listClosed("p")).map(({ id }) => id)).toEqual([last.id]);
  // Numbers 1 to 8 are still taken, so the new copy gets 9 again.
  expect((await store.createCopy("p")).n).toBe(9);
  // The refused copy, the second close and the update of a closed task told nothing, or they would
  // stand between or after these two.
  expect(told.slice(-2)).toEqual(["p 9 gone", "p 9"]);
});

test("a task that cannot be read stays in the file when the others go", async () => {
  // A number where the title should be text makes this record unreadable.
  const broken = { id: "t1", title: 5 };
  const main = {
    id: "t0",
    place: "folder",
    title: "Quán",
    titleSet: true,
    createdAt: "2026-01-01T00:00:00.000Z",
    sessions: {},
    merge: { state: "idle", attempts: 0 },
  };
  const document = { version: 5, projects: { p: [main, broken] } };
  const { file, store } = await setUp(JSON.stringify(document));
  expect(await store.list("p")).toHaveLength(1);
  // One unreadable task is enough to forbid the sweep.
  expect(store.sweepAllowed()).toBe(false);
  await store.remove("p", "t0");
  // The broken record comes through with its contents unchanged.
  expect(JSON.parse(readFileSync(file, "utf8"))).toEqual({ version: 5, projects: { p: [broken] } });
});

test("a damaged file shows no tasks, and is never written over", async () => {
  // The JSON breaks off in the middle. Reading reports that as a state, while a change is refused
  // with an error.
  const { file, store } = await setUp('{"version":5,');
  expect(await store.readAll()).toEqual({ readable: false, projects: {} });
  await expect(store.ensureMain("p")).rejects.toMatchObject({
    key: "tasks.error.storeUnreadable",
  });
  expect(readFileSync(file, "utf8")).toBe('{"version":5,');
});
