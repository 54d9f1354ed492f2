/*
 * Puts the real accounts, login and setup services together around a simulated machine in a
 * temporary folder, for tests to drive. The registry holds the profiles, the adapters run the
 * tools, and the login memory and quota snapshots watch both. Events, opened pages, time and
 * timers are caught in plain variables shared by the parts, so a test can read or move them. The
 * order of construction matters, because the adapters and the login memory need each other.
 * Cleanup is registered along the way and runs in reverse.
 */
import { mkdtempSync, readFileSync, lstatSync, readdirSync, rmSync } from "node:fs";
import { mkdir, readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createAdapter } from "@app/adapters/adapter";
import { codexAuthPath } from "@app/adapters/auth-readers";
import type { AdapterDeps } from "@app/adapters/deps";
import { readAgyUsage, readClaudeUsage, readCodexRateLimits } from "@app/adapters/tool-commands";
import { withProfileModels } from "@app/main/headless/agents/steps/model";
import { createHeadlessProfiles } from "@app/main/headless/agents/profiles";
import { createNodeFileStore } from "@app/main/headless/files/file-store";
import { createJsonProfileStore } from "@app/main/services/accounts/profile-store";
import { createLogger } from "@app/main/log/logger";
import { createAccounts } from "@app/main/services/accounts/accounts";
import { agyLogPath } from "@app/main/services/accounts/login-email";
import { blockGated, blockOfLogins, withLoginGate } from "@app/main/services/accounts/login-gates";
import { createLogins } from "@app/main/services/accounts/login-memory";
import type { Logins } from "@app/main/services/accounts/login-memory";
import { createQuotaSnapshots } from "@app/main/services/accounts/quota-snapshots";
import { tapRuns } from "@app/main/headless/agents/steps/usage";
import { createSafeStorageSecrets } from "@app/main/services/secrets/safe-storage-secrets";
import { noModels, quietWake } from "@app/main/services/accounts/testing/quiet-ports";
import { createLoginPorts } from "@app/main/services/setup/login-ports";
import { createSetupHandlers, createSetupService } from "@app/main/services/setup/setup";
import { dataFolder } from "@app/main/persisted/testing/data-folder";
import { appPorts, createPlatform } from "@app/platform/platform";
import type { AppEvent } from "@app/shared/ipc/events";
import { isAppEvent } from "@app/shared/ipc/events";
import type { Adapters, RunOptions } from "@app/shared/runs/adapter";
import type { ProviderId, RunEvent } from "@app/shared/runs/run-events";
import { onTestFinished } from "vitest";
import { startMachine } from "../tools/machine.mjs";
import { submitPage } from "../tools/submit-page.ts";

/**
 * The host on which each provider's login page is expected; setup asks for it through loginHost.
 */
const HOSTS = { claude: "claude.ai", codex: "auth.openai.com", antigravity: "accounts.google.com" };

/** Turns every letter into another, so that a test finds no stored secret by its text. */
const masked = (bytes: Uint8Array): Uint8Array => bytes.map((byte) => byte ^ 0x5a);

