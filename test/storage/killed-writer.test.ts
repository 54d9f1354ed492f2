/*
 * Kills a writing process again and again and checks after each kill that its four files are whole
 * and no older than the writes it had reported. Each content carries a number, so numbersIn can
 * read back how far each file got, and killOnce compares that with the child's messages. Six lanes
 * work side by side, each in its own folder, and each round starts from the numbers that the last
 * one left.
 */
import { mkdtempSync, readFileSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { openPersisted } from "@app/main/persisted/open-persisted";
import { sweepAtomicTemps } from "@app/main/headless/files/temp-sweep";
import { afterAll, beforeAll, expect, test } from "vitest";
import { childProgram, ended } from "./child-program.ts";
import type { ChildProgram } from "./child-program.ts";
import { historyOf, numberOf } from "./restless-files.ts";

const ROUNDS = 240;
const SIDE_BY_SIDE = 6;
const BUSY_MACHINE_MS = 20_000;

let writer: ChildProgram;
const folders: string[] = [];
beforeAll(async () => {
  writer = await childProgram("restless-writer");
});
afterAll(() => {
  writer.remove();
  for (const dir of folders) rmSync(dir, { recursive: true, force: true });
});

const read = (dir: string, name: string) => readFileSync(path.join(dir, name), "utf8");

type Numbers = Readonly<Record<string, number | null>>;

/** The number of each file's last content; null for half a content. */
async function numbersIn(dir: string): Promise<Numbers> {
  const settings = JSON.parse(read(dir, "settings.json")) as { readonly workspaceDir: string };
  const { records } = await openPersisted("P4", historyOf(dir)).readLines();
  const steps = records.map((line) => (line.type === "text" ? numberOf(line.text) : null));
  const first = steps[0] ?? 0;
  // Steps 7, 8, 9 pass because each equals the first plus its place; 7, 9 fails, and so does a
  // null from a line that is not text.
  expect(steps, "no step is missing").toEqual(steps.map((_, at) => first + at));
  return {
    "plain.txt": numberOf(read(dir, "plain.txt")),
    "at-once.txt": numberOf(read(dir, "at-once.txt")),
    "settings.json": numberOf(settings.workspaceDir),
    history: steps.at(-1) ?? null,
  };
}

/** Starts a writer, ends it at a random moment, and answers what it leaves. */
async function killOnce(dir: string, before: Numbers): Promise<Numbers> {
  const child = writer.start(dir, JSON.stringify(before));
  const told = new Map<string, number>();
  // Waits for one report from each of the four files, since without it there is nothing to compare
  // a file with. The race below also ends if the child dies early.
  const everyFile = new Promise<void>((resolve) => {
    child.on("message", ([name, n]: [string, number]) => {
      if (told.set(name, n).size === 4) resolve();
    });
  });
  await Promise.race([everyFile, ended(child)]);
  await new Promise((resolve) => setTimeout(resolve, Math.random() * 25));
  child.kill("SIGKILL");
  // This also waits for the channel to close, so every report that got out is in told before the
  // files are judged.
  await ended(child);

  const found = await numbersIn(dir);
  for (const [name, n] of Object.entries(found)) {
    const finished = told.get(name)!;
    // A write can finish just before its report is sent. After a report of 7 the file may hold 7
    // or 8; 6 would be a lost write and null a torn one.
    expect([finished, finished + 1], `${name}: the last finished write or the next`).toContain(n);
  }
  return found;
}

test("whenever a writing process is killed, every file is whole, and no finished write is lost", async () => {
  const until = Date.now() + BUSY_MACHINE_MS;
  let rounds = 0;
  const lane = async () => {
    const dir = mkdtempSync(path.join(tmpdir(), "killed-"));
    folders.push(dir);
    let found: Numbers = {};
    // The lanes share the counter and raise it only after a round, so the total can pass 240 by up
    // to five.
    for (; rounds < ROUNDS && Date.now() < until; rounds++) found = await killOnce(dir, found);
    await sweepAtomicTemps(dir);
    expect(readdirSync(dir).filter((name) => name.includes(".json."))).toEqual([]);
  };
  // Waits for all lanes even if one fails, so that none is still writing when the folders are
  // removed.
  const lanes = await Promise.allSettled(Array.from({ length: SIDE_BY_SIDE }, lane));
  expect(lanes.filter(({ status }) => status === "rejected")).toEqual([]);
  // More rounds than lanes means that at least one writer went on from what a killed one had left.
  expect(rounds).toBeGreaterThan(SIDE_BY_SIDE);
});
