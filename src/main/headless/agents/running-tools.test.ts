/*
 * Covers both halves of the tool notes on a real temporary folder: the file that stands there from
 * spawn to end, and the clean-up that decides by process id and start time what to end. Spawning
 * and killing are stubs, so no process is started or ended.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import type { PlatformPort, SpawnHandle, SpawnRequest } from "@app/platform/port";
import { expect, onTestFinished, test } from "vitest";
import { endLeftoverTools, noteRunningTools } from "./running-tools.ts";

const log = { info: () => {}, warn: () => {} };

function newFolder(): string {
  const folder = mkdtempSync(path.join(tmpdir(), "tools-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // Not created here, so noting a tool has to make the folder itself.
  return path.join(folder, "running");
}

test("a tool stands in the folder as long as it runs", async () => {
  const dir = newFolder();
  let end = (_code: number) => {};
  const ended = new Promise<number>((resolve) => (end = resolve));
  const spawn = () => ({ pid: 7, ended }) as unknown as SpawnHandle;
  const platform = noteRunningTools({ spawn } as unknown as PlatformPort, dir, log);
  platform.spawn({ exe: "/bin/claude" } as SpawnRequest);
  expect(readdirSync(dir)).toEqual(["7.json"]);
  end(0);
  await ended;
  expect(readdirSync(dir)).toEqual([]);
});

const HOUR = 3_600_000;
const now = Date.now();

// An hour is far beyond the margin of 10,000 ms, so the second row fails on its start time. The
// third has a fitting time, so only the check for a living process can turn it away.
test.each([
  ["the tool that was noted", process.pid, now, ["claude"]],
  ["a stranger who got its id later", process.pid, now + HOUR, []],
  ["nobody, when it has ended", 0, now, []],
])("what is ended: %s", async (_, pid, since, expected) => {
  const dir = newFolder();
  mkdirSync(dir);
  writeFileSync(path.join(dir, "1.json"), `{"pid":${pid},"startedAt":${now},"image":"claude"}`);
  writeFileSync(path.join(dir, "2.json"), '{"pid":');
  const ended: string[] = [];
  const ports = {
    processStartedAt: async () => since,
    killPidTreeIfImage: async (_pid: number, image: string) => {
      ended.push(image);
      return "killed" as const;
    },
  };
  await endLeftoverTools(dir, { ports, env: {}, log });
  expect(ended).toEqual(expected);
  expect(readdirSync(dir)).toEqual([]);
});
