/*
 * Runs the logger against a real temporary folder, made anew for each test and removed afterwards,
 * and reads back the files it wrote. The clock is injected wherever the text or size of a line
 * matters.
 */
import { mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createLogger } from "./logger.ts";

let dir = "";
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "log-"));
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

const read = (name: string) => readFileSync(join(dir, name), "utf8");

test("one line an event; absent fields are left out, a field may take a key's place", () => {
  const tapped: unknown[] = [];
  const log = createLogger({
    dir: join(dir, "new", "logs"),
    now: () => Date.UTC(2026, 0, 2, 3, 4, 5, 6),
    tap: (event, fields) => {
      tapped.push([event, fields]);
      throw new Error("tap");
    },
  });
  log.info("app_start", { version: "1", brand: undefined, cost: Number.NaN });
  // The fields are spread after the logger's own keys, so this level replaces "debug" but keeps
  // its place in the line.
  log.log("debug", "odd", { level: "mine" });
  expect(read("new/logs/app.log").split("\n")).toEqual([
    '{"t":"2026-01-02T03:04:05.006Z","level":"info","event":"app_start","version":"1","cost":null}',
    '{"t":"2026-01-02T03:04:05.006Z","level":"mine","event":"odd"}',
    "",
  ]);
  expect(tapped).toHaveLength(2);
});

test("rotates by bytes, never splits a line and keeps the newest files", () => {
  const line = '{"t":"1970-01-01T00:00:00.000Z","level":"info","event":"ế"}\n';
  const size = Buffer.byteLength(line);
  const log = createLogger({ dir, now: () => 0, maxBytes: 2 * size, maxFiles: 3 });
  writeFileSync(join(dir, "app.2.log"), "oldest");
  // Two lines fill the file exactly, which is still allowed. The third rotates: app.2.log, the
  // last of three files, is deleted and app.log becomes app.1.log.
  for (let n = 0; n < 3; n++) log.info("ế");
  expect(readdirSync(dir).toSorted()).toEqual(["app.1.log", "app.log"]);
  expect([read("app.1.log"), read("app.log")]).toEqual([line + line, line]);
  for (let n = 0; n < 6; n++) log.info("ế");
  expect(readdirSync(dir).toSorted()).toEqual(["app.1.log", "app.2.log", "app.log"]);
});

test("a line that cannot be written fails nobody", () => {
  const log = createLogger({ dir });
  // The folder is made only at creation, so both appends now fail and are caught inside the
  // logger.
  rmSync(dir, { recursive: true });
  log.warn("lost");
  log.error("lost_too");
  expect(() => read("app.log")).toThrow();
});
