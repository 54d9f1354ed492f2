import { withDefaultsStore } from "@app/core/profiles/built-in-profiles";
import { usualEnv } from "@app/core/profiles/cli-env";
import type { CliEnv, EnvPorts } from "@app/core/profiles/cli-env";
import type { ProfileStore } from "@app/core/profiles/profile-store";
import { createProfileRegistry } from "@app/core/profiles/profile-registry";
import type { ProfileRegistry } from "@app/core/profiles/profile-registry";
import type { EventLog } from "@app/shared/log";
import type { GoogleConfig } from "@app/shared/persisted/files/google-config";
import type { Profile } from "@app/shared/persisted/files/profiles";

export interface HeadlessProfiles {
  readonly registry: ProfileRegistry;
  /** What the adapters see of the accounts. */
  readonly forAdapters: {
    get(id: string): Promise<Profile>;
    prepareRun(id: string, ports: EnvPorts): Promise<CliEnv>;
  };
}

/** The logins that live in the tool's usual place as long as they have no folder of their own. */
const USUAL_LOGINS: ReadonlySet<string> = new Set(["claude:default", "codex:default"]);

const usesUsualPlace = ({ id, mode, folder }: Profile): boolean =>
  USUAL_LOGINS.has(id) && mode === "login" && folder === undefined;

/** The accounts of this computer, the built-in ones among them. */
export function createHeadlessProfiles(deps: {
  readonly store: ProfileStore;
  readonly log: EventLog;
  readonly config?: GoogleConfig;
}): HeadlessProfiles {
  const { store, log, config } = deps;
  const registry = createProfileRegistry({
    store: withDefaultsStore(store),
    clock: { now: () => Date.now() },
    log,
    ...(config && { config }),
  });
  return {
    registry,
    forAdapters: {
      get: (id) => registry.get(id),
      async prepareRun(id, ports) {
        const profile = await registry.checkRun(id);
        return usesUsualPlace(profile)
          ? usualEnv(profile, ports.log)
          : registry.prepareRun(id, ports);
      },
    },
  };
}
