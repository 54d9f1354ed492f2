/*
 * Answers two requests about the run mode of a task: one reads it, the other sets it or leaves
 * plan. Both go through runModeTarget first, which refuses a bad project, task or account with the
 * same badRequest and finds the provider that the mode is looked up by. A change is logged only
 * when the answer says that it happened.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import type { HeldRunMode } from "@app/shared/ipc/chat";
import { INTERNAL_PROJECT_IDS } from "../projects/internal-projects.ts";
import type { ChatDeps } from "./ports.ts";
import { badRequest } from "./refusal.ts";
import { checkRunMode } from "./run-mode.ts";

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
    // The check also narrows runModes and tasks, so the handlers take runModes from the result of
    // this function and not from the deps.
    if (!runModes || !tasks || INTERNAL_PROJECT_IDS.has(projectId)) throw badRequest();
    if (!(await deps.getProject(projectId))) throw badRequest();
    if (!(await tasks.store.get(projectId, taskId))) throw badRequest();
    // An account that may not run now still has its mode.
    const { provider } = await registry.get(profileId).catch(() => {
      throw badRequest();
    });
    const told = ({ from, runMode, gen }: HeldRunMode & { readonly from: string }) =>
      log.info("chat_run_mode_set", { taskId, provider, runMode, from, gen });
    return { runModes, provider, told };
  }

  return {
    async "chat.runMode"(request) {
      const { runModes: modes, provider } = await runModeTarget(request);
      return modes.read(request.projectId, request.taskId, provider);
    },

    async "chat.setRunMode"(request) {
      const { projectId, taskId, runMode, expectGen } = request;
      const { runModes: modes, provider, told } = await runModeTarget(request);
      // No runMode means leaving plan. When left is false nothing is logged, but the caller still
      // gets the mode and gen that hold now.
      if (runMode === undefined) {
        const answer = await modes.leavePlan(projectId, taskId, provider, expectGen);
        if (answer.left) told(answer);
        return held(answer);
      }
      checkRunMode(provider, runMode, log);
      const answer = await modes.set(projectId, taskId, provider, runMode, expectGen);
      if (!answer.stale) told(answer);
      return held(answer);
    },
  };
}

/**
 * Drops from, left and stale, which are for the log and the handlers only. An absent planReturn
 * stays absent and does not become a key with undefined.
 */
const held = ({ runMode, gen, planReturn }: HeldRunMode): HeldRunMode => ({
  runMode,
  gen,
  ...(planReturn !== undefined && { planReturn }),
});
