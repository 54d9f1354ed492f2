import { within } from "@app/shared/time-limit";
import type { PlatformPort, SpawnHandle, SpawnRequest } from "./port.ts";

type Spawner = Pick<PlatformPort, "spawn">;

export interface RunResult {
  /** Null when the process ended by a signal, or when its end was not seen in time. */
  readonly code: number | null;
  readonly lines: readonly string[];
  readonly stderr: string;
  readonly timedOut: boolean;
}

export interface TimedRunResult extends RunResult {
  readonly seconds: number;
}

export interface ExecRequest {
  readonly exe: string;
  readonly args: readonly string[];
  readonly cwd: string;
  readonly timeoutMs?: number;
}

const RUN_TIMEOUT_MS = 30_000;

/** How long a run waits for output that a survivor of its tree kill keeps open. */
const OUTPUT_GRACE_MS = 2_000;

/** A command that ended with another exit code than 0. */
export class CommandError extends Error {
  override readonly name = "CommandError";
  readonly code: number | null;

  constructor(label: string, code: number | null) {
    super(`${label}_failed:${code}`);
    this.code = code;
  }
}

/** Runs a command to its end and measures it; a tree that could not be ended is an error. */
export async function execCollect(
  platform: Spawner,
  request: ExecRequest,
): Promise<TimedRunResult> {
  const startedAt = performance.now();
  const { exe, args, cwd, timeoutMs } = request;
  const handle = platform.spawn({ exe, args, cwd });
  const run = await collect(handle, timeoutMs);
  const seconds = (performance.now() - startedAt) / 1000;
  if (run.killFailure) throw run.killFailure.error;
  return { ...run.result, seconds };
}

/** Runs a command to its end, or to its time limit. */
export async function runCapture(
  platform: Spawner,
  request: SpawnRequest,
  timeoutMs = RUN_TIMEOUT_MS,
): Promise<RunResult> {
  return (await collect(platform.spawn(request), timeoutMs)).result;
}

/** The output lines of a command that must succeed. */
export async function runChecked(
  platform: Spawner,
  label: string,
  request: SpawnRequest,
  timeoutMs = RUN_TIMEOUT_MS,
): Promise<readonly string[]> {
  const { code, lines, timedOut } = await runCapture(platform, request, timeoutMs);
  // Some systems answer 0 for a command that was ended: half of its output is no success.
  if (timedOut) throw new CommandError(label, code || null);
  if (code !== 0) throw new CommandError(label, code);
  return lines;
}

interface Collected {
  readonly result: RunResult;
  readonly killFailure?: { readonly error: unknown };
}

async function collect(handle: SpawnHandle, timeoutMs: number | undefined): Promise<Collected> {
  const lines: string[] = [];
  let answered = false;
  const readToEnd = async (): Promise<number | null> => {
    for await (const line of handle.lines) {
      if (answered) break; // a survivor may print for as long as it lives
      lines.push(line);
    }
    return handle.exit;
  };
  const ended = readToEnd();
  const result = (code: number | null, timedOut: boolean): RunResult => {
    answered = true;
    return { code, lines, stderr: handle.stderr(), timedOut };
  };
  if (timeoutMs === undefined) return { result: result(await ended, false) };

  if (await settlesWithin(ended, timeoutMs)) return { result: result(await ended, false) };
  let killFailure: { readonly error: unknown } | undefined;
  try {
    await handle.killTree();
  } catch (error) {
    killFailure = { error };
  }
  // What outlives the kill may hold the output open for ever; the child's own code may be known.
  const closed = await settlesWithin(ended, OUTPUT_GRACE_MS);
  const end = closed ? ended : handle.ended;
  const code = (await settlesWithin(end, 0)) ? await end : null;
  return {
    result: result(code, true),
    ...(killFailure ? { killFailure } : {}),
  };
}

const settlesWithin = (work: Promise<unknown>, ms: number): Promise<boolean> => {
  const settled = () => true;
  return within(work.then(settled, settled), ms, () => false);
};
