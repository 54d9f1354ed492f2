/*
 * Rebuilds a task's chat from its stored records and joins it to the live events that came in
 * meanwhile. Those events gather in one shared list through keep, while load fetches the records,
 * replays them as cards, strikes from the list what they tell already and takes up the runs that
 * still go on. release hands over the remainder, so it belongs after load: what it takes out
 * earlier can't be compared with the history any more.
 */
import type { ChatRecord } from "@app/shared/ipc/chat-records";
import type { ChatEvent, ChatRunEvent, EventEnvelope } from "@app/shared/ipc/events";
import { ipcErrorKey } from "../../foundation/ipc-error-key.ts";
import { projectTasks } from "../tasks/tasks-state.ts";
import { isMergeRun, type ChatCore } from "./chat-core.ts";
import type { ChatNotices } from "./chat-notices.ts";
import { isStep } from "./run-record.ts";
import { heldCount, isHeldNotice, type Heard } from "./history-overlap.ts";
import { runProfileOf } from "./profile-choice.ts";
import type { RunFollower } from "./run-follower.ts";

type RecordOf<T extends ChatRecord["type"]> = Extract<ChatRecord, { readonly type: T }>;

/** While a chat loads nobody knows yet which of the runs are its own. */
const LOAD_BUFFER_EVENTS = 20_000;

export type ChatHistory = ReturnType<typeof createChatHistory>;

