/*
 * Lets several processes reach for one folder at the same moment and checks that exactly one gets
 * it, even when a dead process has left its lock there. The first test starts whole programs that
 * race for a data folder; the second keeps four processes alive and sends them one new project
 * folder after another. Every child is noted in a shared list, so that the hook can end it before
 * the folder is removed.
 */
import type { ChildProcess } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { childProgram, ended, nextMessage } from "./child-program.ts";

let dir = "";
const children: ChildProcess[] = [];
beforeEach(() => {
  dir = mkdtempSync(path.join(tmpdir(), "one-writer-"));
});
afterEach(async () => {
  for (const child of children) child.kill("SIGKILL");
  await Promise.all(children.splice(0).map(ended));
  rmSync(dir, { recursive: true, force: true });
});

/** Of a process that is gone: ids go nowhere near this number. */
const leftover = (runId: string) =>
  `${JSON.stringify({ runId, pid: 2_000_000_000, startedAt: new Date().toISOString() })}\n`;

test("of several starts for one data folder one writes, also after the writer was killed", async () => {
  const app = await childProgram("app-start");
  try {
    for (let round = 1; round <= 8; round++) {
      const starts = Array.from({ length: 3 }, () => app.start(dir));
      children.push(...starts);
      const answers = await Promise.all(starts.map(nextMessage));
      expect(answers.filter((answer) => answer === "quit")).toHaveLength(2);
      const settings = readFileSync(path.join(dir, "settings.json"), "utf8");
      // Each start that writes adds one "+", so round 3 must show "+++". A second writer would
      // make it longer, a lost update shorter.
      expect(JSON.parse(settings)).toMatchObject({ workspaceDir: "+".repeat(round) });
      const lock = readFileSync(path.join(dir, "writer.lock.json"), "utf8");
      expect(JSON.parse(lock)).toMatchObject({ pid: starts[answers.indexOf("writes")]!.pid });
      // The writer is killed without releasing its lock, so from round 2 on the starts meet the
      // lock of a dead process. Waiting for the end makes sure that it really is dead by then.
      for (const child of starts) child.kill("SIGKILL");
      await Promise.all(starts.map(ended));
    }
  } finally {
    app.remove();
  }
});

test("of several processes that find one leftover lock exactly one gets the folder", async () => {
  const taker = await childProgram("lock-taker");
  try {
    const takers = Array.from({ length: 4 }, () => taker.start());
    children.push(...takers);
    // Each taker says "ready" first; that message must be used up here, or it would count as the
    // first answer below.
    await Promise.all(takers.map(nextMessage));
    for (let round = 0; round < 200; round++) {
      const project = path.join(dir, String(round));
      mkdirSync(project);
      const lock = path.join(project, ".project-lock.json");
      // Of every four rounds the first has no lock, the second a record cut off in the middle, and
      // the last two a whole record of a process that is gone.
      if (round % 4 > 0) writeFileSync(lock, round % 4 > 1 ? leftover("old") : "half a rec");
      // The listeners are set before the folder is sent, so that no quick answer is missed.
      const answers = takers.map(nextMessage);
      for (const child of takers) child.send(project);
      const taken = await Promise.all(answers);
      expect(taken.filter((ok) => ok === true)).toHaveLength(1);
      const holder = JSON.parse(readFileSync(lock, "utf8")) as { readonly pid: number };
      expect(holder.pid).toBe(takers[taken.indexOf(true)]!.pid);
      // Nothing that the takers used on the way to the lock may stay behind.
      expect(readdirSync(project)).toEqual([".project-lock.json"]);
    }
  } finally {
    taker.remove();
  }
});
