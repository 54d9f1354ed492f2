/*
 * Registers, reads and removes scheduled tasks by running `schtasks`, with definitions passed as
 * XML files. All calls go through one helper, which turns a command that could not run into a
 * TaskError without an exit code; other exit codes become a TaskError that carries them. Asking
 * for or removing a task that does not exist is no failure, but that takes a second call, because
 * the exit code alone does not show it.
 */
import { randomBytes } from "node:crypto";
import { mkdir, rm, writeFile } from "node:fs/promises";
import os from "node:os";
import path from "node:path";
import type { Env, TaskPort } from "../port.ts";
import { TaskError } from "../task-error.ts";
import { capture } from "./capture.ts";
import type { Captured, Run } from "./capture.ts";
import { systemExe } from "./environment.ts";
import { parseTaskXml, wakeTaskXml } from "./task-xml.ts";

export interface TaskPortOptions {
  readonly run?: Run;
  /** Where the definitions of tasks stand while they are registered. */
  readonly tempDir?: string;
  /** For tasks that name no user. */
  readonly userId?: string;
}

const BYTE_ORDER_MARK = Buffer.from([0xff, 0xfe]);

/** Scheduled tasks through the system's own `schtasks`. */
export function createTaskPort(env: Env, options: TaskPortOptions = {}): TaskPort {
  const { run = capture, tempDir = os.tmpdir(), userId } = options;

  const call = async (...args: readonly string[]): Promise<Captured> => {
    // This stays outside the try, so an error about the system folder keeps its own message
    // instead of becoming a TaskError.
    const schtasks = systemExe(env, "schtasks.exe");
    try {
      return await run(schtasks, args);
    } catch {
      throw new TaskError(null);
    }
  };

  /** `schtasks` answers 1 for a missing task and for other failures alike: the list tells them apart. */
  const taskIsAbsent = async (name: string): Promise<boolean> => {
    const { code, output } = await call("/Query", "/FO", "CSV", "/NH");
    // Without a list nothing is known about the task, so this throws rather than calling it
    // absent.
    if (code !== 0) throw new TaskError(code);
    const names = decodeOutput(output).split("\n").map(firstCsvField);
    // Names are compared without regard to case, as the list may spell them differently from the
    // caller.
    return !names.some((listed) => listed.toLowerCase() === name.toLowerCase());
  };

  return {
    register: async (spec) => {
      // The spec is spread last, so a user that it names wins over the port's default.
      const definition = encodeTaskXml(
        wakeTaskXml(userId === undefined ? spec : { userId, ...spec }),
      );
      // Leaves only characters that a file name can hold: "\bench & co\wake-1:2" becomes
      // "_bench___co_wake-1_2". The last 40 are kept, where the task's own name stands.
      const label = spec.name.replace(/[^A-Za-z0-9._-]/g, "_").slice(-40);
      const unique = BigInt(`0x${randomBytes(8).toString("hex")}`).toString(36);
      const file = path.join(tempDir, `${label}-${process.pid}-${unique}.xml`);
      await mkdir(tempDir, { recursive: true });
      try {
        // The "wx" flag makes the write fail if the file exists, so no other registration's
        // definition is overwritten.
        await writeFile(file, definition, { flag: "wx" });
        // "/F" replaces a task of the same name without a question, so registering again is an
        // update.
        const { code } = await call("/Create", "/XML", file, "/TN", spec.name, "/F");
        if (code !== 0) throw new TaskError(code);
      } finally {
        // The scheduler has answered by now: a file that cannot go must not turn that around.
        await rm(file, { force: true }).catch(() => {});
      }
    },
    query: async (name) => {
      const { code, output } = await call("/Query", "/TN", name, "/XML");
      if (code === 0) return parseTaskXml(decodeOutput(output));
      // The list is asked only after exit 1; any other code is reported directly.
      if (code === 1 && (await taskIsAbsent(name))) return null;
      throw new TaskError(code);
    },
    remove: async (name) => {
      const { code } = await call("/Delete", "/TN", name, "/F");
      if (code === 0 || (code === 1 && (await taskIsAbsent(name)))) return;
      throw new TaskError(code);
    },
  };
}

/** The form that "schtasks /Create /XML" reads reliably. */
const encodeTaskXml = (xml: string): Buffer =>
  Buffer.concat([BYTE_ORDER_MARK, Buffer.from(xml, "utf16le")]);

/**
 * The byte order mark decides: with it the rest is UTF-16, without it the output is read as UTF-8.
 */
const decodeOutput = (output: Buffer): string =>
  output.subarray(0, 2).equals(BYTE_ORDER_MARK)
    ? output.subarray(2).toString("utf16le")
    : output.toString("utf8");

const firstCsvField = (line: string): string => {
  // A doubled quote inside the field stands for one: `"a ""b""","N/A"` gives `a "b"`. A line
  // without a leading quote yields its text up to the first comma.
  const quoted = /^"((?:[^"]|"")*)"/.exec(line)?.[1];
  return quoted === undefined ? line.split(",", 1)[0]!.trim() : quoted.replaceAll('""', '"');
};
