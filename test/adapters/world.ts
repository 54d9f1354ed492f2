/*
 * Makes a throwaway folder and hands out adapters, run options and records that belong to it. A
 * test takes an adapter, passes it the result of `options`, drains the run with `collect` and
 * calls `remove` at the end. Accounts are looked up in a map at each call, so one added later is
 * also seen by adapters made before. What the adapters log is kept in `logged`, in order.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { createAdapter } from "@app/adapters/adapter";
import type { AdapterDeps } from "@app/adapters/deps";
import { createPlatform } from "@app/platform/platform";
import type { LogFields } from "@app/shared/log";
import type { RunOptions, RunProfile } from "@app/shared/runs/adapter";
import type { ProviderId, RunEvent } from "@app/shared/runs/run-events";
import { toolsFolder } from "../tools/tools-folder.ts";
import type { ToolSettings } from "../tools/tools-folder.ts";

interface Logged extends LogFields {
  readonly event: string;
}

/**
 * `env` holds the variables that `prepareRun` hands out for this account; an account without it
 * adds none.
 */
interface Account extends RunProfile {
  readonly env?: Readonly<Record<string, string>>;
}

/**
 * A project with a repository, three accounts in folders of their own, and real adapters over the
 * real platform. The scripted tools stand in front of PATH, or the folder `programs`.
 */
export function createWorld(
  settings: ToolSettings = {},
  { base = tmpdir(), programs }: { readonly base?: string; readonly programs?: string } = {},
) {
  // `mkdtempSync` adds random characters to the prefix, so several worlds can exist side by side.
  const root = mkdtempSync(join(base, "adapters-"));
  const project = join(root, "project");
  mkdirSync(project);
  execFileSync("git", ["init", "-q"], { cwd: project });
  const tools = toolsFolder(join(root, "tools"), settings);
  // The first match on PATH wins, so scripted tools hide installed ones, while the rest of PATH
  // still leads to `node`. When `programs` is given it takes the front place, and the scripted
  // tools aren't on PATH through this line.
  const path = [programs ?? join(root, "tools"), process.env.PATH].join(delimiter);
  const env = { ...process.env, PATH: path };
  const platform = createPlatform({
    brand: { appId: "workbench.test", productName: "Work Bench" },
    env,
  });

  // Creates the folder on first use and returns the same path later, so tests may call it just to
  // learn the path.
  const home = (provider: ProviderId): string => {
    const folder = join(root, "accounts", provider);
    mkdirSync(folder, { recursive: true });
    return folder;
  };
  const accounts = new Map<string, Account>();
  const addAccount = (account: Account): Account => {
    // An id that is already there is replaced, which lets a test swap a default account for one on
    // a key.
    accounts.set(account.id, account);
    return account;
  };
  addAccount({
    id: "claude",
    provider: "claude",
    mode: "login",
    env: { CLAUDE_CONFIG_DIR: home("claude") },
  });
  addAccount({ id: "codex", provider: "codex", mode: "login", env: { CODEX_HOME: home("codex") } });
  addAccount({ id: "antigravity", provider: "antigravity", mode: "subscription" });

  const logged: Logged[] = [];
  const write = (event: string, fields: LogFields = {}): void =>
    void logged.push({ event, ...fields });
  const log = { info: write, warn: write };
  const deps: AdapterDeps = {
    platform,
    profiles: {
      get: (id) => Promise.resolve(accounts.get(id)!),
      // Gives the account's variables as plain ones and no secrets; `describe` lists names only,
      // without their values.
      prepareRun: (id) => {
        const variables = accounts.get(id)?.env ?? {};
        const names = Object.keys(variables);
        return Promise.resolve({
          env: variables,
          secretEnv: { reveal: () => ({}), names: () => [] },
          describe: () => ({ vars: names, secretVars: [] }),
        });
      },
    },
    envPorts: {
      files: {
        join,
        // A file that can't be read counts as absent and gives null.
        readText: (file) => readFile(file, "utf8").catch(() => null),
        writeText: (file, text) => writeFile(file, text),
        ensureDir: async (folder) => {
          await mkdir(folder, { recursive: true });
        },
      },
      secrets: { get: () => Promise.resolve(null) },
      log,
    },
    log,
    toolCwd: root,
  };

  return {
    root,
    project,
    platform,
    deps,
    tools,
    logged,
    addAccount,
    home,
    // `more` replaces whole entries of the dependencies: `{ platform }` swaps the platform and
    // keeps profiles and log.
    adapter: (provider: ProviderId, more: Partial<AdapterDeps> = {}) =>
      createAdapter(provider, { ...deps, ...more }),
    // The default accounts have the provider's name as their id, so `profileId` fits without
    // further set-up. `more` comes last and overrides any default.
    options: (
      provider: ProviderId,
      prompt: string,
      more: Partial<RunOptions> = {},
    ): RunOptions => ({
      provider,
      profileId: provider,
      role: "builder",
      access: "edit",
      cwd: project,
      prompt,
      ...more,
    }),
    // Node tries again when a folder is busy or not yet empty, as may happen while a tool is still
    // ending.
    remove: () => rmSync(root, { recursive: true, force: true, maxRetries: 5 }),
  };
}

export type World = ReturnType<typeof createWorld>;

/**
 * Resolves once the stream ends. If the run throws, the promise rejects and the events read so far
 * are lost.
 */
export async function collect(run: AsyncIterable<RunEvent>): Promise<readonly RunEvent[]> {
  const events: RunEvent[] = [];
  for await (const event of run) events.push(event);
  return events;
}
