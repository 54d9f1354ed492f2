import type { ChatNotice } from "@app/shared/ipc/chat-records";
import type { TeamModel } from "../../team/team-model.ts";
import type { ChatCore } from "../chat-core.ts";
import { noticeCard } from "./notice-card.ts";
import type { RunFollower } from "../run/receive-events.ts";
import type { TeamFollower } from "./team-follower.ts";

export type ChatNotices = ReturnType<typeof createChatNotices>;

/** Takes in what the main process tells between the messages. */
export function createChatNotices(
  core: ChatCore,
  runs: RunFollower,
  team: TeamModel,
  teamCards: TeamFollower,
) {
  return {
    applyNotice(notice: ChatNotice, runId: string | undefined, isReplay: boolean): void {
      if (notice.type === "readOnly" && !isReplay) core.change({ readOnly: true });
      if (notice.type === "teamStarted") {
        teamCards.show(notice.teamRunId);
        if (!isReplay) void team.track(notice.teamRunId);
        return;
      }
      const card = noticeCard(notice);
      if (card?.kind === "changes" && runId !== undefined) runs.addAfterAnswer(runId, card);
      else if (card) core.transcript.add(card);
      if (notice.type !== "mergeResolving" || runId === undefined) return;
      core.mergeRuns.add(runId);
      if (isReplay) return;
      runs.adoptRun(runId);
      runs.replayBuffered(runId);
    },
  };
}
