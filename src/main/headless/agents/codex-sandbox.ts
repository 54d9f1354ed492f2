import { mkdir, mkdtemp, rm, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { AdapterDeps, CodexSandboxDecision } from "@app/adapters/deps";
import { probeCodexSandbox } from "@app/adapters/tool-commands";
import { isRecord } from "@app/shared/ipc/guard-kit";
import { codexAuthPath } from "@app/adapters/auth-readers";
import type { EventLog } from "@app/shared/log";
import type { RunProfile } from "@app/shared/runs/adapter";
import { parse } from "smol-toml";
import { errorName } from "../../log/error-name.ts";
import { readUtf8 } from "../files/read-utf8.ts";

/** Has Codex write "probe.txt" into a folder from inside its newer sandbox. */
export interface CodexSandboxProbe {
  /** Where the folders of the trials are made. */
  readonly dir: string;
  /** The trial's exit code; null when it could not be held. */
  readonly run: (profile: RunProfile, folder: string) => Promise<number | null>;
}

export interface CodexWindowsSandbox {
  /** Which sandbox a run has to ask for. */
  readonly decide: (profile: RunProfile) => Promise<CodexSandboxDecision>;
  /** A run hung in the newer sandbox: this account goes without it from now on. */
  readonly stalled: (profile: RunProfile) => void;
}

export interface CodexWindowsSandboxDeps {
  readonly os: "win" | "mac";
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly home: string;
  readonly log?: EventLog;
  readonly readText?: typeof readUtf8;
  readonly probe?: CodexSandboxProbe;
}

type Verdict = "mxc" | "unelevated";

/** Whether the user has chosen a sandbox. Throws for a text that is no TOML. */
export function tomlSetsWindowsSandbox(text: string): boolean {
  const { windows } = parse(text);
  return isRecord(windows) && Object.hasOwn(windows, "sandbox");
}

export const adapterSandboxProbe = (dir: string, deps: AdapterDeps): CodexSandboxProbe => ({
  dir,
  run: (profile, folder) => probeCodexSandbox(profile, folder, deps),
});

/**
 * Decides on Windows in which sandbox Codex runs its commands. The newer one is better where it works,
 * which only a trial can tell; what the user has set in Codex's own settings always counts.
 */
export function createCodexWindowsSandbox(deps: CodexWindowsSandboxDeps): CodexWindowsSandbox {
  const { os, env, home, log, readText = readUtf8, probe } = deps;
  const verdicts = new Map<string, Promise<Verdict>>();

  async function isLeftToUs(profile: RunProfile): Promise<boolean> {
    if (os !== "win") return false;
    const auth = codexAuthPath(profile, { CODEX_HOME: env.CODEX_HOME, home });
    if (!auth) return true;
    const skipped = (reason: "malformed" | "unreadable", error: unknown): false => {
      log?.warn("codex_windows_sandbox_config_skipped", { reason, name: errorName(error) });
      return false;
    };
    let text: string | null;
    try {
      text = await readText(join(dirname(auth), "config.toml"));
    } catch (error) {
      return skipped(error instanceof TypeError ? "malformed" : "unreadable", error);
    }
    try {
      return text === null || !tomlSetsWindowsSandbox(text);
    } catch (error) {
      return skipped("malformed", error);
    }
  }

  async function tryOut(profile: RunProfile, { dir, run }: CodexSandboxProbe): Promise<Verdict> {
    await mkdir(dir, { recursive: true });
    const folder = await mkdtemp(join(dir, "probe-"));
    try {
      const code = await run(profile, folder);
      const wrote = await stat(join(folder, "probe.txt")).then(
        () => true,
        () => false,
      );
      const mode = code === 0 && wrote ? "mxc" : "unelevated";
      log?.info("codex_sandbox_probed", { mode });
      return mode;
    } finally {
      await rm(folder, { recursive: true, force: true }).catch((error: unknown) =>
        log?.warn("codex_sandbox_probe_cleanup_failed", { name: errorName(error) }),
      );
    }
  }

  return {
    async decide(profile) {
      if (!(await isLeftToUs(profile))) return false;
      if (!probe) return true;
      const verdict = verdicts.get(profile.id) ?? tryOut(profile, probe);
      verdicts.set(profile.id, verdict);
      try {
        return await verdict;
      } catch (error) {
        if (verdicts.get(profile.id) === verdict) {
          verdicts.delete(profile.id);
          log?.warn("codex_sandbox_probe_failed", { name: errorName(error) });
        }
        return true;
      }
    },
    stalled: (profile) => void verdicts.set(profile.id, Promise.resolve("unelevated")),
  };
}
