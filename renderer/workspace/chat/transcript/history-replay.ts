/*
 * Feeds a chat's stored records into the transcript, the run receiver and the notices, so that the
 * chat stands there as it went. The caller hands each record to tell in order, then calls end
 * once; meet can also be called alone for a run that still goes on. Runs are matched to the
 * message or merge before them by order, so the last message and an announced merge are remembered
 * between records.
 */
import type { ChatRecord } from "@app/shared/ipc/chat-records";
import { isMergeRun, type ChatCore } from "../chat-core.ts";
import type { RunReceiver } from "../run/receive-events.ts";
import { runProfileOf } from "../run/run-profile.ts";
import type { ChatNotices } from "./notices.ts";

type UserRecord = Extract<ChatRecord, { readonly type: "user" }>;

export interface ReplayNeeds {
  readonly core: ChatCore;
  readonly runs: RunReceiver;
  readonly notices: ChatNotices;
}

/** Tells a chat again, record by record. A task that came from elsewhere says where it joined. */
export function createHistoryReplay({ core, runs, notices }: ReplayNeeds, adoptedAt?: string) {
  const { transcript } = core;
  // Without a time nothing is ever later than Infinity. A time that can't be parsed gives NaN,
  // which also compares as false, so end tells the line instead.
  const adopted = adoptedAt === undefined ? Infinity : Date.parse(adoptedAt);
  let isAdopted = adoptedAt === undefined;
  let asked: UserRecord | undefined;
  let message: UserRecord | undefined;
  let merging = false;

  const tellAdopted = () => {
    isAdopted = true;
    transcript.add({ kind: "merge", notice: "adopted" });
  };

  /** Whose run it is: the last message's, or the merge's that was just announced. */
  const meet = (runId: string) => {
    // A run that the transcript knows already began before the announcement, so the mark waits for
    // the next new one.
    if (merging && !transcript.run(runId)) {
      core.mergeRuns.add(runId);
      merging = false;
    }
    if (isMergeRun(core, runId) || !message || core.about(runId).caption) return;
    const { text, attachments, profileId, model, effort } = message;
    // Only the first run after a message gets what was sent. Later runs up to the next message
    // learn just the profile.
    if (asked)
      core.learn(runId, {
        sent: {
          text,
          attachments,
          profileId,
          ...(model !== undefined && { model }),
          ...(effort !== undefined && { effort }),
        },
      });
    asked = undefined;
    core.learn(runId, runProfileOf(core.store.get().profiles, profileId, model));
  };

  function tell(record: ChatRecord): void {
    // Checked before the record is told, so the line stands ahead of the first record after the
    // joining. A record of the very same millisecond still counts as before it.
    if (!isAdopted && Date.parse(record.at) > adopted) tellAdopted();
    switch (record.type) {
      case "user":
        asked = message = record;
        merging = false;
        transcript.add({
          kind: "user",
          text: record.text,
          attachments: record.attachments.length,
        });
        break;
      case "text":
        meet(record.runId);
        runs.applyRunEvent(
          {
            kind: "run",
            runId: record.runId,
            event: { type: "text_delta", text: record.text },
          },
          true,
        );
        break;
      case "run": {
        meet(record.runId);
        const { v: _v, at: _at, type: _type, ...event } = record;
        runs.applyRunEvent({ kind: "run", ...event }, true);
        break;
      }
      case "notice":
        if (record.notice.type === "mergeResolving") merging = true;
        notices.applyNotice(record.notice, record.runId, true);
        break;
    }
  }
  return {
    tell,
    /** Tells a run whose it is: the history may not know it yet. */
    meet,
    end() {
      if (!isAdopted) tellAdopted();
    },
  };
}
