import type { LogFields } from "@app/shared/log";
import type { RunEvent } from "@app/shared/runs/run-events";
import { errorName } from "../../log/error-name.ts";
import type { ChatDeps } from "./ports.ts";

/** What a run tells of its account: whether it is signed in, has quota left, and which model it ran. */
export interface QuotaWatch {
  take(event: RunEvent): Promise<void>;
  /** Once the run is over; nobody waits for it. */
  noteQuota(succeeded: boolean): void;
}

/** The marks are a help for later runs; a mark that cannot be made never troubles this one. */
export function watchQuota(
  deps: Pick<ChatDeps, "login" | "quota" | "observedModel" | "log">,
  runId: string,
  profileId: string,
): QuotaWatch {
  const { login, quota, log } = deps;
  const seen = login.seen(profileId);
  let signedOut = false;
  let usedUp = false;
  let resetAt: string | undefined;

  async function attempt(event: string, fields: LogFields, mark: () => unknown): Promise<void> {
    try {
      await mark();
    } catch (error) {
      log.warn(event, { ...fields, name: errorName(error) });
    }
  }
  const noteLogin = (mark: () => unknown) => attempt("chat_login_note_failed", { runId }, mark);
  const note = (mark: () => unknown) => attempt("chat_quota_note_failed", { runId }, mark);

  async function markAuth(): Promise<void> {
    if (signedOut) return;
    signedOut = true;
    await noteLogin(() => login.mark(profileId));
  }
  const observeModel = (model: string) =>
    attempt("chat_observed_model_failed", { profileId }, () =>
      deps.observedModel(profileId, model),
    );

  return {
    async take(event) {
      if (event.type === "rate_limited") {
        usedUp = true;
        resetAt = event.resetAt || resetAt;
      }
      if (event.type === "error" && event.category === "quota") usedUp = true;
      if (event.type === "error" && event.category === "auth") await markAuth();
      if (event.type === "run_started" && event.provider === "claude" && event.model)
        void observeModel(event.model);
    },
    noteQuota(succeeded) {
      if (succeeded) {
        void noteLogin(() => login.clear(profileId, seen));
        void note(() => quota.clear(profileId));
      } else if (usedUp) void note(() => quota.mark(profileId, resetAt));
    },
  };
}

/** Whether a mark still keeps its account from being used. */
export function quotaBlocks(
  mark: { readonly until?: string } | null | undefined,
  now: number,
): boolean {
  if (!mark) return false;
  const until = Date.parse(mark.until ?? "");
  return Number.isNaN(until) || until > now;
}
