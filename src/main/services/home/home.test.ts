/*
 * Takes the home service through three starts in a real temporary folder: without a record, with a
 * good one, and with one the guard turns down.
 */
import { mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { createHomeService } from "./home.ts";

test("each start learns when the last one was, and a damaged record is set aside", async () => {
  const dir = mkdtempSync(path.join(tmpdir(), "home-"));
  onTestFinished(() => rmSync(dir, { recursive: true, force: true }));
  const file = path.join(dir, "home.json");
  const log = { info: () => {}, warn: () => {}, error: () => {} };
  // A new service stands for a new process, since the rotation is remembered per service.
  const startAt = (now: number) => createHomeService({ file, now: () => now, log });
  const [first, second] = [1_800_000_000_000, 1_800_000_060_000];
  const iso = (ms: number) => new Date(ms).toISOString();

  expect(await startAt(first).get()).toEqual({});
  const home = startAt(second);
  // The three calls must share one rotation: a second one would read the time just written and
  // give `second` as the previous start.
  const views = await Promise.all([home.get(), home.get(), home.start()]);
  expect(views.slice(0, 2)).toEqual([
    { previousStartAt: iso(first) },
    { previousStartAt: iso(first) },
  ]);
  const state = { v: 1, startAt: iso(second), previousStartAt: iso(first) };
  expect(JSON.parse(readFileSync(file, "utf8"))).toEqual(state);

  // Still valid JSON, so it is the guard that turns it down, not the parser.
  writeFileSync(file, JSON.stringify({ ...state, extra: 1 }));
  expect(await startAt(5).get()).toEqual({});
  expect(readdirSync(dir).toSorted()).toEqual(["home.json", "home.json.broken-5"]);
});
