/*
 * Binds the dependencies shared by all runs to one project and one run. The adapters are first
 * wrapped with the permission presets, and the runner is then built on the wrapped ones, so its
 * runs go through the presets. Optional prompt parts are handed on only when they are set.
 */
import type { LockPorts } from "@app/core/locks/lock-file";
import type { Adapters } from "@app/shared/runs/adapter";
import { createAgentRunner } from "./runner.ts";
import type { AgentRunner, AgentRunnerPorts } from "./runner.ts";
import type { RunProject } from "./steps/prompt.ts";
import { withPresets } from "./steps/permissions.ts";
import type { PresetDeps } from "./steps/permissions.ts";

/** What every run of the AI tools in a project needs. */
export interface RunnerDeps
  extends
    PresetDeps,
    Pick<
      AgentRunnerPorts,
      "appFolder" | "companyBlock" | "compassLine" | "rulesBlock" | "preamble"
    > {
  readonly adapters: Adapters;
  /**
   * Serves twice: as the ports for the project's memory and lock files, and as the source of the
   * runner's log.
   */
  readonly memory: LockPorts;
}

/** The runner of one run in one project. */
export function projectRunner(
  deps: RunnerDeps,
  project: RunProject,
  runId: () => string,
  checklistCommands: () => readonly (readonly string[])[] = () => [],
  leadNote?: string | null,
): AgentRunner {
  const { appFolder, memory, companyBlock, compassLine, rulesBlock, preamble } = deps;
  // Both the presets and the runner get runId as a function, so they ask the same source. A null
  // or empty leadNote leaves its key out altogether.
  return createAgentRunner({
    adapters: withPresets(deps.adapters, deps, runId, project.memoryRoot),
    project,
    appFolder,
    runId,
    checklistCommands,
    ...(leadNote && { leadNote }),
    memory,
    ...(companyBlock && { companyBlock }),
    ...(compassLine && { compassLine }),
    ...(rulesBlock && { rulesBlock }),
    ...(preamble && { preamble }),
    log: memory.log,
  });
}
