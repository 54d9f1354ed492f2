/*
 * Turns the user's word on a plan into a change of run mode and, for a finished run, a new
 * message. A working AI's plan needs `leavePlan` alone, while `answerPlan` switches the mode first
 * and then sends. If the message does not go out, the plan card is put back and, where nothing
 * else has changed, the task returns to planning.
 */
import type { HeldRunMode } from "@app/shared/ipc/chat";
import { findRunMode, planGoAheadMode, type RunMode } from "@app/shared/runs/run-modes";
import { isBusy, type ChatCore } from "../chat-core.ts";
import type { RunModeSync } from "./run-mode-sync.ts";
import type { Sending } from "./send-message.ts";

/** What the user decides about a plan, and the mode in which the work then goes ahead. */
export function createPlanAnswers(core: ChatCore, modes: RunModeSync, sending: Sending) {
  const { store, change, providerOf, taskId } = core;

  // The account comes from the message that started the run, since the user may have chosen
  // another one since.
  const profileOf = (runId?: string): string | undefined =>
    runId === undefined ? undefined : core.about(runId).sent?.profileId;

  function goAheadOf(profileId?: string): RunMode | undefined {
    const provider = providerOf(profileId);
    if (!provider) return undefined;
    const current = findRunMode(provider, modes.modeOf(provider));
    if (current && !current.plan) return current;
    // While planning, the way out is the mode remembered for this provider, or "" when none is
    // known.
    const before = store.get().planReturn[provider] ?? "";
    return findRunMode(provider, planGoAheadMode(provider, before)) ?? undefined;
  }

  function planGoAhead(): RunMode | undefined {
    const { planReady, activeRunId, profileId } = store.get();
    // The finished plan's run comes first, then the active run, then the account chosen in the
    // composer.
    return goAheadOf(profileOf(planReady?.runId) ?? profileOf(activeRunId) ?? profileId);
  }

  /** The mode for the answer; a plan that is to be revised stays in planning. */
  function switchMode(profileId: string, revise: boolean): Promise<HeldRunMode | undefined> {
    if (!revise)
      return modes.guardedRunModeWrite(profileId, { leavePlan: true }, goAheadOf(profileId)?.id);
    const { runMode } = store.get();
    // The task already plans for this account, so its known generation is answered without another
    // write.
    if (runMode?.id === "plan" && runMode.profileId === profileId && runMode.gen !== undefined)
      return Promise.resolve({ runMode: "plan", gen: runMode.gen });
    return modes.guardedRunModeWrite(profileId, { runMode: "plan" }, "plan");
  }

  return {
    planGoAhead,

    /** Answers whether the task now works in the mode in which the plan goes ahead. */
    async leavePlan(): Promise<boolean> {
      const { activeRunId, profileId: chosen } = store.get();
      const profileId = profileOf(activeRunId) ?? chosen;
      if (taskId === undefined || profileId === undefined || !providerOf(profileId)) return true;
      // Worked out before the write, because the write itself changes the mode that `goAheadOf`
      // reads.
      const expected = goAheadOf(profileId)?.id;
      return (
        (await modes.guardedRunModeWrite(profileId, { leavePlan: true }, expected)) !== undefined
      );
    },

    /** Answers a finished run's plan: with the word to go ahead, or with what should change. */
    async answerPlan(runId: string, typed: string, revise: boolean): Promise<boolean> {
      const text = typed.trim();
      const { planReady, planNotes, waiting } = store.get();
      const { sent } = core.about(runId);
      const profileId = sent?.profileId;
      const provider = providerOf(profileId);
      // These checks come before any change, so a refused answer leaves the card and its notes as
      // they were.
      if (text === "" || planReady?.runId !== runId || profileId === undefined || !provider)
        return false;
      if (isBusy(core) || waiting) return false;

      // Cleared before the first await, so a second click finds no plan to answer. The local
      // copies serve to put it back.
      change({ planReady: undefined, planNotes: undefined });
      const wasPlanning = findRunMode(provider, modes.modeOf(provider))?.plan === true;
      let held: HeldRunMode | undefined;
      if (taskId !== undefined) {
        core.sending = true;
        held = await switchMode(profileId, revise).finally(() => (core.sending = false));
      }
      const { model, effort } = sent ?? {};
      const message = {
        text,
        attachments: [],
        profileId,
        ...(model !== undefined && { model }),
        ...(effort !== undefined && { effort }),
        ...(held && { runMode: held.runMode, runModeGen: held.gen }),
      };
      // Without a task there is no mode to hold; with one, a switch that did not succeed keeps the
      // message from going out.
      const ready = taskId === undefined || held !== undefined;
      const outcome = ready ? await sending.sendRequest(message) : "failed";
      if (outcome === "sent") return true;

      if (outcome === "merge") change({ errorKey: "chat.error.mergePending" });
      if (outcome === "turn") change({ errorKey: "chat.error.tooManyTasks" });
      // A new run or plan may have arrived during the awaits, and the old plan must not cover it.
      if (isBusy(core) || store.get().planReady) return false;
      change({ planReady, planNotes });
      if (outcome === "stale") sending.queue.backToComposer([message]);
      // The plan is still to be answered, so the task goes back to planning.
      const unchanged =
        held?.runMode === modes.modeOf(provider) && held?.gen === modes.generation();
      // Taking back is right only while the switch is the latest change: held at 5 with the task
      // now at 6, somebody else has moved it.
      if (!revise && wasPlanning && held && unchanged)
        await modes.writeRunMode(profileId, { runMode: "plan" }, held.gen);
      return false;
    },
  };
}
