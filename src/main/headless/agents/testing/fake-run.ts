import type { FileStore } from "@app/core/files/file-store";
import type { Adapter, Adapters, RunHandle, RunOptions } from "@app/shared/runs/adapter";
import type { EventLog } from "@app/shared/log";
import type { RunEvent, RunFinishedEvent } from "@app/shared/runs/run-events";
import type { RunnerDeps } from "../start-run.ts";

export const finished: RunFinishedEvent = {
  type: "run_finished",
  status: "success",
  sessionId: "s",
};

/**
 * Reads the run to its end, so the `finally` blocks of its generators are done before this
 * resolves. A run that throws rejects here, and the events gathered until then are lost.
 */
export async function eventsOf(run: RunHandle): Promise<readonly RunEvent[]> {
  const events: RunEvent[] = [];
  for await (const event of run) events.push(event);
  return events;
}

/** Adapters whose runs tell these events, and the options that they were started with. */
export function fakeAdapters(
  events: readonly RunEvent[] | (() => AsyncIterable<RunEvent>) = [finished],
) {
  // Shared by the three providers, and by new and resumed runs alike: the order is that of the
  // calls, whichever provider was asked.
  const started: RunOptions[] = [];
  let interrupts = 0;
  const startRun = (options: RunOptions): RunHandle => {
    started.push(options);
    return {
      async *[Symbol.asyncIterator]() {
        // A function is called anew for each reading, so a test can let it wait or throw midway; a
        // list is told the same way each time. Nothing here runs before the first event is asked
        // for, while the options are noted as soon as the run is started.
        yield* typeof events === "function" ? events() : events;
      },
      interrupt: async () => {
        // Counts the call and no more: the events go on, unless the test's own generator stops
        // them.
        interrupts++;
      },
    };
  };
  const adapter: Adapter = {
    detect: async () => true,
    version: async () => "1.5.21",
    authStatus: async () => ({ state: "logged_in" }),
    startRun,
    // Lands in `started` as well, where `resumeId` tells it from a new run.
    resume: (resumeId, options) => startRun({ ...options, resumeId }),
  };
  const adapters: Adapters = { claude: adapter, codex: adapter, antigravity: adapter };
  // A function, because the bare number would stay at the 0 it has now.
  return { adapters, started, interrupts: () => interrupts };
}

/** The file port over a record of texts. */
export function filesOn(disk: Record<string, string>): FileStore {
  return {
    join: (...parts) => parts.join("/"),
    // An empty text comes back as "" and not as null, since `??` steps in for null and undefined
    // only.
    readText: async (file) => disk[file] ?? null,
    writeText: async (file, text) => void (disk[file] = text),
    createExclusive: async (file, text) => {
      // Nothing is awaited between the look and the write, so of two calls for one name only the
      // first gets true.
      if (file in disk) return false;
      disk[file] = text;
      return true;
    },
    remove: async (file) => {
      delete disk[file];
    },
    ensureDir: async () => {},
    // The record knows no folders, so this holds even after `ensureDir`.
    isDirectory: async () => false,
  };
}

/** What a program without a company, accounts or approvals has for every run. */
export function plainRuns(adapters: Adapters, disk: Record<string, string>, log: EventLog) {
  return {
    adapters,
    appFolder: ".app",
    memory: {
      files: filesOn(disk),
      processes: { isAlive: () => true },
      clock: { now: () => 0 },
      machineStartedAt: () => 0,
      log,
    },
    preamble: { language: "Vietnamese", brandVoice: () => "" },
    preset: async () => "balanced",
    approvals: { add: () => {}, remove: () => {} },
    newBridge: () => ({
      token: "t",
      pipe: "p",
      start: async () => {},
      answer: async () => false,
      pending: () => [],
      announcePending: () => {},
      claudeArgs: () => [],
      close: async () => {},
    }),
    approvalScript: () => null,
    agyAsks: async () => false,
    models: {
      profiles: {
        get: async (id) => ({ id, provider: "claude", label: id, mode: "login", createdAt: "" }),
      },
      log,
      cliModel: async () => null,
      supportedEfforts: async () => null,
    },
    usage: {
      quota: { recordClaude: async () => {}, readCodexRollout: async () => {} },
      // Without a folder, `recordUsage` leaves `readCodexRollout` uncalled even when a thread has
      // started.
      folderOf: async () => null,
      log,
    },
    slots: {
      tryAcquire: async () => null,
      acquire: async () => ({ release: async () => {} }),
      clear: async () => {},
    },
    log,
  } satisfies RunnerDeps;
}

/** A log that keeps one line for each event. */
export function lineLog() {
  // Keeps the values without their keys or the level: `warn("quota_tap_failed", { profileId: "p",
  // name: "Error" })` becomes "quota_tap_failed p Error".
  const lines: string[] = [];
  const write = (event: string, fields = {}) =>
    void lines.push([event, ...Object.values(fields)].join(" "));
  return { lines, log: { info: write, warn: write, error: write } };
}
