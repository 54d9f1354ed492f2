/*
 * Keeps a local copy of the run modes that the main process holds, and stamps messages with the
 * mode and generation they were written under. Answers to reads and writes pass `isFresh` before
 * `applyRunMode` puts them into the maps and the store. `sendFields` and `fieldsFor` give a
 * message its stamp, and `isStale` compares it later. Guarded writes need a known generation, so a
 * first read has to come before them.
 */
import type { IpcRequest } from "@app/shared/ipc/channels";
import type { HeldRunMode } from "@app/shared/ipc/chat";
import type { SafetyPreset } from "@app/shared/ipc/settings";
import type { ProviderId } from "@app/shared/runs/run-events";
import { RUN_MODES } from "@app/shared/runs/run-modes";
import { ipcErrorKey } from "../../../foundation/ipc-error-key.ts";
import type { ChatCore } from "../chat-core.ts";
import type { SendOptions, SentRequest } from "../chat-state.ts";

type ModeChange = Pick<IpcRequest<"chat.setRunMode">, "runMode" | "leavePlan">;
/**
 * Outside a task the mode comes from the settings and has no generation.
 */
type Held = Omit<HeldRunMode, "gen"> & { readonly gen?: number };

/**
 * A provider not named here keeps its default mode at the "safe" level too.
 */
const CAREFUL_MODES: Partial<Record<ProviderId, string>> = {
  claude: "manual",
  antigravity: "default",
};

/** The mode in which a project's own chat works: it follows the safety level. */
export function startingModeOf(provider: ProviderId, preset?: SafetyPreset): string {
  const careful = preset === "safe" ? CAREFUL_MODES[provider] : undefined;
  return careful ?? RUN_MODES[provider].find((mode) => mode.default)!.id;
}

export type RunModeSync = ReturnType<typeof createRunModeSync>;

/**
 * The run modes as the main process holds them: one for each AI tool of a task, and a generation
 * that grows with every change. A message goes out only under the mode that its writer saw.
 */
