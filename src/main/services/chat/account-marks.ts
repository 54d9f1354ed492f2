import type { RunEvent } from "@app/shared/runs/run-events";
import { errorName } from "../../headless/agents/error-name.ts";
import type { ChatDeps } from "./ports.ts";

/** What a run tells of its account: whether it is signed in, has quota left, and which model it ran. */
export interface AccountMarks {
  take(event: RunEvent): Promise<void>;
  /** Once the run is over; nobody waits for it. */
  settle(succeeded: boolean): void;
}

export function markAccount(
  deps: Pick<ChatDeps, "login" | "quota" | "observedModel" | "log">,
  runId: string,
  profileId: string,
): AccountMarks {
  const { login, quota, log } = deps;
  const seen = login?.seen(profileId) ?? 0;
  let signedOut = false;
  let usedUp = false;
  let resetAt: string | undefined;

  /** The account's marks are a help for later; they never trouble the run. */
  async function attempt(event: string, mark: () => unknown, fields = { runId }): Promise<void> {
    try {
      await mark();
    } catch (error) {
      log.warn(event, { ...fields, name: errorName(error) });
    }
  }

  return {
    async take(event) {
      if (event.type === "rate_limited") {
        usedUp = true;
        resetAt = event.resetAt || resetAt;
      }
      if (event.type === "error" && event.category === "quota") usedUp = true;
      if (event.type === "error" && event.category === "auth" && !signedOut) {
        signedOut = true;
        await attempt("chat_login_note_failed", () => login?.mark(profileId));
      }
      if (event.type === "run_started" && event.provider === "claude" && event.model) {
        const { model } = event;
        void (async () => deps.observedModel?.(profileId, model))().catch((error: unknown) => {
          log.warn("chat_observed_model_failed", { profileId, name: errorName(error) });
        });
      }
    },
    settle(succeeded) {
      if (succeeded) void attempt("chat_login_note_failed", () => login?.clear(profileId, seen));
      if (succeeded) void attempt("chat_quota_note_failed", () => quota?.clear(profileId));
      else if (usedUp)
        void attempt("chat_quota_note_failed", () => quota?.mark(profileId, resetAt));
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
