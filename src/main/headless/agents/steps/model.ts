/*
 * Settles the model and effort that a run starts with: what was chosen for the run goes before the
 * account's model, and both are fitted to what the tool offers. A run whose profile cannot be had,
 * or whose model name is not valid, is refused here. With no model chosen, the step keeps
 * listening, so that an error about the tool's own model can name it.
 */
import { ProfileError } from "@app/core/profiles/profile-error";
import type { EventLog } from "@app/shared/log";
import type { Profile } from "@app/shared/persisted/files/profiles";
import type { Adapters } from "@app/shared/runs/adapter";
import { MODEL_CLI_DEFAULT } from "@app/shared/runs/error-cards";
import { isRunModelName } from "@app/shared/runs/model-labels";
import type { RunEvent } from "@app/shared/runs/run-events";
import { interruptedRun, refusedRun, withSteps } from "./run-steps.ts";
import type { RunStep } from "./run-steps.ts";

export const INVALID_MODEL = "invalid_model";

export interface ModelRunPorts {
  readonly profiles: { get(id: string): Promise<Profile> };
  readonly log: EventLog;
  /** The model that the tool uses when it is told none. */
  readonly cliModel: (profile: Profile) => Promise<string | null>;
  /**
   * Null means that the efforts are not known; a Codex run then loses its effort.
   */
  readonly supportedEfforts: (
    profile: Profile,
    model: string | null,
  ) => Promise<readonly string[] | null>;
  /** What an Antigravity run uses in place of a model that is not offered. */
  readonly fallback?: (profile: Profile, model: string) => Promise<string | null>;
}

/** Gives the run the model that was chosen for it, or for its account. */
export const chooseModel =
  (ports: ModelRunPorts): RunStep =>
  async (options, run) => {
    const { log } = ports;
    const { profileId, runChoice, resumeId = "" } = options;
    let profile: Profile;
    try {
      profile = await ports.profiles.get(profileId);
    } catch (error) {
      // Only a profile error has a code and category to show as a refused run; anything else is
      // passed on.
      if (!(error instanceof ProfileError)) throw error;
      return refusedRun(error.code, error.category, resumeId);
    }

    const override = runChoice?.model !== undefined;
    const wanted = runChoice?.model ?? profile.model;
    // No name at all is valid: the tool then uses its own default.
    if (wanted !== undefined && !isRunModelName(wanted)) {
      log.warn("headless.model_refused", { profileId, override });
      return refusedRun(INVALID_MODEL, "unknown", resumeId);
    }
    const model = wanted === undefined ? null : await offeredModel(profile, wanted.trim(), ports);
    const effort = await offeredEffort(profile, model, runChoice?.effort, ports);
    // The lookups above take time, and the run may have been interrupted meanwhile.
    if (run.interrupted()) return interruptedRun(resumeId);

    log.info("headless.run_model", {
      profileId,
      model: model !== null,
      override,
      effort: effort !== undefined,
    });
    // A model that was chosen by name needs no such help, so its errors pass unchanged.
    if (model === null)
      run.hear((event) =>
        event.type === "error" && event.category === "model_unavailable"
          ? withToolModel(event, profile, ports)
          : event,
      );
    // The raw choice must not reach the tool. A Claude run with the effort "high", on an account
    // with the model "a", goes on with model "a", effort "high" and no `runChoice`. What is not
    // settled is left out as a key, not set to null.
    const { model: _model, effort: _effort, runChoice: _choice, ...rest } = options;
    return { ...rest, ...(model !== null && { model }), ...(effort !== undefined && { effort }) };
  };

export function withProfileModels(adapters: Adapters, ports: ModelRunPorts): Adapters {
  const { claude, codex, antigravity } = adapters;
  const step = chooseModel(ports);
  return {
    claude: withSteps(claude, step),
    codex: withSteps(codex, step),
    antigravity: withSteps(antigravity, step),
  };
}

async function offeredModel(
  profile: Profile,
  model: string,
  { fallback, log }: ModelRunPorts,
): Promise<string> {
  if (profile.provider !== "antigravity" || !fallback) return model;
  const other = await fallback(profile, model).catch(() => null);
  if (other === null) return model;
  log.warn("headless.model_fallback", { profileId: profile.id, from: model, to: other });
  return other;
}

/** Codex refuses a run whose effort its model does not know; the others choose the nearest. */
async function offeredEffort(
  profile: Profile,
  model: string | null,
  effort: string | undefined,
  { supportedEfforts, log }: ModelRunPorts,
): Promise<string | undefined> {
  if (effort === undefined || profile.provider !== "codex") return effort;
  const offered = await supportedEfforts(profile, model).catch(() => null);
  // A failed lookup counts as not offered. With "low" and "medium" on offer, "high" is dropped and
  // the run starts without an effort.
  if (offered?.includes(effort)) return effort;
  log.warn("headless.effort_dropped", { profileId: profile.id, provider: "codex" });
  return undefined;
}

/** Names the tool's own model: the user can then change it where it was set. */
async function withToolModel(
  event: Extract<RunEvent, { type: "error" }>,
  profile: Profile,
  { cliModel, log }: ModelRunPorts,
): Promise<RunEvent> {
  const named = await cliModel(profile).catch(() => null);
  log.info("headless.cli_model", { found: named !== null });
  // The detail is replaced even when no name was found; `cliModel` is added only when there is
  // one.
  return { ...event, detail: MODEL_CLI_DEFAULT, ...(named !== null && { cliModel: named }) };
}
