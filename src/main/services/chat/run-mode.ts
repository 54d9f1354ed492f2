import type { ChatSendRequest } from "@app/shared/ipc/chat";
import type { Logger } from "@app/shared/log";
import type { ProviderId } from "@app/shared/runs/run-events";
import { findRunMode } from "@app/shared/runs/run-modes";
import type { RunMode } from "@app/shared/runs/run-modes";
import type { RunModes } from "../../headless/agents/run-modes.ts";
import { badRequest } from "./refusal.ts";

/**
 * The run mode of a message. The page sends the one that it shows: if another is held by now, the
 * user would get a freer hand at work than they see, so the message is refused.
 */
export async function runModeFor(
  runModes: RunModes | undefined,
  request: ChatSendRequest,
  provider: ProviderId,
  log: Logger,
): Promise<RunMode | null> {
  const { projectId, taskId, runMode, runModeGen } = request;
  if (runMode !== undefined) checkRunMode(provider, runMode, log);
  if (!runModes) {
    if (runMode !== undefined) throw badRequest();
    return null;
  }
  const held =
    taskId === undefined
      ? { runMode: await runModes.start(provider), gen: undefined }
      : await runModes.read(projectId, taskId, provider);
  const asked = runMode ?? (taskId === undefined ? held.runMode : undefined);
  if (held.runMode !== asked || held.gen !== runModeGen) {
    log.warn("chat_run_mode_mismatch", {
      taskId: taskId ?? null,
      provider,
      runMode: runMode ?? null,
      held: held.runMode,
      gen: runModeGen ?? null,
      heldGen: held.gen ?? null,
    });
    throw badRequest();
  }
  return findRunMode(provider, held.runMode);
}

export function checkRunMode(provider: ProviderId, runMode: string, log: Logger): void {
  if (findRunMode(provider, runMode)) return;
  log.warn("chat_bad_run_mode", { provider, runMode });
  throw badRequest();
}