/** Brings back what a task's chat said before this page was there, and joins it to what comes now. */
export function createChatHistory(core: ChatCore, runs: RunFollower, notices: ChatNotices) {
  const { bridge, change, transcript, projectId, taskId } = core;
  // Becomes true only after a successful answer. A failed load can be tried again, while a second
  // load after a success adds no cards twice.
  let loaded = false;
  let heard: Heard[] = [];

  /** Answers how to tell a run that the history doesn't know yet whose it is. */
  function replay(records: readonly ChatRecord[], adoptedAt?: string): (runId: string) => void {
    const adopted = adoptedAt === undefined ? Infinity : Date.parse(adoptedAt);
    // Without an adoption time there is nothing to announce, so the notice counts as told from the
    // start.
    let isAdopted = adoptedAt === undefined;
    let asked: RecordOf<"user"> | undefined;
    let message: RecordOf<"user"> | undefined;
    let merging = false;

    const tellAdopted = () => {
      isAdopted = true;
      transcript.add({ kind: "merge", notice: "adopted" });
    };

    /** Whose run it is: the last message's, or the merge's that was just announced. */
    const meet = (runId: string) => {
      // After a mergeResolving notice, the first run that has no record yet is taken for the
      // merge's run. The flag then falls, so that the next run isn't claimed as well.
      if (merging && !transcript.run(runId)) {
        core.mergeRuns.add(runId);
        merging = false;
      }
      // Merge runs, runs before the first user message and runs whose caption is known have
      // nothing to learn from the message.
      if (isMergeRun(core, runId) || !message || core.about(runId).caption) return;
      const { text, attachments, profileId, model, effort } = message;
      // Only the first run that gets here after a message learns it as its sent request, because
      // asked is cleared below. message stays, so that a later run still finds its profile.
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
      const profile = core.store.get().profiles.find(({ id }) => id === profileId);
      if (profile) core.learn(runId, runProfileOf(profile, model));
    };

    for (const record of records) {
      // Puts the notice before the first record younger than the adoption. With records of 9:59
      // and 10:01 and an adoption at 10:00, it stands between the two.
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
          runs.apply(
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
          // Takes off the record's own fields, which leaves the run id and the event as a live
          // event would carry them.
          const { v: _v, at: _at, type: _type, ...event } = record;
          runs.apply({ kind: "run", ...event }, true);
          break;
        }
        case "notice":
          if (record.notice.type === "mergeResolving") merging = true;
          notices.apply(record.notice, record.runId, true);
          break;
      }
    }
    // No record is younger than the adoption, or there are no records: the notice goes to the end.
    if (!isAdopted) tellAdopted();
    // Keeps the last message and an open merge announcement in its closure, so takeUp can place
    // runs that have no record yet.
    return meet;
  }

  const heardRuns = () =>
    heard.filter((entry): entry is Heard<ChatRunEvent> => entry.event.kind === "run");

  /** Drops what the history tells already. */
  function dropHeld(records: readonly ChatRecord[]): void {
    const held = new Set<Heard>();
    for (const runId of new Set(heardRuns().map(({ event }) => event.runId))) {
      const events = heardRuns().filter(({ event }) => event.runId === runId);
      const known = records.filter(
        (record): record is RecordOf<"run"> => record.type === "run" && record.runId === runId,
      );
      // A finished run is whole in the history, so all that was heard of it goes. Otherwise the
      // count covers the oldest heard events: with three heard and a count of 2, the third stays.
      const count = known.some(isEnd) ? events.length : heldCount(known, events);
      for (const event of events.slice(0, count)) held.add(event);
    }
    heard = heard.filter(
      (entry) =>
        !held.has(entry) &&
        !(entry.event.kind === "chat" && isHeldNotice(records, entry as Heard<ChatEvent>)),
    );
  }

  /** Runs that still go on are taken up again; of the others nothing more will come. */
  function takeUp(
    records: readonly ChatRecord[],
    active: readonly string[],
    meet: (runId: string) => void,
  ): void {
    const begun = new Map<string, string>();
    const over = new Set<string>();
    for (const record of records) {
      if (record.type !== "run" && record.type !== "text") continue;
      if (!begun.has(record.runId)) begun.set(record.runId, record.at);
      if (record.type === "run" && record.event.type === "run_finished") over.add(record.runId);
    }
    // Runs after dropHeld, so a run counts as speaking only when it has said something that the
    // history lacks.
    const speaking = new Set(heardRuns().map(({ event }) => event.runId));
    const mergePrefix = `merge-${taskId}-`;
    const open = [...begun.keys()].filter((runId) => !over.has(runId));
    // Joins four signs of life, and the set removes duplicates: the answer's active list,
    // unfinished runs with fresh events, fresh events under this task's merge prefix, and merge
    // runs without a record.
    const going = new Set([
      ...active,
      ...open.filter((runId) => speaking.has(runId)),
      ...[...speaking].filter((runId) => runId.startsWith(mergePrefix)),
      ...[...core.mergeRuns].filter((runId) => !begun.has(runId)),
    ]);
    for (const runId of going) {
      // The active list can still name a run whose end is in the records; it must not become
      // active again.
      if (over.has(runId)) continue;
      meet(runId);
      runs.own(runId);
      runs.joinLate(runId);
      // The first active run keeps the place. A run without a record parses an empty text to NaN,
      // which falls back to the present time.
      if (active.includes(runId) && core.store.get().activeRunId === undefined)
        change({
          activeRunId: runId,
          activeRunStartedAt: Date.parse(begun.get(runId) ?? "") || Date.now(),
        });
    }
    for (const runId of open) if (!going.has(runId)) runs.close(runId, "interrupted");
  }

  return {
    async load(): Promise<void> {
      if (loaded || taskId === undefined) return;
      // The task list has to be there first, because the adoption time is read from it below.
      await core.tasks.ensureListed(projectId);
      const answer = await bridge.invoke("tasks.history", { projectId, taskId });
      if (!answer.ok) return change({ errorKey: ipcErrorKey(answer.error) });
      loaded = true;
      const { records, active = [] } = answer.data;
      const { tasks } = projectTasks(core.tasks.store.get(), projectId);
      transcript.together(() => {
        const meet = replay(records, tasks.find(({ id }) => id === taskId)?.adoptedAt);
        dropHeld(records);
        takeUp(records, active, meet);
      });
    },

    /** Keeps an event until the history is there. */
    keep({ at, event }: EventEnvelope): void {
      if (event.kind !== "run" && event.kind !== "chat") return;
      // The limit holds only for runs not known to be the chat's own. With 20,000 events kept,
      // another run's event is dropped, while a chat event or one of an owned run still gets in.
      const own = event.kind === "chat" || runs.isOwned(event.runId);
      if (own || heard.length < LOAD_BUFFER_EVENTS) heard.push({ at, event });
    },
    /** Hands over what was kept. */
    release(): readonly Heard[] {
      const events = heard;
      heard = [];
      return events;
    },

    /** All that a run said last. It is whole in the history once the run has ended. */
    async lastWords(runId: string): Promise<string | undefined> {
      // Undefined means that the history could not be read; an empty text means that the run said
      // nothing after its last step.
      if (taskId === undefined) return undefined;
      const answer = await bridge.invoke("tasks.history", { projectId, taskId });
      if (!answer.ok) return undefined;
      return wordsSinceLastStep(answer.data.records, runId);
    },
  };
}

const isEnd = (record: ChatRecord): boolean =>
  record.type === "run" && record.event.type === "run_finished";

function wordsSinceLastStep(records: readonly ChatRecord[], runId: string): string {
  let words = "";
  for (const record of records) {
    if (record.type === "text" && record.runId === runId) words += record.text;
    // A step discards the words before it: text A, a step, then text B gives B alone.
    if (record.type === "run" && record.runId === runId && isStep(record.event)) words = "";
  }
  return words;
}
