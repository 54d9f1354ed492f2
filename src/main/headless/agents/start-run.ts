import type { LockPorts } from "@app/core/locks/lock-file";
import type { EventLog } from "@app/shared/log";
import type { Adapters, RunHandle, RunOptions } from "@app/shared/runs/adapter";
import { allowChecks } from "./steps/allowed-commands.ts";
import { timeContext } from "./steps/context-time.ts";
import { leaveNote } from "./steps/handoff-note.ts";
import { waitForSlot } from "./steps/machine-slots.ts";
import type { MachineSlots } from "./steps/machine-slots.ts";
import { chooseModel } from "./steps/model.ts";
import type { ModelRunPorts } from "./steps/model.ts";
import { askPermission } from "./steps/permissions.ts";
import type { PermissionPorts } from "./steps/permissions.ts";
import { holdFolder } from "./steps/project-lock.ts";
import type { MergeWait } from "./steps/project-lock.ts";
import { completePrompt } from "./steps/prompt.ts";
import type { ProgramSources, RunSources } from "./steps/prompt.ts";
import { runThrough } from "./steps/run-steps.ts";
import { recordUsage } from "./steps/usage.ts";
import type { RunTapDeps } from "./steps/usage.ts";

/** What the steps below add to a run. */
type AddedOptions = "allowedCommands" | "permissionArgs" | "agyApproval" | "model" | "effort";

/**
 * All that somebody who needs the AI says about the run. It works in `cwd`, and has that folder to
 * itself when it may edit.
 */
export interface RunOrder extends Omit<RunOptions, AddedOptions>, RunSources {
  readonly runId: string;
  /** The folder whose memory, instructions and remembered rules count, when it is not `cwd`. */
  readonly memoryRoot?: string;
  /** The commands by which its work will be checked, as argument lists. */
  readonly checklistCommands?: readonly (readonly string[])[];
  /** Refuse the run rather than let it edit without a run mode. */
  readonly modeRequired?: boolean;
}

/** What the program has for every run. */
export interface RunnerDeps extends PermissionPorts, ProgramSources {
  readonly adapters: Adapters;
  readonly memory: LockPorts;
  readonly usage: RunTapDeps;
  readonly models: ModelRunPorts;
  readonly slots: MachineSlots;
  readonly mergeWait?: MergeWait;
  readonly log: EventLog;
}

/** The one way to the AI tools. The steps are taken from top to bottom, and undone from bottom to top. */
export function startRun(deps: RunnerDeps, order: RunOrder): RunHandle {
  const { runId, memoryRoot, modeRequired, checklistCommands, leadNote, rulesBlock, ...options } =
    order;
  const { provider, cwd } = options;
  return runThrough(
    options,
    [
      leaveNote(memoryRoot ?? cwd, deps),
      holdFolder(cwd, runId, deps),
      allowChecks(checklistCommands ?? []),
      completePrompt(deps, { memoryRoot, leadNote, rulesBlock }),
      askPermission(deps, { runId, memoryRoot, modeRequired }),
      timeContext(),
      recordUsage(provider, deps.usage),
      chooseModel(deps.models),
      waitForSlot(deps.slots),
    ],
    (ready) => deps.adapters[provider].startRun(ready),
  );
}
