import type { SpawnHandle, PlatformPort } from "@app/platform/port";
import type { Logger } from "@app/shared/log";
import { within } from "@app/shared/time-limit";
import type { Clock } from "@app/shared/time-limit";

/** How long the services may take to stop. */
export const SHUTDOWN_LIMIT_MS = 10_000;
/** How long the leftover process trees may take to end. */
export const KILL_LIMIT_MS = 5_000;
/** The hard exit after the first request to quit. */
export const QUIT_DEADLINE_MS = 17_000;

export interface ShutdownGate {
  /** Runs the shutdown once; every caller gets the same promise, which never rejects. */
  run(): Promise<void>;
  readonly running: boolean;
  readonly done: boolean;
}

export interface ShutdownGateDeps {
  shutdown(): Promise<void>;
  leftovers(): readonly SpawnHandle[];
  readonly log: Logger;
  readonly limitMs?: number;
  readonly clock?: Clock;
}

/** Ends the services within their time, then whatever child process is left. */
export function createShutdownGate(deps: ShutdownGateDeps): ShutdownGate {
  const { shutdown, leftovers, log, limitMs = SHUTDOWN_LIMIT_MS, clock } = deps;
  let run: Promise<void> | undefined;
  let done = false;

  async function stopServices(): Promise<void> {
    try {
      await shutdown();
    } catch {
      log.warn("shutdown_failed", {});
    }
  }

  async function endChild(child: SpawnHandle): Promise<void> {
    const pid = child.pid ?? null;
    try {
      await child.killTree();
      log.info("shutdown_child_killed", { pid, ok: true });
    } catch {
      log.info("shutdown_child_killed", { pid, ok: false });
    }
  }

  async function endLeftovers(): Promise<void> {
    const children = leftovers();
    if (children.length === 0) return;
    const kills = Promise.all(children.map(endChild));
    await within(kills, KILL_LIMIT_MS, () => log.warn("shutdown_limit_hit", {}), clock);
  }

  async function once(): Promise<void> {
    await within(stopServices(), limitMs, () => {}, clock);
    try {
      await endLeftovers();
    } catch {
      log.warn("shutdown_kill_failed", {});
    } finally {
      done = true;
    }
  }

  return {
    run: () => (run ??= once()),
    get running() {
      return run !== undefined && !done;
    },
    get done() {
      return done;
    },
  };
}

/** Ends the process at the deadline, whatever still hangs; the timer itself keeps nothing alive. */
export function armHardExit(exit: () => void, deadlineMs = QUIT_DEADLINE_MS): void {
  setTimeout(exit, deadlineMs).unref();
}

export interface ChildTracker {
  wrap(platform: PlatformPort): PlatformPort;
  /** The children that still run. */
  live(): readonly SpawnHandle[];
}

/** Knows every child process that was started through a wrapped platform. */
export function trackChildren(): ChildTracker {
  const children = new Set<SpawnHandle>();
  return {
    wrap: (platform) => ({
      os: platform.os,
      paths: platform.paths,
      resolveCli: (tool) => platform.resolveCli(tool),
      pythonCandidates: () => platform.pythonCandidates(),
      spawn(request) {
        const handle = platform.spawn(request);
        children.add(handle);
        const forget = () => void children.delete(handle);
        handle.exit.then(forget, forget);
        return handle;
      },
    }),
    live: () => [...children],
  };
}
