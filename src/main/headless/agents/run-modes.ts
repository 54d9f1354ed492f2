import type { SafetyPreset } from "@app/shared/ipc/settings";
import type { ProviderId } from "@app/shared/runs/run-events";
import { RUN_MODES, findRunMode, planGoAheadMode } from "@app/shared/runs/run-modes";

/** The mode in which a task's next run of one tool starts. */
export interface HeldRunMode {
  readonly runMode: string;
  /** Rises with every change of the task's modes: whoever acts on an older view is told so. */
  readonly gen: number;
  /** Where the task goes when it leaves its plan mode. */
  readonly planReturn?: string;
}

export interface RunModes {
  start(provider: ProviderId): Promise<string>;
  read(projectId: string, taskId: string, provider: ProviderId): Promise<HeldRunMode>;
  set(
    projectId: string,
    taskId: string,
    provider: ProviderId,
    runMode: string,
    expectedGen?: number,
  ): Promise<HeldRunMode & { readonly from: string; readonly stale?: true }>;
  /** Goes back to work after a plan. */
  leavePlan(
    projectId: string,
    taskId: string,
    provider: ProviderId,
    expectedGen?: number,
  ): Promise<HeldRunMode & { readonly from: string; readonly left: boolean }>;
}

const SAFE_START: Readonly<Partial<Record<ProviderId, string>>> = {
  claude: "manual",
  antigravity: "default",
};

/** A new task begins neither with a plan nor without the tool's own care. */
export function startingMode(provider: ProviderId, preset: SafetyPreset): string {
  const safe = preset === "safe" ? SAFE_START[provider] : undefined;
  const mode =
    safe === undefined
      ? RUN_MODES[provider].find((each) => each.default)
      : findRunMode(provider, safe);
  if (!mode || mode.plan || mode.skipsPermissions)
    throw new Error(`run_modes_bad_start:${provider}`);
  return mode.id;
}

/** Keeps the run modes that the tasks have chosen, as long as the program runs. */
export function createRunModes(deps: { readonly preset: () => Promise<SafetyPreset> }): RunModes {
  const held = new Map<string, string>();
  const gens = new Map<string, number>();
  const planReturns = new Map<string, string>();
  const keyOf = (...ids: readonly string[]): string => ids.join("\0");
  const start = async (provider: ProviderId): Promise<string> =>
    startingMode(provider, await deps.preset());
  const isPlan = (provider: ProviderId, id: string): boolean =>
    findRunMode(provider, id)?.plan === true;

  /** One task's mode of one tool. Nothing here waits, so each change is whole. */
  const slotOf = (projectId: string, taskId: string, provider: ProviderId, starting: string) => {
    const task = keyOf(projectId, taskId);
    const key = keyOf(projectId, taskId, provider);
    const state = (): HeldRunMode => {
      const planReturn = planReturns.get(key);
      return {
        runMode: held.get(key) ?? starting,
        gen: gens.get(task) ?? 0,
        ...(planReturn !== undefined && { planReturn }),
      };
    };
    const write = (runMode: string): HeldRunMode => {
      const { runMode: from, gen } = state();
      if (!isPlan(provider, runMode)) planReturns.delete(key);
      else if (!isPlan(provider, from)) planReturns.set(key, from);
      held.set(key, runMode);
      gens.set(task, gen + 1);
      return state();
    };
    return { state, write };
  };

  return {
    start,
    read: async (projectId, taskId, provider) =>
      slotOf(projectId, taskId, provider, await start(provider)).state(),

    async set(projectId, taskId, provider, runMode, expectedGen) {
      if (!findRunMode(provider, runMode)) throw new Error("run_modes_unknown_mode");
      const slot = slotOf(projectId, taskId, provider, await start(provider));
      const { runMode: from, gen } = slot.state();
      if (expectedGen !== undefined && expectedGen !== gen)
        return { ...slot.state(), from, stale: true };
      return { ...slot.write(runMode), from };
    },

    async leavePlan(projectId, taskId, provider, expectedGen) {
      const slot = slotOf(projectId, taskId, provider, await start(provider));
      const { runMode: from, gen, planReturn = "" } = slot.state();
      if (!isPlan(provider, from) || (expectedGen !== undefined && expectedGen !== gen))
        return { ...slot.state(), from, left: false };
      return { ...slot.write(planGoAheadMode(provider, planReturn)), from, left: true };
    },
  };
}
