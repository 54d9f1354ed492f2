/*
 * Maps the setup channels onto the setup service, unpacking each request into arguments and
 * wrapping bare results in the object that the channel answers with.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import type { SetupService } from "./setup.ts";

export function createSetupHandlers(setup: SetupService): Handlers<"setup"> {
  return {
    "setup.check": async () => ({ checks: await setup.runChecks() }),
    "setup.checkItem": async ({ item, fresh }) => ({
      check: await setup.runCheck(item, fresh ? { fresh } : {}),
    }),
    "setup.installPlan": ({ item }) => {
      // Only these two fields of the plan are passed on; whatever else it may hold stays on this
      // side of the channel.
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
