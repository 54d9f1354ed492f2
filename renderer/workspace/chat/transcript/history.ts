import type { ChatRecord } from "@app/shared/ipc/chat-records";
import type { ChatEvent, ChatRunEvent, EventEnvelope } from "@app/shared/ipc/events";
import { ipcErrorKey } from "../../../foundation/ipc-error-key.ts";
import { projectTasks } from "../../tasks/tasks-state.ts";
import type { ChatCore } from "../chat-core.ts";
import type { RunReceiver } from "../run/receive-events.ts";
import { isStep } from "../run/run-record.ts";
import { heldCount, isHeldNotice, type Heard } from "./history-overlap.ts";
import { createHistoryReplay } from "./history-replay.ts";
import type { ChatNotices } from "./notices.ts";

type RecordOf<T extends ChatRecord["type"]> = Extract<ChatRecord, { readonly type: T }>;

/** While a chat loads nobody knows yet which of the runs are its own. */
const LOAD_BUFFER_EVENTS = 20_000;

/** So many records are read before the page may draw again. */
const RECORDS_AT_ONCE = 500;

/** Lets the page draw. Unlike a timer, it keeps its pace in a hidden window. */
const breathe = () =>
  new Promise<void>((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.addEventListener("message", () => {
      port1.close();
      resolve();
    });
    port1.start();
    port2.postMessage(0);
  });

/** Brings back what a task's chat said before this page was there, and joins it to what comes now. */
export function createChatHistory(core: ChatCore, runs: RunReceiver, notices: ChatNotices) {
  const { bridge, change, transcript, projectId, taskId } = core;
  let loading: Promise<boolean> | undefined;
  let heard: Heard[] = [];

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
    const speaking = new Set(heardRuns().map(({ event }) => event.runId));
    const mergePrefix = `merge-${taskId}-`;
    const open = [...begun.keys()].filter((runId) => !over.has(runId));
    const going = new Set([
      ...active,
      ...open.filter((runId) => speaking.has(runId)),
      ...[...speaking].filter((runId) => runId.startsWith(mergePrefix)),
      ...[...core.mergeRuns].filter((runId) => !begun.has(runId)),
    ]);
    for (const runId of going) {
      if (over.has(runId)) continue;
      meet(runId);
      runs.adoptRun(runId);
      runs.joinLate(runId);
      if (active.includes(runId) && core.store.get().activeRunId === undefined)
        change({
          activeRunId: runId,
          activeRunStartedAt: Date.parse(begun.get(runId) ?? "") || Date.now(),
        });
    }
    for (const runId of open) if (!going.has(runId)) runs.closeRun(runId, "interrupted");
  }

  async function read(project: string, task: string): Promise<boolean> {
    await core.tasks.ensureListed(project);
    const answer = await bridge.invoke("tasks.history", { projectId: project, taskId: task });
    if (!answer.ok) {
      change({ errorKey: ipcErrorKey(answer.error) });
      return false;
    }
    // A chat whose first try failed may have gone on since: told again, its runs would stand twice.
    if (core.store.get().runs.size > 0) return true;
    const { records, active = [] } = answer.data;
    const { tasks } = projectTasks(core.tasks.store.get(), project);
    const replay = createHistoryReplay(
      { core, runs, notices },
      tasks.find(({ id }) => id === task)?.adoptedAt,
    );
    const publish = transcript.hold();
    try {
      for (const [n, record] of records.entries()) {
        if (n > 0 && n % RECORDS_AT_ONCE === 0) await breathe();
        replay.tell(record);
      }
      replay.end();
      dropHeld(records);
      takeUp(records, active, replay.meet);
    } finally {
      publish();
    }
    return true;
  }

  return {
    /** Once. A chat that is opened again before the answer has come waits for the same one. */
    async loadHistory(): Promise<void> {
      if (taskId === undefined) return;
      loading ??= read(projectId, taskId);
      if (!(await loading)) loading = undefined;
    },

    /** Keeps an event until the history is there. */
    keep({ at, event }: EventEnvelope): void {
      if (event.kind !== "run" && event.kind !== "chat") return;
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
    if (record.type === "run" && record.runId === runId && isStep(record.event)) words = "";
  }
  return words;
}
