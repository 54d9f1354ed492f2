/*
 * Applies one notice to the chat, whether it comes live or from the history. A notice may change
 * the chat's state, add a card or hand a run to the receiver. In a replay only the lasting traces
 * are made, that is cards and the set of merge runs; what concerns the present is left to the live
 * path.
 */
import type { ChatNotice } from "@app/shared/ipc/chat-records";
import type { TeamModel } from "../../team/team-model.ts";
import type { CardContent } from "../card-kinds.ts";
import type { ChatCore } from "../chat-core.ts";
import type { RunReceiver } from "../run/receive-events.ts";
import type { TeamFollower } from "./team-follower.ts";

export type ChatNotices = ReturnType<typeof createChatNotices>;

/** Takes in what the main process tells between the messages. */
export function createChatNotices(
  core: ChatCore,
  runs: RunReceiver,
  team: TeamModel,
  teamCards: TeamFollower,
) {
  return {
    applyNotice(notice: ChatNotice, runId: string | undefined, isReplay: boolean): void {
      // A stored notice tells how things stood then, so a replay must not lock the chat with it.
      if (notice.type === "readOnly" && !isReplay) core.change({ readOnly: true });
      if (notice.type === "teamStarted") {
        // The card is shown in both cases, and the follower ignores a team run that it has shown
        // already. Tracking is for live notices only.
        teamCards.show(notice.teamRunId);
        if (!isReplay) void team.track(notice.teamRunId);
        return;
      }
      const card = noticeCard(notice);
      // With a run known, the list of changes goes through the receiver to get its place after
      // that run's answer. This holds for "changesNoBasis" too, as its card has the same kind.
      // Other cards go to the end at once.
      if (card?.kind === "changes" && runId !== undefined) runs.addAfterAnswer(runId, card);
      else if (card) core.transcript.add(card);
      if (notice.type !== "mergeResolving" || runId === undefined) return;
      core.mergeRuns.add(runId);
      // A replay stops here because the history takes up the merge runs that still go on itself,
      // once all records are told.
      if (isReplay) return;
      // The run is adopted first, and only then are its buffered events replayed.
      runs.adoptRun(runId);
      runs.replayBuffered(runId);
    },
  };
}

/** What a notice puts into the transcript; nothing for one that only changes the chat's state. */
function noticeCard(notice: ChatNotice): CardContent | undefined {
  switch (notice.type) {
    case "readOnly":
    case "teamStarted":
      return undefined;
    case "teamRefused": {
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
      return { kind: "ruleNotice", code: notice.code };
    case "changes": {
      // Unlike in the cases above, the type itself becomes the card's kind.
      const { type, ...changes } = notice;
      return { kind: type, ...changes };
    }
    case "changesNoBasis":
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
