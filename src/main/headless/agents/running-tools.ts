/**
 * The AI tools that run now, each in a small file of its own. A program that is killed can't end them:
 * they would go on changing the user's files, unheard, until the next start finds them here.
 */
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { readFile, readdir, rm } from "node:fs/promises";
import path from "node:path";
import type { AppPorts, Env, PlatformPort } from "@app/platform/port";
import { isPidAlive } from "@app/platform/process-probe";
import { parseRecord } from "@app/shared/foreign-json";
import type { EventLog } from "@app/shared/log";
import { swallow } from "../../log/describe-error.ts";
import { isMissing } from "../../log/error-code.ts";
import { within } from "@app/shared/time-limit";

export const RUNNING_TOOLS_DIR = "running-tools";

interface RunningTool {
  readonly pid: number;
  /** Just before it was started, in milliseconds since 1970. */
  readonly startedAt: number;
  /** The file name of its program. */
  readonly image: string;
}

/** Starting a process takes its time, and the clock may be set a little meanwhile. */
const START_MARGIN_MS = 10_000;
/** The longest that the user waits for the window on their account. */
const LIMIT_MS = 10_000;

/** The platform; what is started through it stands in the folder as long as it runs. */
export function noteRunningTools(platform: PlatformPort, dir: string, log: EventLog): PlatformPort {
  return {
    ...platform,
    spawn(request) {
      const startedAt = Date.now();
      const child = platform.spawn(request);
      const { pid } = child;
      if (pid === undefined) return child;
      const file = path.join(dir, `${pid}.json`);
      const tool: RunningTool = { pid, startedAt, image: path.basename(request.exe) };
      const attempt = (step: () => void): void => {
        try {
          step();
        } catch (error) {
          swallow(log, "running_tool_note_failed", error);
        }
      };
      // At once: nobody knows when this program will be killed.
      attempt(() => {
        mkdirSync(dir, { recursive: true });
        writeFileSync(file, JSON.stringify(tool));
      });
      const forget = (): void => attempt(() => rmSync(file, { force: true }));
      child.ended.then(forget, forget);
      return child;
    },
  };
}

export interface LeftoverPorts {
  readonly ports: Pick<AppPorts, "killPidTreeIfImage" | "processStartedAt">;
  readonly env: Env;
  readonly log: EventLog;
}

/** For the start, before anything works in the projects. Never fails. */
export async function endLeftoverTools(dir: string, deps: LeftoverPorts): Promise<void> {
  const { log } = deps;
  const passOver = (error: unknown): void => swallow(log, "leftover_tool_failed", error);
  const names = await readdir(dir).catch((error) => {
    if (!isMissing(error)) passOver(error);
    return [];
  });
  const endOne = async (file: string): Promise<void> => {
    const tool = toolOf(await readFile(file, "utf8"));
    if (tool && (await endLeftover(tool, deps)))
      log.info("leftover_tool_ended", { pid: tool.pid, image: tool.image });
    await rm(file, { force: true });
  };
  const all = Promise.all(names.map((name) => endOne(path.join(dir, name)).catch(passOver)));
  await within(all, LIMIT_MS, () => log.warn("leftover_tools_slow"));
}

async function endLeftover(tool: RunningTool, { ports, env }: LeftoverPorts): Promise<boolean> {
  const { pid, startedAt, image } = tool;
  if (!isPidAlive(pid)) return false;
  // The system gives the ids of ended processes to others.
  const since = await ports.processStartedAt(pid, env);
  if (since === null || Math.abs(since - startedAt) > START_MARGIN_MS) return false;
  return (await ports.killPidTreeIfImage(pid, image, env)) === "killed";
}

/** Null for half a file: the program was killed while it wrote this. */
function toolOf(text: string): RunningTool | null {
  const { pid, startedAt, image } = parseRecord(text) ?? {};
  const sound =
    typeof pid === "number" && typeof startedAt === "number" && typeof image === "string";
  return sound ? { pid, startedAt, image } : null;
}
