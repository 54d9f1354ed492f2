import type { EventLog } from "@app/shared/log";
import type { Adapter } from "@app/shared/runs/adapter";
import type { ProviderId, RunEvent } from "@app/shared/runs/run-events";
import { errorName } from "../../../log/error-name.ts";
import { withSteps } from "./run-steps.ts";
import type { RunStep } from "./run-steps.ts";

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

/** Keeps what the run tells of its account's limits. */
export const recordUsage =
  (provider: ProviderId, { quota, folderOf, log }: RunTapDeps): RunStep =>
  (options, run) => {
    const { profileId } = options;
    const failed = (error: unknown): void =>
      log.warn("quota_tap_failed", { profileId, name: errorName(error) });
    let thread = "";
    run.hear((event) => {
      if (event.type === "run_started") thread = event.sessionId;
      if (event.type !== "quota") return event;
      quota.recordClaude(profileId, event).catch(failed);
      return null;
    });
    // Codex tells its limits only in its own log of the thread, which is whole once the run has ended.
    run.atEnd(async () => {
      if (provider !== "codex" || thread === "") return;
      try {
        const folder = await folderOf(profileId);
        if (folder) await quota.readCodexRollout(profileId, folder, thread);
      } catch (error) {
        failed(error);
      }
    });
    return options;
  };

export const tapRuns = (adapter: Adapter, provider: ProviderId, deps: RunTapDeps): Adapter =>
  withSteps(adapter, recordUsage(provider, deps));
