import type { RunHandle, RunOptions } from "@app/shared/runs/adapter";
import type { RunEvent } from "@app/shared/runs/run-events";
import { startRun } from "./start-run.ts";
import type { RunOrder, RunnerDeps } from "./start-run.ts";
import { heardRun } from "./steps/run-steps.ts";

/** For whoever starts several runs for one purpose, as a team does. */
export interface AgentRunner {
  start(options: RunOptions): RunHandle;
  /** Ends every run of this runner; resolves once all have stopped. */
  interruptAll(): Promise<void>;
  /** Why the last failing run failed; null before one. */
  lastErrorDetail(): string | null;
  lastErrorModel(): string | null;
}

export interface RunProject {
  /** The folder that the runs work in; for a copy, the copy's. */
  readonly root: string;
  /** The folder whose memory and instruction files count, when it is another one. */
  readonly memoryRoot?: string;
}

type Commands = readonly (readonly string[])[];

export interface AgentRunnerPorts
  extends RunnerDeps, Pick<RunOrder, "leadNote" | "rulesBlock" | "modeRequired"> {
  readonly project: RunProject;
  readonly runId: () => string;
  /** The commands by which a team's work is checked, as argument lists. */
  readonly checklistCommands: () => Commands;
}

export function createAgentRunner(ports: AgentRunnerPorts): AgentRunner {
  const { leadNote, rulesBlock, modeRequired } = ports;
  const { root: cwd, memoryRoot } = ports.project;
  const active = new Set<RunHandle>();
  let failure: Extract<RunEvent, { type: "error" }> | null = null;
  return {
    start(options) {
      const order: RunOrder = {
        ...options,
        cwd,
        memoryRoot,
        runId: ports.runId(),
        checklistCommands: ports.checklistCommands(),
        leadNote,
        rulesBlock,
        modeRequired,
      };
      const run = heardRun(startRun(ports, order), {
        event(event) {
          if (event.type === "error") failure = event;
        },
        end: () => active.delete(run),
      });
      active.add(run);
      return run;
    },
    async interruptAll() {
      const results = await Promise.allSettled(Array.from(active, (run) => run.interrupt()));
      const failed = results.find((result) => result.status === "rejected");
      if (failed) throw failed.reason;
    },
    lastErrorDetail: () => failure && (failure.detail ?? failure.category),
    lastErrorModel: () => failure?.cliModel ?? null,
  };
}

/** The runner of one purpose in one project. */
export const projectRunner = (
  deps: RunnerDeps,
  project: RunProject,
  runId: () => string,
  checklistCommands: () => Commands = () => [],
  leadNote?: string | null,
): AgentRunner => createAgentRunner({ ...deps, project, runId, checklistCommands, leadNote });
