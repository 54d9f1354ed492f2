/*
 * Builds the adapter for one command-line tool from the shared dependencies. Detection, version
 * and login status are short lookups or commands, while starting and resuming both go through
 * `startRun` to a run handle. Only Antigravity runs are given the shared slots.
 */
import type { Adapter } from "@app/shared/runs/adapter";
import type { ProviderId } from "@app/shared/runs/run-events";
import { CLI_IDS } from "@app/shared/runs/tool-facts";
import { AUTH_READERS } from "./auth-readers.ts";
import type { AdapterDeps } from "./deps.ts";
import { profileEnv } from "./profile-env.ts";
import { createRunHandle } from "./run-handle.ts";
import { Semaphore } from "./semaphore.ts";
import { AUTH_STATUS_ARGS, runToolCommand } from "./tool-commands.ts";

/** Antigravity bears two runs at a time; every adapter of this process shares them. */
export const agySlots = new Semaphore(2);

export function createAdapter(provider: ProviderId, deps: AdapterDeps): Adapter {
  const slots = provider === "antigravity" ? agySlots : undefined;
  const startRun: Adapter["startRun"] = (options) =>
    createRunHandle(provider, options, deps, slots);
  return {
    // Only looks for the program and doesn't start it, so a tool that is found may still fail to
    // run.
    detect: () => Promise.resolve(deps.platform.resolveCli(CLI_IDS[provider]) !== null),
    version: async () => {
      const result = await runToolCommand(provider, ["--version"], {}, deps);
      // Covers both no result and a failed command. Otherwise the first line that isn't blank is
      // the version, or null if there is none.
      if (result?.code !== 0) return null;
      return (
        result.stdout
          .split("\n")
          .find((line) => line.trim() !== "")
          ?.trim() ?? null
      );
    },
    authStatus: async (profile) => {
      const { env } = await profileEnv(provider, profile.id, deps);
      // Codex looks only at its own login and not at the key that its runs get.
      if (provider === "codex" && profile.mode === "apiKey") return { state: "logged_in" };
      const result = await runToolCommand(provider, AUTH_STATUS_ARGS[provider], env, deps);
      return result ? AUTH_READERS[provider](result) : { state: "unknown" };
    },
    startRun,
    // The session id is spread in last, so it wins over a `resumeId` already in the options.
    resume: (sessionId, options) => startRun({ ...options, resumeId: sessionId }),
  };
}
