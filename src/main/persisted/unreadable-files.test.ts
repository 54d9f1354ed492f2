/*
 * Checks the list of unreadable files from a report to the page's answers. The list lasts as long
 * as the process, so entries are picked by folder and ids are compared with each other.
 */
import { resolve } from "node:path";
import { expect, test } from "vitest";
import {
  createUnreadableHandlers,
  onUnreadable,
  reportUnreadable,
  unreadableFiles,
} from "./unreadable-files.ts";

test("a file is listed once, with its first reason, and told once", async () => {
  const dir = resolve("/unreadable-test/Data");
  const lines: unknown[] = [];
  const log = {
    info: () => {},
    warn: (event: string, fields: unknown) => lines.push([event, fields]),
  };
  let told = 0;
  const stop = onUnreadable(() => told++);
  reportUnreadable(`${dir}/tasks.json`, "shape", log);
  // Keys are lower-cased, so this meets the first entry and returns before the log and the
  // listeners.
  reportUnreadable(`${dir}/TASKS.json`, "newer", log);
  expect(told).toBe(1);
  expect(lines).toEqual([["persisted_unreadable", { name: "tasks.json", reason: "shape" }]]);
  stop();
  reportUnreadable(`${dir}/settings.json`, "not_json", log);
  expect(told).toBe(1);

  const opened: string[] = [];
  // `push` returns the new length, so this port notes the folder and answers true.
  const handlers = createUnreadableHandlers({ openPath: async (path) => opened.push(path) > 0 });
  const [tasks, settings] = handlers["app.unreadable"]().files.filter((f) => f.folder === "Data");
  expect(tasks).toEqual({ id: tasks!.id, name: "tasks.json", folder: "Data", reason: "shape" });
  expect(settings!.id).toBe(tasks!.id + 1);

  const open = handlers["app.openUnreadableFolder"];
  // Ids run from 1 without gaps, so one past the count is unknown and the port is not called.
  expect(await open({ id: unreadableFiles().length + 1 })).toEqual({ opened: false });
  expect(opened).toEqual([]);
  expect(await open({ id: tasks!.id })).toEqual({ opened: true });
  expect(opened).toEqual([dir]);
});
