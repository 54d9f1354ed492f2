/*
 * Builds the login memory, the accounts service and the setup service on the registry that the
 * agents bring, and returns them with their merged handlers. The logins are made first, because
 * the accounts, the setup and the gated registry for runs all take the same object. The setup
 * reaches the accounts only through small functions, and changes to logins or accounts are told
 * through one shared event.
 */
import { readFile } from "node:fs/promises";
import { codexAuthPath } from "@app/adapters/auth-readers";
import { createAccounts } from "../services/accounts/accounts.ts";
import { agyLogPath } from "../services/accounts/login-email.ts";
import { withLoginGate } from "../services/accounts/login-gates.ts";
import { createLogins } from "../services/accounts/login-memory.ts";
import { createLoginPorts } from "../services/setup/login-ports.ts";
import { createSetupHandlers, createSetupService } from "../services/setup/setup.ts";
import type { Agents } from "./agents.ts";
import type { Core } from "./core.ts";
import { noWake } from "./stand-ins.ts";

export type Accounts = ReturnType<typeof wireAccounts>;

/**
 * No path and a file that can't be read both give null, so callers have one case to handle and no
 * error to catch.
 */
const readText = (file: string | null): Promise<string | null> =>
  file === null ? Promise.resolve(null) : readFile(file, "utf8").catch(() => null);

/** The AI accounts, their logins, and whether this computer is ready for them. */
export function wireAccounts(core: Core, agents: Agents) {
  const { registry, adapters, modelInfo, snapshots } = agents;
  const { brand, desktop, emit, home, log, machine, messages, secrets, settings } = core;
  const { ports } = machine;
  const tellLogins = () => emit({ kind: "logins" });

  const logins = createLogins({
    adapters,
    log,
    emit: tellLogins,
    profiles: () => registry.list(),
    applyBlocked: (map) => registry.applyBlocked(map),
    // The environment is read at each call, not once at wiring. An unset or empty CODEX_HOME is
    // left out of the options altogether, while `home` is always passed.
    readCodexAuth: (profile) => {
      const { CODEX_HOME } = machine.env();
      return readText(codexAuthPath(profile, { ...(CODEX_HOME && { CODEX_HOME }), home }));
    },
    readAgyLog: () => readText(agyLogPath(home)),
  });
  const wake = noWake;
  const accounts = createAccounts({
    registry,
    logins,
    wake,
    modelInfo,
    secrets,
    profilesDir: () => core.inData("profiles"),
    quotaFile: core.inData("quota.json"),
    snapshots,
    log,
    emit: tellLogins,
  });
  // The environment and the settings are asked for inside the functions, so each call works with
  // what holds at that moment.
  const setup = createSetupService({
    platform: agents.toolPlatform,
    system: {
      windowsVersion: () => desktop.systemVersion(),
      userProfileDir: () => home,
      wingetPath: () => ports.wingetPath(machine.env()),
      reloadPath: () => machine.reloadPath(),
    },
    console: { openConsole: (request) => ports.openVisibleConsole(request, machine.env()) },
    messages: (key) => messages(key),
    workspaceDir: async () => (await settings.get()).workspaceDir,
    ...createLoginPorts({ registry, logins, wake, log }),
    getProfile: (id) => accounts.get(id),
    hasKeyProfile: (provider) => accounts.hasKeyProfile(provider),
    openDownloadPage: (url) => desktop.openDownloadPage(url),
    openLoginPage: (url, host) => desktop.openExternalHost(url, host),
    // Undefined when the brand names no login hosts, or none for this provider.
    loginHost: (provider) => brand.loginHosts?.[provider],
    emit,
    log,
  });
  // Should both sets of handlers hold the same name, the setup's wins, as it is spread last.
  return {
    logins,
    accounts,
    setup,
    /** The accounts as whoever starts a run sees them. */
    runRegistry: withLoginGate(registry, logins, log),
    handlers: { ...accounts.handlers, ...createSetupHandlers(setup) },
  };
}
