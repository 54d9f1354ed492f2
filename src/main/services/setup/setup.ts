/*
 * Builds the setup service from three parts and maps its requests onto it. One checks object is
 * made first and handed to both the installs and the logins, so all three work with the same
 * checks. The service mostly passes calls on; its own logic is the fresh check of one item. The
 * handlers unpack each request's fields, call the service and shape the answer for the page.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import type { SetupCheck, SetupItem } from "@app/shared/ipc/setup";
import { errorName } from "../../log/error-name.ts";
import { createChecks } from "./checks.ts";
import type { ChecksDeps } from "./checks.ts";
import { createInstalls } from "./installs.ts";
import type { InstallResult, Installs, InstallsDeps } from "./installs.ts";
import { createLoginsService } from "./logins.ts";
import type { LoginsService, LoginsServiceDeps } from "./logins.ts";

/**
 * Callers leave out `checks` because the service builds that object itself and shares it.
 */
export type SetupServiceDeps = ChecksDeps &
  Omit<InstallsDeps, "checks" | "emit"> &
  Omit<LoginsServiceDeps, "checks">;

/** Tells whether this computer is ready, and makes it so. */
export interface SetupService extends LoginsService {
  /** The last install of each item. */
  installResults(): readonly InstallResult[];
  runChecks(): Promise<readonly SetupCheck[]>;
  /** `fresh` also sees what was installed or logged in since the last look. */
  runCheck(item: SetupItem, options?: { readonly fresh?: boolean }): Promise<SetupCheck>;
  /**
   * Taken from `Installs` by index, so a changed signature there shows up here at compile time.
   */
  installPlan: Installs["plan"];
  install: Installs["install"];
  cancel: Installs["cancel"];
}

export function createSetupService(deps: SetupServiceDeps): SetupService {
  const { system, log } = deps;
  const checks = createChecks(deps);
  const installs = createInstalls({ ...deps, checks });
  return {
    ...createLoginsService({ ...deps, checks }),
    installResults: () => installs.results(),
    // Unlike a fresh check of one item, this does not reload the path first.
    runChecks: () => checks.all(),

    async runCheck(item, { fresh = false } = {}) {
      if (fresh)
        await system.reloadPath().catch((error) => {
          log.warn("setup_reload_path_failed", { item, name: errorName(error) });
        });
      return checks.one(item, fresh);
    },

    installPlan: (item) => installs.plan(item),
    install: (item) => installs.install(item),
    cancel: (item) => installs.cancel(item),
  };
}

/**
 * Errors are not caught here, so a rejected call reaches whoever invoked the handler.
 */
export function createSetupHandlers(setup: SetupService): Handlers<"setup"> {
  return {
    "setup.check": async () => ({ checks: await setup.runChecks() }),
    "setup.checkItem": async ({ item, fresh }) => ({
      check: await setup.runCheck(item, fresh ? { fresh } : {}),
    }),
    "setup.installPlan": ({ item }) => {
      // Only these two fields go to the page, even if the plan holds more.
      const { method, display } = setup.installPlan(item);
      return { method, display };
    },
    "setup.install": ({ item }) => setup.install(item),
    "setup.cancel": async ({ item }) => ({ result: await setup.cancel(item) }),
    "setup.login": ({ profileId }) => setup.login(profileId),
    "setup.loginPlan": async ({ profileId }) => ({ display: await setup.loginPlan(profileId) }),
    "setup.loginStep": async ({ item, attempt, action, code }) => ({
      done: await setup.loginStep(item, attempt, action, code),
    }),
  };
}
