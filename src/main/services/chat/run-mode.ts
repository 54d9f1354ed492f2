/*
 * Decides which run mode a message may run in, and answers requests to read or change the mode of
 * a task. runModeFor compares what the page sent with what runModes holds, by mode and by gen, and
 * refuses any difference. The handlers share its checkRunMode, so a mode that the provider does
 * not have is refused before it is compared or stored.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import type { ChatSendRequest, HeldRunMode } from "@app/shared/ipc/chat";
import type { Logger } from "@app/shared/log";
import type { ProviderId } from "@app/shared/runs/run-events";
import { findRunMode } from "@app/shared/runs/run-modes";
import type { RunMode } from "@app/shared/runs/run-modes";
import type { RunModes } from "../../headless/agents/run-modes.ts";
import { INTERNAL_PROJECT_IDS } from "../projects/internal-projects.ts";
import type { ChatDeps } from "./ports.ts";
import { badRequest } from "./refusal.ts";

/**
 * The run mode of a message. The page sends the one that it shows: if another is held by now, the
 * user would get a freer hand at work than they see, so the message is refused.
 */
export async function runModeFor(
  runModes: RunModes,
  request: ChatSendRequest,
  provider: ProviderId,
  log: Logger,
): Promise<RunMode> {
  const { projectId, taskId, runMode, runModeGen } = request;
  if (runMode !== undefined) checkRunMode(provider, runMode, log);
  // A message without a task has no stored mode yet, so it is measured against the start mode of
  // the provider, which has no gen.
  const held =
    taskId === undefined
      ? { runMode: await runModes.start(provider), gen: undefined }
      : await runModes.read(projectId, taskId, provider);
  // Only a message without a task may leave the mode out and take the start mode. With a taskId
  // and no runMode, asked stays undefined, and the check below refuses the message.
  const asked = runMode ?? (taskId === undefined ? held.runMode : undefined);
  // The gen must match too. If plan is held at gen 3, a message with plan and gen 2 is refused,
  // since the mode was changed after the page last read it. A message without a task must send no
  // gen at all.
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
  // A mode named in the request was found by checkRunMode and equals the held one by now. A start
  // mode taken by default is looked up here for the first time, so runModes.start must give one
  // that findRunMode knows.
  return findRunMode(provider, held.runMode)!;
}

function checkRunMode(provider: ProviderId, runMode: string, log: Logger): void {
  if (findRunMode(provider, runMode)) return;
  log.warn("chat_bad_run_mode", { provider, runMode });
  throw badRequest();
}

interface Target {
  readonly projectId: string;
  readonly taskId: string;
  readonly profileId: string;
}

/** The run mode that a task holds for the account's tool, read and changed. */
export function createRunModeHandlers(
  deps: ChatDeps,
): Handlers<"chat.runMode" | "chat.setRunMode"> {
  const { runModes, tasks, registry, log } = deps;

  async function runModeTarget({ projectId, taskId, profileId }: Target) {
    if (INTERNAL_PROJECT_IDS.has(projectId)) throw badRequest();
    if (!(await deps.getProject(projectId))) throw badRequest();
    if (!(await tasks.store.get(projectId, taskId))) throw badRequest();
    // An account that may not run now still has its mode.
    const { provider } = await registry.get(profileId).catch(() => {
      throw badRequest();
    });
    const told = ({ from, runMode, gen }: HeldRunMode & { readonly from: string }) =>
      log.info("chat_run_mode_set", { taskId, provider, runMode, from, gen });
    return { provider, told };
  }

  return {
    async "chat.runMode"(request) {
      const { provider } = await runModeTarget(request);
      return runModes.read(request.projectId, request.taskId, provider);
    },

    async "chat.setRunMode"(request) {
      const { projectId, taskId, runMode, expectGen } = request;
      const { provider, told } = await runModeTarget(request);
      // Leaving plan names no target mode: leavePlan answers with the mode that holds afterwards,
      // so there is nothing for checkRunMode to look at.
      if (runMode === undefined) {
        const answer = await runModes.leavePlan(projectId, taskId, provider, expectGen);
        if (answer.left) told(answer);
        return held(answer);
      }
      checkRunMode(provider, runMode, log);
      const answer = await runModes.set(projectId, taskId, provider, runMode, expectGen);
      // A stale answer means that expectGen no longer fitted. It is still returned, so that the
      // page learns the mode and gen that hold.
      if (!answer.stale) told(answer);
      return held(answer);
    },
  };
}

const held = ({ runMode, gen, planReturn }: HeldRunMode): HeldRunMode => ({
  runMode,
  gen,
  ...(planReturn !== undefined && { planReturn }),
});
