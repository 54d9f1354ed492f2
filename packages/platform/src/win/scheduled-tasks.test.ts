/*
 * Tests task definitions as text first, then the port that hands them to `schtasks`. The port runs
 * against a fake scheduler which answers by kind of call and keeps the definitions it was given.
 * Definition files go to a temporary folder that the whole file shares, and that must be empty
 * again after a registration, whether it succeeded or failed.
 */
import { readdirSync, readFileSync } from "node:fs";
import { mkdtemp, rm } from "node:fs/promises";
import os from "node:os";
import path from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { TaskSpec } from "../port.ts";
import type { Run } from "./capture.ts";
import { createTaskPort } from "./scheduled-tasks.ts";
import { parseTaskXml, wakeTaskXml } from "./task-xml.ts";

/**
 * The values need care on the way: an ampersand in the name, and arguments with a space, with a
 * letter outside ASCII and with nothing in them.
 */
const daily: TaskSpec = {
  name: "\\bench & co\\wake-1:2",
  time: "07:30",
  exe: "C:\\Program Files\\bench.exe",
  args: ["--wake-ping", "codex:an", "hai từ", ""],
  wake: true,
};

test("a task reads back as it was written", () => {
  // The arguments come back as one command line, not as a list; only those with a space or no text
  // are quoted.
  expect(parseTaskXml(wakeTaskXml(daily))).toEqual({
    time: "07:30",
    exe: daily.exe,
    args: '--wake-ping codex:an "hai từ" ""',
    wakeToRun: true,
    startWhenAvailable: false,
  });
  // An empty list writes no Arguments element at all, which reads back as null.
  const once = { ...daily, time: "2026-03-05T06:45", args: [], startWhenAvailable: true };
  expect(parseTaskXml(wakeTaskXml(once))).toMatchObject({
    time: "2026-03-05T06:45",
    args: null,
    startWhenAvailable: true,
  });
  expect(wakeTaskXml(daily)).toContain("<URI>\\bench &amp; co\\wake-1:2</URI>");
});

test.each([
  [{ time: "7:30" }, "invalid_task_time"],
  [{ time: "24:00" }, "invalid_task_time"],
  [{ time: "2026-13-01T10:00" }, "invalid_task_time"],
  [{ exe: "\\\\máy\\bench.exe" }, "invalid_task_exe"],
  [{ exe: "C:/bench.exe" }, "invalid_task_exe"],
  [{ args: ['a"b'] }, "invalid_task_arg"],
])("%o is refused with %s", (part, reason) => {
  expect(() => wakeTaskXml({ ...daily, ...part })).toThrow(reason);
});

let tempDir = "";
beforeAll(async () => void (tempDir = await mkdtemp(path.join(os.tmpdir(), "tasks-"))));
afterAll(() => rm(tempDir, { recursive: true }));

/** A scheduler that answers each kind of call with an exit code and a text. */
function schedulerOf(answers: Readonly<Record<string, readonly [number, (string | Buffer)?]>>) {
  const definitions: string[] = [];
  const run: Run = async (_, args) => {
    // The definition has to be read during the call, for the port deletes the file as soon as the
    // call is over.
    if (args[0] === "/Create") definitions.push(readFileSync(args[2] ?? "", "utf16le"));
    // "/Query /FO" asks for the list and "/Query /TN" for one task, so the second argument tells
    // them apart. A call without a prepared answer exits with 9.
    const [code, output = ""] = answers[args[1] === "/FO" ? "list" : (args[0] ?? "")] ?? [9];
    return { code, output: Buffer.from(output) };
  };
  return { port: createTaskPort({ windir: "C:\\Windows" }, { run, tempDir }), definitions };
}

test("registering hands the definition over in a file that does not outlive the call", async () => {
  const { port, definitions } = schedulerOf({ "/Create": [0] });
  await port.register(daily);
  const refused = schedulerOf({ "/Create": [1] }).port.register(daily);
  await expect(refused).rejects.toMatchObject({ name: "TaskError", code: "task_failed", exit: 1 });
  expect(definitions).toEqual([`\ufeff${wakeTaskXml(daily)}`]);
  expect(readdirSync(tempDir)).toEqual([]);
});

const others = '"\\other","N/A"\r\n';
/**
 * The list spells the folder in capitals, so the task is found only if case is ignored.
 */
const listed = `${others}"\\BENCH & co\\wake-1:2","N/A"\r\n`;
const definition = Buffer.from(`\ufeff${wakeTaskXml(daily)}`, "utf16le");

// Each row holds the answer for the task, the answer for the list and the outcome. Exit 1 leads to
// the list: a list without the name means absent, one with it keeps the 1, and a failing list
// reports its own 5. Exit 2 fails at once, although the list would lack the task.
test.each([
  ["there", [0, definition], [9], "07:30"],
  ["absent", [1], [0, others], null],
  ["listed, yet refused", [1], [0, listed], "task_failed:1"],
  ["unknown, for the list fails too", [1], [5], "task_failed:5"],
  ["refused otherwise", [2], [0, others], "task_failed:2"],
] as const)("a task that is %s", async (_, answer, list, found) => {
  const { port } = schedulerOf({ "/Query": answer, "/Delete": answer, list });
  const asked = port.query(daily.name).then((info) => info?.time ?? null, messageOf);
  expect(await asked).toBe(found);
  // Removing an absent task succeeds, so only the failures are expected from both calls.
  const failure = found?.startsWith("task_failed") ? found : null;
  expect(await port.remove(daily.name).then(() => null, messageOf)).toBe(failure);
});

/**
 * It may stand below its uses, since test bodies run after the whole module has been evaluated.
 */
const messageOf = (error: Error): string => error.message;