/** The accounts and the machine's checks as the program puts them together, on a bare computer. */
export async function createWorld() {
  const folder = mkdtempSync(join(tmpdir(), "machine-"));
  // Registered first and so run last, after the machine has stopped and the background checks are
  // done with their files.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  const machine = await startMachine(folder);
  onTestFinished(() => void machine.stop());
  const data = await dataFolder();
  const log = createLogger({ dir: join(data, "logs") });
  const events: AppEvent[] = [];
  const emit = (event: AppEvent): void => {
    // An event of the wrong shape throws where it is emitted, instead of being recorded for a test
    // to miss.
    if (!isAppEvent(event)) throw new Error(`bad event ${JSON.stringify(event)}`);
    events.push(event);
  };
  // How far this world runs ahead of real time, in milliseconds. wait() raises it, and the parts
  // given `now` see the jump at once.
  const clock = { ahead: 0 };
  const now = (): number => Date.now() + clock.ahead;

  const brand = { appId: "workbench.test", productName: "Work Bench" };
  const platform = createPlatform({ brand, env: machine.env });
  const secrets = createSafeStorageSecrets(
    {
      available: () => true,
      // The same XOR undoes itself, so masking a second time in decrypt gives the text back.
      encrypt: (text) => masked(Buffer.from(text)),
      decrypt: (bytes) => Buffer.from(masked(bytes)).toString(),
    },
    join(data, "secrets.json"),
    log,
  );
  const profiles = createHeadlessProfiles({
    store: createJsonProfileStore(join(data, "profiles.json")),
    log,
  });
  const { registry } = profiles;
  const deps: AdapterDeps = {
    platform,
    profiles: profiles.forAdapters,
    envPorts: { files: createNodeFileStore(), secrets, log },
    log,
    toolCwd: machine.home,
  };
  const plain: Adapters = {
    claude: createAdapter("claude", deps),
    codex: createAdapter("codex", deps),
    antigravity: createAdapter("antigravity", deps),
  };
  const snapshots = createQuotaSnapshots({
    file: join(data, "quota", "state.json"),
    log,
    onChange: () => emit({ kind: "usage" }),
    runUsage: (profile) => readAgyUsage(profile, deps),
    runClaudeUsage: (profile) => readClaudeUsage(profile, deps),
    runCodexRateLimits: (profile) => readCodexRateLimits(profile, deps),
    claudeVersion: () => plain.claude.version(),
    now,
  });
  // Starts as null to break a circle: the login memory needs the adapters, and the adapters' gate
  // needs the login memory.
  let logins: Logins | null = null;
  const modelled = withProfileModels(plain, {
    profiles: {
      // The gate is built inside get, so it reads `logins` when a profile is asked for, not the
      // null that stands there while this object is made.
      get: (id) =>
        blockGated(
          registry,
          async (asked) => logins && blockOfLogins(logins, registry)(asked),
          log,
        ).get(id),
    },
    log,
    cliModel: async () => null,
    supportedEfforts: async () => null,
  });
  // Wraps a provider's gated adapter so that its runs also feed the quota snapshots. This is how a
  // plain run changes the usage that the accounts report.
  const tapped = (provider: ProviderId) =>
    tapRuns(modelled[provider], provider, {
      quota: snapshots,
      folderOf: async (id) => (await registry.get(id)).folder,
      log,
    });
  const adapters: Adapters = {
    claude: tapped("claude"),
    codex: tapped("codex"),
    antigravity: tapped("antigravity"),
  };
  // No path and an unreadable file both give null, so a tool that has not signed in yet looks like
  // one without a login.
  const readText = (file: string | null) =>
    file === null ? Promise.resolve(null) : readFile(file, "utf8").catch(() => null);
  logins = createLogins({
    adapters,
    log,
    emit: () => emit({ kind: "logins" }),
    now,
    profiles: () => registry.list(),
    applyBlocked: (map) => registry.applyBlocked(map),
    readCodexAuth: (profile) => readText(codexAuthPath(profile, { home: machine.home })),
    readAgyLog: () => readText(agyLogPath(machine.home)),
  });
  // A constant keeps the non-null type inside the callback below, where the compiler would again
  // allow null for the `let`.
  const memory = logins;
  onTestFinished(async () => {
    // Checks may still run in the background, and write into the log.
    await Promise.all((await registry.list()).map((each) => memory.ensureFresh(each)));
  });
  // The callbacks of the timers now set. No real timer runs; they ring only when a test calls
  // wait().
  const alarms = new Set<() => void>();
  const accounts = createAccounts({
    registry,
    logins,
    wake: quietWake,
    modelInfo: noModels,
    secrets,
    profilesDir: () => join(data, "profiles"),
    quotaFile: join(data, "quota.json"),
    snapshots,
    log,
    emit: () => emit({ kind: "logins" }),
    now,
    timer: {
      // The delay is ignored, and the returned function takes the alarm off the list as clearing a
      // timer would.
      set(_delay, ring) {
        alarms.add(ring);
        return () => void alarms.delete(ring);
      },
    },
  });
  onTestFinished(() => accounts.shutdown());

  const opened: string[] = [];
  // Serves download and login pages alike: it notes the address and answers true, since push
  // returns a length above 0. No browser starts, and the test visits the page through submit().
  const open = async (url: string): Promise<boolean> => opened.push(url) > 0;
  const ports = appPorts();
  const setup = createSetupService({
    platform,
    system: {
      // Fixed answers stand in for the system here, so the checks do not depend on the computer
      // that runs the test.
      windowsVersion: () => "6.1.0",
      userProfileDir: () => machine.home,
      wingetPath: () => ports.wingetPath(machine.env),
      reloadPath: async () => {},
    },
    console: { openConsole: (request) => ports.openVisibleConsole(request, machine.env) },
    // Messages come back as their keys, so a test compares keys and not translated text.
    messages: (key) => key,
    workspaceDir: async () => join(machine.home, "work"),
    ...createLoginPorts({ registry, logins, wake: quietWake, log }),
    getProfile: (id) => accounts.get(id),
    hasKeyProfile: (provider) => accounts.hasKeyProfile(provider),
    openDownloadPage: open,
    openLoginPage: open,
    loginHost: (provider) => HOSTS[provider],
    emit,
    log,
  });
  // Registered last and so run first, so open logins end while the accounts and the machine are
  // still there.
  onTestFinished(async () => {
    await setup.stopLogins();
  });

  const project = join(machine.home, "project");
  await mkdir(join(project, ".git"), { recursive: true }); // as far as the tools look
  // Runs a prompt on an account and collects its events until the run ends. It goes through the
  // wrapped adapters, so a blocked account yields error events here.
  const run = async (profileId: string, prompt = "[[hello]]"): Promise<readonly RunEvent[]> => {
    const { provider } = await registry.get(profileId);
    const options: RunOptions = {
      provider,
      profileId,
      role: "builder",
      access: "read-only",
      cwd: project,
      prompt,
    };
    const told: RunEvent[] = [];
    for await (const event of adapters[provider].startRun(options)) told.push(event);
    return told;
  };

  return {
    data,
    machine,
    accounts: accounts.handlers,
    service: accounts,
    gated: withLoginGate(registry, logins, log),
    setup: createSetupHandlers(setup),
    events,
    opened,
    // The addresses name the providers' real hosts; placeOf turns one into the place where the
    // machine serves that page.
    submit: (url: string, fields?: Readonly<Record<string, string>>) =>
      submitPage(machine.placeOf(url), fields),
    run,
    /** Lets time pass for the marks and the usage, and rings what was due. */
    wait(ms: number) {
      // The clock moves first, so a callback that asks for the time already sees the new one.
      clock.ahead += ms;
      // Rings a copy of the set, because a callback may set a new alarm, and a set being walked
      // would visit that one too.
      for (const ring of Array.from(alarms)) ring();
    },
  };
}

/**
 * Derived from what createWorld returns, so a new member reaches the tests' helpers without a
 * second list to keep.
 */
export type World = Awaited<ReturnType<typeof createWorld>>;

/** The files below a folder in which one of these texts stands, plain or encoded. */
export function filesWith(folder: string, texts: readonly string[]): readonly string[] {
  const forms = texts.flatMap((text) => [
    text,
    encodeURIComponent(text),
    Buffer.from(text).toString("base64").replace(/=+$/, ""),
  ]);
  // The listing holds folders as well, and reading one would throw, so only regular files go on.
  // lstat does not follow links, which leaves linked files out.
  return readdirSync(folder, { recursive: true, encoding: "utf8" })
    .map((name) => join(folder, name))
    .filter((file) => lstatSync(file).isFile())
    .filter((file) => {
      const bytes = readFileSync(file);
      // Compares bytes, not decoded text, so files that are not valid text are searched as well.
      return forms.some((form) => bytes.includes(form));
    });
}
