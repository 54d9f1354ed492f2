/*
 * A run step that follows the run's events to learn how it went and, once it has ended, appends
 * what was done and what comes next to the project's handoff file. A write that fails is only
 * logged, so the run's own result stands.
 */
import { appendHandoffLine } from "@app/core/memory/handoff";
import { HANDOFF_FILE } from "@app/core/memory/memory-location";
import type { LockPorts } from "@app/core/locks/lock-file";
import type { EventLog } from "@app/shared/log";
import type { RunRole } from "@app/shared/runs/adapter";
import type { RunEvent } from "@app/shared/runs/run-events";
import { errorCode } from "../../../log/error-code.ts";
import { serialized } from "../../files/serialized.ts";
import { LOCKED_DETAIL } from "./project-lock.ts";
import type { RunStep } from "./run-steps.ts";

export interface HandoffPorts {
  readonly appFolder: string;
  readonly memory: LockPorts;
  readonly log: EventLog;
}

const NEXT_STEP: Readonly<Record<RunRole, string>> = {
  pm: "approve plan",
  builder: "collect evidence",
  tester: "judge verdict",
};

/** Leaves a line in the project's memory that tells how the run ended. */
export const leaveNote =
  (root: string, { appFolder, memory, log }: HandoffPorts): RunStep =>
  (options, run) => {
    const { provider, role, profileId } = options;
    // Holds for a run that ends without any telling event: it is noted as one to rerun.
    let outcome = "error";
    run.hear((event) => {
      // The last telling event wins. After "rate_limited", a "run_finished" with status "error"
      // gives null, so a builder's note still reads "builder run quota" and "rerun builder".
      outcome = outcomeAfter(event) ?? outcome;
      return event;
    });
    run.atEnd(async () => {
      const note = {
        provider,
        role,
        profileId,
        lastStep: `${role} run ${outcome}`,
        nextStep: outcome === "success" ? NEXT_STEP[role] : `rerun ${role}`,
      };
      try {
        await serialized(memory.files.join(root, appFolder, HANDOFF_FILE), () =>
          appendHandoffLine({ root, appFolder }, note, memory),
        );
      } catch (error) {
        log.warn("headless.memory_failed", { role, code: errorCode(error) });
      }
    });
    return options;
  };

/** Null for an event that changes nothing about it. */
function outcomeAfter(event: RunEvent): string | null {
  if (event.type === "rate_limited") return "quota";
  if (event.type === "run_finished" && event.status !== "error") return event.status;
  if (event.type !== "error") return null;
  // A run that was refused because the folder was held is noted as a plain error, without its
  // category.
  return event.detail === LOCKED_DETAIL ? "error" : event.category;
}
