/*
 * Answers the setup calls from a list of checks, the seed's own or the default one. Installing
 * announces that it has started but does not change the checks, so a later check gives the same
 * result unless the seed's hook alters the list.
 */
import type { Handlers, IpcData } from "@app/shared/ipc/channels";
import type { SetupCheck } from "@app/shared/ipc/setup";
import type { World } from "../world.ts";

export const FAKE_SETUP_CHECKS: readonly SetupCheck[] = [
  { item: "windows", state: "ok", blocking: true, version: "10.0.26100" },
  { item: "user_folder", state: "ok", blocking: false },
  { item: "disk", state: "ok", blocking: true },
  { item: "git", state: "ok", blocking: true, version: "2.47.0" },
  { item: "node", state: "missing", blocking: true, fixKey: "setup.fix.node.missing" },
  { item: "python", state: "ok", blocking: false, optional: true, version: "3.13.1" },
  { item: "cli_claude", state: "ok", blocking: false, version: "2.1.0" },
  { item: "cli_codex", state: "missing", blocking: false, fixKey: "setup.fix.cli.missing" },
  {
    item: "cli_antigravity",
    state: "missing",
    blocking: false,
    fixKey: "setup.fix.cli.missing",
  },
  { item: "login_claude", state: "ok", blocking: false },
  { item: "login_codex", state: "missing", blocking: false },
  { item: "login_antigravity", state: "missing", blocking: false },
];

export function setupAnswers({ seed, emit }: World): Handlers<"setup"> {
  const checks = seed.checks ?? FAKE_SETUP_CHECKS;
  // Counts installs over all items, since the seeded attempt names are used up in the order of the
  // calls.
  let installs = 0;
  // An item that is not in the list counts as fine and not blocking. A login step is done at once,
  // except reopen.
  return {
    "setup.check": () => ({ checks }),
    "setup.checkItem": ({ item }) => ({
      check: checks.find((check) => check.item === item) ?? { item, state: "ok", blocking: false },
    }),
    "setup.installPlan": ({ item }) => ({
      method: seed.setupMethod ?? "command",
      display: `install ${item}`,
    }),
    "setup.install"({ item }) {
      installs += 1;
      // The first install takes the seeded name at index 0. Once the seeded names run out the
      // count names the attempt, so a third install with two seeded names is attempt-3.
      const attempt = (seed.setupAttempts?.[installs - 1] ?? `attempt-${installs}`) as string;
      // The start event goes out before the seed's hook runs, so events sent from the hook arrive
      // after the start of their attempt.
      emit({ kind: "setup", item, phase: "started", attempt });
      seed.onSetupInstall?.({ item, attempt });
      return { started: true, attempt } satisfies IpcData<"setup.install">;
    },
    "setup.cancel": () => ({ result: seed.setupCancel ?? "killed" }),
    "setup.login": () => ({ started: true }),
    "setup.loginStep": ({ action }) => ({ done: action !== "reopen" }),
    "setup.loginPlan": ({ profileId }) => ({ display: `login ${profileId}` }),
  };
}