export function createRunModeSync(core: ChatCore) {
  const { bridge, store, change, providerOf, projectId, taskId } = core;
  // The last accepted answer for each provider; its generation may lag behind `taskGen`.
  const applied = new Map<ProviderId, { readonly id: string; readonly gen: number }>();
  const requests = new Map<ProviderId, number>();
  // The highest generation seen in the task, whichever provider it came with.
  let taskGen: number | undefined;

  function numbered(provider: ProviderId): number {
    const request = (requests.get(provider) ?? 0) + 1;
    requests.set(provider, request);
    return request;
  }

  /** Reads and writes overlap: an older answer must not undo a newer one. */
  function isFresh(provider: ProviderId, request: number, gen?: number): boolean {
    const known = applied.get(provider)?.gen;
    const latest = requests.get(provider) === request;
    // An answer without a generation can never replace one that has it.
    if (gen === undefined) return known === undefined && latest;
    // With 4 known, 5 is taken and 3 is dropped, while another 4 counts only if it answers the
    // latest request.
    return known === undefined || gen > known || (gen === known && latest);
  }

  function applyRunMode(profileId: string, { runMode: id, gen, planReturn }: Held): void {
    const provider = providerOf(profileId);
    if (provider && gen !== undefined) {
      applied.set(provider, { id, gen });
      // Answers for two providers can arrive in either order, so the number must not fall.
      taskGen = Math.max(taskGen ?? 0, gen);
      change({ planReturn: { ...store.get().planReturn, [provider]: planReturn } });
    }
    const { profileId: chosen, runMode: shown } = store.get();
    const current = gen === undefined ? {} : { gen: taskGen };
    // Accounts of one provider share its mode, so a change through one also shows for another that
    // is chosen. For a different provider, only the generation of the shown mode moves on;
    // otherwise the next message would carry an old one and count as stale.
    if (chosen === profileId) change({ runMode: { profileId, id, ...current } });
    else if (gen === undefined) return;
    else if (chosen !== undefined && providerOf(chosen) === provider)
      change({ runMode: { profileId: chosen, id, ...current } });
    else if (shown) change({ runMode: { ...shown, ...current } });
  }

  async function refreshRunMode(force: boolean): Promise<void> {
    const { profileId, runMode } = store.get();
    const provider = providerOf(profileId);
    if (profileId === undefined || !provider) return;
    if (!force && runMode?.profileId === profileId) return;
    const request = numbered(provider);
    if (taskId === undefined) {
      const answer = await bridge.invoke("settings.get", {});
      // If the settings cannot be read, the provider's default mode is used.
      const preset = answer.ok ? answer.data.preset : undefined;
      if (isFresh(provider, request))
        applyRunMode(profileId, { runMode: startingModeOf(provider, preset) });
      return;
    }
    const answer = await bridge.invoke("chat.runMode", { projectId, taskId, profileId });
    if (answer.ok && isFresh(provider, request, answer.data.gen))
      applyRunMode(profileId, answer.data);
  }

  async function writeRunMode(
    profileId: string,
    request: ModeChange,
    expectGen?: number,
  ): Promise<HeldRunMode | undefined> {
    const provider = providerOf(profileId);
    if (taskId === undefined || !provider) return undefined;
    const number = numbered(provider);
    const answer = await bridge.invoke("chat.setRunMode", {
      projectId,
      taskId,
      profileId,
      ...request,
      ...(expectGen !== undefined && { expectGen }),
    });
    if (!answer.ok) {
      change({ errorKey: ipcErrorKey(answer.error) });
      return undefined;
    }
    if (isFresh(provider, number, answer.data.gen)) applyRunMode(profileId, answer.data);
    // The caller gets the answer to its own write, even when a newer one kept it out of the store.
    return answer.data;
  }

  return {
    refreshRunMode,
    writeRunMode,
    /** Answers the new mode only when it is the expected one, and nobody else changed it meanwhile. */
    async guardedRunModeWrite(
      profileId: string,
      request: ModeChange,
      expected?: string,
    ): Promise<HeldRunMode | undefined> {
      // Read before the write, which raises it. Without a generation there is nothing to guard
      // with, so this only fetches the mode and declines.
      const before = taskGen;
      if (before === undefined) {
        await refreshRunMode(true);
        return undefined;
      }
      if (expected === undefined) return undefined;
      const held = await writeRunMode(profileId, request, before);
      // From 7, an answer of 7 means that nothing had to change and 8 that this write did it; 9
      // would hold somebody else's change as well.
      const done = held?.runMode === expected && (held.gen === before || held.gen === before + 1);
      return done ? held : undefined;
    },
    modeOf: (provider: ProviderId): string | undefined => applied.get(provider)?.id,
    generation: (): number | undefined => taskGen,

    /** The mode under which a message is written now. */
    sendFields(): Pick<SendOptions, "runMode" | "runModeGen" | "runModeProfile"> {
      const { runMode, profileId } = store.get();
      // A mode without a generation, or one of another account, stamps nothing.
      if (!runMode || runMode.profileId !== profileId || runMode.gen === undefined) return {};
      return { runMode: runMode.id, runModeGen: runMode.gen, runModeProfile: profileId };
    },
    /** The same for a message that goes to this account, whichever one is chosen. */
    async fieldsFor(profileId: string): Promise<Pick<SendOptions, "runMode" | "runModeGen">> {
      const provider = providerOf(profileId);
      if (taskId === undefined || !provider) return {};
      if (!applied.has(provider)) {
        const request = numbered(provider);
        const answer = await bridge.invoke("chat.runMode", { projectId, taskId, profileId });
        if (answer.ok && isFresh(provider, request, answer.data.gen))
          applyRunMode(profileId, answer.data);
      }
      const mode = applied.get(provider);
      // The stamp takes the task's generation, not the one stored with the mode, because `isStale`
      // compares with the former.
      return mode && taskGen !== undefined ? { runMode: mode.id, runModeGen: taskGen } : {};
    },
    /** Whether the message was written under a mode that no longer holds. */
    isStale(message: SentRequest): boolean {
      const { runMode, runModeGen, runModeProfile, profileId } = message;
      // A message without a mode never goes stale. For the others, any newer generation is enough:
      // written at 8 with the task now at 9, it is stale even if its mode's name is the same.
      if (runMode === undefined) return false;
      const provider = providerOf(profileId ?? store.get().profileId);
      return (
        provider === undefined ||
        providerOf(runModeProfile ?? profileId) !== provider ||
        applied.get(provider)?.id !== runMode ||
        taskGen !== runModeGen
      );
    },
  };
}
