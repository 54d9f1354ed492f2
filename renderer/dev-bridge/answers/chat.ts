/*
 * Answers the chat calls: runs are started, stopped and answered through the shared runs object,
 * while the run mode of each task is kept here. Each change of mode raises the task's generation,
 * and a message or change that names an outdated generation is not carried out. Modes are held by
 * task and provider, so switching accounts of one provider keeps the mode.
 */
import type { Handlers, IpcRequest } from "@app/shared/ipc/channels";
import type { HeldRunMode } from "@app/shared/ipc/chat";
import type { ProviderId } from "@app/shared/runs/run-events";
import { findRunMode, planGoAheadMode, RUN_MODES } from "@app/shared/runs/run-modes";
import { FakeBridgeError } from "../fake-bridge-error.ts";
import type { Runs } from "../runs.ts";
import type { World } from "../world.ts";

const PROJECT_FILES = ["README.md", "docs/my notes.pdf"];
const PATCH = ["--- a/README.md", "+++ b/README.md", "@@ -1 +1 @@", "-old", "+new"].join("\n");
const ATTACHABLE = /\.(?:png|jpe?g|gif|webp|pdf)$/i;
const CAREFUL_MODES: Partial<Record<ProviderId, string>> = {
  claude: "manual",
  antigravity: "default",
};

const invalid = () => new FakeBridgeError("invalid_request");

export function chatAnswers(world: World, runs: Runs): Handlers<"chat"> {
  /** Both by task and provider, the generation by task alone. */
  const chosen = new Map<string, string>();
  // Holds the mode that was in force before planning began, for as long as the plan mode lasts.
  const returns = new Map<string, string>();
  const generations = new Map<string, number>();

  function providerOf(profileId: string): ProviderId {
    const profile = world.profiles.get(profileId);
    if (!profile) throw invalid();
    return profile.provider;
  }

  function firstMode(provider: ProviderId): string {
    // The preset is read at each call, so a task without a chosen mode follows a later change of
    // preset. Providers without a careful mode use their default one in either case.
    const careful = world.preset === "safe" ? CAREFUL_MODES[provider] : undefined;
    return careful ?? RUN_MODES[provider].find((mode) => mode.default)!.id;
  }

  function held(taskId: string, provider: ProviderId): HeldRunMode {
    const planReturn = returns.get(`${taskId}/${provider}`);
    return {
      runMode: chosen.get(`${taskId}/${provider}`) ?? firstMode(provider),
      gen: generations.get(taskId) ?? 0,
      ...(planReturn !== undefined && { planReturn }),
    };
  }

  /** A message goes out under the mode that the user saw, or not at all. */
  function checkMode(request: IpcRequest<"chat.send">): void {
    const { runMode, runModeGen, taskId, profileId } = request;
    // A message that names no mode goes out unchecked.
    if (runMode === undefined) return;
    const provider = providerOf(profileId);
    // A command must not carry a mode, and the mode must be one that this provider has.
    if (request.command || !findRunMode(provider, runMode)) throw invalid();
    // A message without a task has no generation yet, so its runModeGen must be undefined too;
    // sending 0 would be refused.
    const expected: { runMode: string; gen?: number } =
      taskId === undefined ? { runMode: firstMode(provider) } : held(taskId, provider);
    if (runMode !== expected.runMode || runModeGen !== expected.gen) throw invalid();
  }

  return {
    "chat.send"(request) {
      checkMode(request);
      return { runId: runs.start(request) };
    },
    "chat.stop"({ runId }) {
      runs.stop(runId);
      return {};
    },
    "chat.runMode": ({ taskId, profileId }) => held(taskId, providerOf(profileId)),
    "chat.setRunMode"({ taskId, profileId, runMode, leavePlan, expectGen }) {
      const provider = providerOf(profileId);
      const now = held(taskId, provider);
      const planning = findRunMode(provider, now.runMode)?.plan === true;
      // Leaving a plan that is not on, or acting on an old generation, is no error: the caller
      // gets the current state back and nothing changes.
      if ((leavePlan && !planning) || (expectGen !== undefined && expectGen !== now.gen))
        return now;
      const target = leavePlan ? planGoAheadMode(provider, now.planReturn ?? "") : runMode;
      const mode = findRunMode(provider, target);
      if (!mode) throw invalid();
      // The return mode is stored only on the way from a normal mode into a plan mode. From
      // "manual" at generation 0, entering a plan stores "manual" and gives generation 1; leaving
      // it passes "manual" to planGoAheadMode and gives 2. Going from one plan mode to another
      // keeps the first return mode.
      const place = `${taskId}/${provider}`;
      if (!mode.plan) returns.delete(place);
      else if (!planning) returns.set(place, now.runMode);
      chosen.set(place, mode.id);
      // The generation belongs to the task, so a change under one provider also outdates what was
      // seen under another.
      generations.set(taskId, now.gen + 1);
      return held(taskId, provider);
    },
    "chat.changeDiff": () => ({ patch: PATCH }),
    "chat.files": ({ query }) => ({
      files: PROJECT_FILES.filter((file) => file.toLowerCase().includes(query.toLowerCase())),
    }),
    "chat.commands": () => ({
      commands: [{ name: "compact" }, { name: "deep-research", description: "Research a topic" }],
    }),
    "chat.attach"({ fileName }) {
      // Only the name's ending is tested, in either case; the content plays no part.
      if (!ATTACHABLE.test(fileName))
        throw new FakeBridgeError("unsupported", "chat.error.not_image");
      return { ref: `.attachments/${fileName}` };
    },
    "chat.answerApproval"(answer) {
      runs.answer(answer);
      return {};
    },
  };
}
