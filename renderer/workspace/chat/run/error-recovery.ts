/*
 * Decides what the card of a failed run can offer. The category, narrowed by detail and mode,
 * picks an ordered list of steps; the other functions read the transcript cards to count repeats
 * of a failure and to find the text that can be sent again, or filter the accounts that could
 * replace the current one. Nothing here changes state.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import type { CardOf, TranscriptCard } from "../card-kinds.ts";

export type RecoveryStep =
  | "openAccounts"
  | "openHealth"
  | "codexSandboxGuide"
  | "loginAgain"
  | "switchAccount"
  | "retry"
  | "newConversation";

const HEALTH_CRASH_DETAILS: readonly (string | undefined)[] = [
  "not_git",
  "cli_missing",
  "cli_too_old",
];

type ErrorCardContent = Pick<CardOf<"error">, "category" | "detail" | "mode">;

/** What may help after a run failed, the best first. */
export function errorCardActions(card: ErrorCardContent): readonly RecoveryStep[] {
  const { category, detail, mode } = card;
  switch (category) {
    case "unknown":
      return detail === "profile_duplicate" ? ["openAccounts"] : ["retry"];
    case "auth":
      // An API key has no login to repeat, so the accounts are the only step offered.
      return mode === "apiKey" ? ["openAccounts"] : ["loginAgain", "retry"];
    case "cli_crashed":
      if (detail === "resume_refused") return ["newConversation", "retry"];
      return HEALTH_CRASH_DETAILS.includes(detail) ? ["openHealth"] : ["retry"];
    case "timeout":
      return detail === "codex_sandbox" ? ["codexSandboxGuide", "retry"] : ["retry"];
    case "account_restricted":
    case "model_unavailable":
    case "quota":
      return ["openAccounts"];
    case "cli_missing":
      return ["openHealth"];
    case "network":
    case "interrupted":
    case "bad_output":
      return ["retry"];
  }
}

type Cards = readonly TranscriptCard[];

/** How often in a row a run failed like this one; a run that answered in between starts afresh. */
export function sameErrorCount(cards: Cards, cardId: number): number {
  // Gathered from all cards, so that partial text from a run that failed does not reset the count.
  const failed = new Set(cards.flatMap((card) => (card.kind === "error" ? [card.runId] : [])));
  const until = cards.findIndex((card) => card.id === cardId);
  const card = cards[until];
  if (card?.kind !== "error") return 0;
  let count = 0;
  for (const other of cards.slice(0, until + 1)) {
    // With the same error in runs 1, 3 and 4 and an answer from run 2, the count for run 4 goes 1,
    // 0, 1, 2. Different errors in between are skipped and do not reset it.
    if (other.kind === "text" && !failed.has(other.runId)) count = 0;
    if (other.kind !== "error" || other.category !== card.category) continue;
    if ((other.detail ?? "") === (card.detail ?? "")) count += 1;
  }
  return count;
}

/** The accounts that could take over. */
export const switchableProfiles = (
  profiles: readonly ProfileView[],
  current?: string,
): readonly ProfileView[] =>
  profiles.filter(
    ({ id, loginState, blocked, quota, mode, hasApiKey }) =>
      id !== current &&
      loginState !== "logged_out" &&
      !blocked &&
      !quota &&
      (mode !== "apiKey" || hasApiKey),
  );

/** The message to send again, as long as nothing has happened since the card. */
function lastMessageBefore(
  cards: Cards,
  cardId: number,
  kinds: readonly TranscriptCard["kind"][],
): string | undefined {
  // The card must be the last of the given kinds, and no user message may follow it; the id
  // comparison relies on later cards having higher ids.
  const isLast = cards.findLast(({ kind }) => kinds.includes(kind))?.id === cardId;
  const message = cards.findLast((card) => card.kind === "user");
  if (!isLast || !message || message.id > cardId || message.text.trim() === "") return undefined;
  return message.text;
}

export const retryTextOf = (cards: Cards, cardId: number): string | undefined =>
  lastMessageBefore(cards, cardId, ["error"]);

/**
 * Here a later rate limit card ends the offer too, whereas `retryTextOf` looks only at errors.
 */
export const resendTextOf = (cards: Cards, cardId: number): string | undefined =>
  lastMessageBefore(cards, cardId, ["error", "rateLimited"]);
