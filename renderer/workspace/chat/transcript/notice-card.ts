/*
 * Turns a notice into the content of a transcript card by its type alone, without touching any
 * state. Notices that need no card give undefined, so a caller has to check before adding.
 */
import type { ChatNotice } from "@app/shared/ipc/chat-records";
import type { CardContent } from "../chat-state.ts";

/** What a notice puts into the transcript; nothing for one that only changes the chat's state. */
export function noticeCard(notice: ChatNotice): CardContent | undefined {
  switch (notice.type) {
    case "readOnly":
    case "teamStarted":
      return undefined;
    case "teamRefused": {
      // The type is taken out of the rest because the card carries it as "notice", beside its own
      // "kind".
      const { type, ...refusal } = notice;
      return { kind: "notice", notice: type, ...refusal };
    }
    case "leak": {
      const { type, ...leak } = notice;
      return { kind: "notice", notice: type, ...leak };
    }
    case "busy":
    case "savePointFailed":
      return { kind: "notice", notice: notice.type };
    case "rule":
      return { kind: "ruleNotice", op: notice.op, text: notice.text };
    case "ruleRefused":
      // Without an "op" the card counts as a refusal, which is how RuleNotice tells the two apart.
      return { kind: "ruleNotice", code: notice.code };
    case "changes": {
      const { type, ...changes } = notice;
      return { kind: type, ...changes };
    }
    case "changesNoBasis":
      // The same kind of card as for known changes, but with an empty list of files.
      return { kind: "changes", files: [] };
    case "merged":
      return { kind: "merge", notice: "merged" };
    case "mergeWaiting":
      return { kind: "merge", notice: "waiting" };
    case "mergeResolving":
      return { kind: "merge", notice: "resolving" };
    case "mergeNeedsUser":
      return { kind: "mergeNeedsUser", files: notice.files };
    case "mergeFailed":
      return { kind: "mergeFailed" };
  }
}
