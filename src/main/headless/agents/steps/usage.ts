import type { EventLog } from "@app/shared/log";
import type { Adapter, RunHandle } from "@app/shared/runs/adapter";
import type { ProviderId, RunEvent } from "@app/shared/runs/run-events";
import { errorName } from "../../../log/error-name.ts";
import { tapRunsOf } from "./run-steps.ts";

export interface RunTapDeps {
  readonly quota: {
    recordClaude(profileId: string, event: RunEvent): Promise<void>;
    /** Takes what a finished Codex run wrote into its thread's log. */
    readCodexRollout(profileId: string, codexHome: string, threadId: string): Promise<void>;
  };
  /** An account's own folder; none for the tool's usual login. */
  readonly folderOf: (profileId: string) => Promise<string | null | undefined>;
  readonly log: EventLog;
}

/** The adapter, whose runs also tell how much of the account's limits is used. */
export function tapRuns(adapter: Adapter, provider: ProviderId, deps: RunTapDeps): Adapter {
  return tapRunsOf(adapter, (run, profileId) => tapped(run, provider, profileId, deps));
}

async function* tapped(
  run: RunHandle,
  provider: ProviderId,
  profileId: string,
  { quota, folderOf, log }: RunTapDeps,
): AsyncGenerator<RunEvent> {
  const failed = (error: unknown): void =>
    log.warn("quota_tap_failed", { profileId, name: errorName(error) });
  let thread = "";
  try {
    for await (const event of run) {
      if (event.type === "quota") {
        quota.recordClaude(profileId, event).catch(failed);
        continue;
      }
      if (event.type === "run_started") thread = event.sessionId;
      yield event;
    }
  } finally {
    // Codex tells its limits only in its own log of the thread, which is whole once the run has ended.
    if (provider === "codex" && thread !== "")
      try {
        const folder = await folderOf(profileId);
        if (folder) await quota.readCodexRollout(profileId, folder, thread);
      } catch (error) {
        failed(error);
      }
  }
}
