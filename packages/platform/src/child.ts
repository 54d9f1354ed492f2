import { spawn } from "node:child_process";
import type { ChildProcess } from "node:child_process";
import type { SpawnHandle, SpawnRequest } from "./port.ts";
import { lineIterator } from "./output-lines.ts";
import { createStderrTail } from "./stderr-tail.ts";

/** A started process, as much as ending its tree needs to know. */
export interface StartedChild {
  readonly pid: number;
  readonly hasEnded: () => boolean;
  readonly exitedWithin: (ms: number) => Promise<boolean>;
}

/** What ends a child with everything that it started. */
export interface TreeKiller {
  readonly killTree: () => Promise<void>;
  readonly endSurvivors: () => Promise<void>;
}

export interface ChildPlan {
  readonly request: SpawnRequest;
  readonly env: Readonly<Record<string, string>>;
  /** Gives the child a session of its own, without the terminal that the system was started from. */
  readonly ownSession: boolean;
  /** Made once for each child, so that it can remember what it has seen of the tree. */
  readonly treeKiller: (child: StartedChild) => TreeKiller;
}

const NO_TREE: TreeKiller = {
  killTree: () => Promise.resolve(),
  endSurvivors: () => Promise.resolve(),
};

/** Starts a child without a shell, its three streams as pipes. */
export function startChild(plan: ChildPlan): SpawnHandle {
  const { request } = plan;
  let child: ChildProcess;
  try {
    child = spawn(request.exe, request.args, {
      cwd: request.cwd,
      env: plan.env,
      shell: false,
      windowsHide: true,
      detached: plan.ownSession,
      stdio: "pipe",
    });
  } catch (error) {
    return failedStart(error);
  }
  const after = (event: "close" | "exit"): Promise<number | null> => {
    const code = new Promise<number | null>((resolve, reject) => {
      child.once(event, resolve);
      child.on("error", (error) => {
        if (child.pid === undefined) reject(error);
      });
    });
    code.catch(() => {}); // whoever asks gets the failure; nobody has to ask
    return code;
  };
  const exit = after("close");
  const ended = after("exit");

  const hasEnded = (): boolean => child.exitCode !== null || child.signalCode !== null;
  const exitedWithin = (ms: number): Promise<boolean> => {
    if (hasEnded()) return Promise.resolve(true);
    return new Promise((resolve) => {
      const done = (): void => {
        clearTimeout(timer);
        child.off("exit", done);
        resolve(hasEnded());
      };
      const timer = setTimeout(done, ms);
      child.once("exit", done);
    });
  };

  // The runtime leaves the streams out when it ran out of descriptors.
  const lines = lineIterator(child.stdout ?? null);
  const stderr = createStderrTail(child.stderr ?? null);
  child.stdin?.on("error", () => {}); // a child may close its input before it has read all of it
  if (request.keepStdinOpen !== true) child.stdin?.end(request.stdin);
  else if (request.stdin !== undefined) child.stdin?.write(request.stdin);

  const { pid } = child;
  return {
    ...(pid === undefined ? {} : { pid }),
    lines,
    stderr,
    exit,
    ended,
    write: (text) => {
      if (request.keepStdinOpen === true && !hasEnded() && child.stdin?.writable === true)
        child.stdin.write(text);
    },
    ...(pid === undefined ? NO_TREE : plan.treeKiller({ pid, hasEnded, exitedWithin })),
  };
}

/** Some refusals of the operating system are thrown where others arrive as events. */
function failedStart(error: unknown): SpawnHandle {
  const exit = Promise.reject<number | null>(error);
  exit.catch(() => {});
  return {
    lines: lineIterator(null),
    stderr: () => "",
    exit,
    ended: exit,
    write: () => {},
    ...NO_TREE,
  };
}
