import { isReadablePlan } from "@app/shared/ipc/approvals";
import type { ChatRunEvent } from "@app/shared/ipc/events";
import type { ErrorEvent, RunEvent, RunStatus } from "@app/shared/runs/run-events";
import { findRunMode } from "@app/shared/runs/run-modes";
import type { AnswerCaption, CardContent, TranscriptCard } from "../card-kinds.ts";
import { isMergeRun, type ChatCore } from "../chat-core.ts";
import { mergeContextMeter } from "./context-reading.ts";
import type { PythonOffer } from "./python-offer.ts";
import { runProfileOf } from "./run-profile.ts";
import {
  answerText,
  ended,
  withNote,
  withResult,
  withStep,
  withStepsOver,
  type RunRecord,
} from "./run-record.ts";

/** What a run left in its text for the program. */
type Blocks = Pick<ChatRunEvent, "handoffBlock" | "postBlocks">;

const isFailure = (card: TranscriptCard, runId: string): boolean =>
  (card.kind === "error" || card.kind === "rateLimited") && card.runId === runId;

export type RunReceiver = ReturnType<typeof createRunReceiver>;

/** Turns the events of this chat's runs into cards and progress. */
export function createRunReceiver(core: ChatCore, python: PythonOffer, onSuccess: () => void) {
  const { store, change, transcript, about } = core;
  const owned = new Set<string>();
  /** Runs whose first words were written before this page was there. */
  const joinedLate = new Set<string>();
  const withProgress = new Set<string>();
  /** Runs that have a card with what went wrong. */
  const explained = new Set<string>();
  /** What belongs under a run's answer, which is known last. */
  const afterAnswer = new Map<string, readonly CardContent[]>();
  const buffer = createRunBuffer();

  const hasEnded = (runId: string) => transcript.run(runId)?.ended !== undefined;
  const providerOf = (runId: string) =>
    transcript.run(runId)?.provider ?? about(runId).caption?.provider;
  const mergeMark = (runId: string) => (isMergeRun(core, runId) ? { merge: true as const } : {});

  /** A step: what was written before it becomes a note, and the run shows its progress. */
  function step(runId: string, update: (run: RunRecord) => RunRecord): void {
    if (hasEnded(runId)) return;
    joinedLate.delete(runId);
    transcript.updateRun(runId, (run) => update(withNote(run)));
    if (withProgress.has(runId)) return;
    withProgress.add(runId);
    transcript.add({ kind: "progress", runId });
  }

  function write(runId: string, text: string): void {
    if (hasEnded(runId)) return;
    transcript.updateRun(runId, (run) => {
      const current = withStepsOver(run, providerOf(runId));
      return { ...current, pending: current.pending + text };
    });
  }

  function addAfterAnswer(runId: string, card: CardContent): void {
    if (hasEnded(runId) || !transcript.run(runId)) transcript.add(card);
    else afterAnswer.set(runId, [...(afterAnswer.get(runId) ?? []), card]);
  }

  /** Which model an account takes by itself is a guess until a run names it. */
  function captionOf(runId: string): AnswerCaption | undefined {
    const { caption, model: defaultModel = caption?.defaultModel } = about(runId);
    return caption && { provider: transcript.run(runId)?.provider, ...caption, defaultModel };
  }

  /** Answers whether that was news. */
  function learnAccount(runId: string): boolean {
    const { profile, caption } = about(runId);
    if (profile?.profileId === undefined || caption?.provider) return false;
    core.learn(runId, runProfileOf(store.get().profiles, profile.profileId, caption?.model));
    return about(runId).caption?.provider !== undefined;
  }

  /** Answers the run's last words. */
  function closeRun(runId: string, status: RunStatus, { handoffBlock, postBlocks }: Blocks = {}) {
    if (hasEnded(runId)) return "";
    const blocks = [...(handoffBlock === undefined ? [] : [handoffBlock]), ...(postBlocks ?? [])];
    const text = answerText(transcript.run(runId)?.pending ?? "", blocks);
    transcript.updateRun(runId, (run) => ended(run, status));
    const answer = { kind: "text", runId, text, ...captionOf(runId) } as const;
    if (text !== "") transcript.addBefore(answer, (card) => isFailure(card, runId));
    transcript.add(...(afterAnswer.get(runId) ?? []));
    afterAnswer.delete(runId);
    return text;
  }

  /** A tool of ours that plans by itself ends with the plan; Claude asks about it while it runs. */
  function isPlanRun(runId: string): boolean {
    const { caption, sent } = about(runId);
    const provider = caption?.provider;
    if (!provider || provider === "claude") return false;
    return findRunMode(provider, sent?.runMode)?.plan === true;
  }

  function finish(runId: string, status: RunStatus, blocks: Blocks): void {
    if (hasEnded(runId)) return;
    const text = closeRun(runId, status, blocks);
    // A card that says what went wrong says that the run has stopped, too.
    if (status === "interrupted" || (status === "error" && !explained.has(runId)))
      transcript.add({ kind: "finished", runId, status, ...mergeMark(runId) });
    const wasActive = store.get().activeRunId === runId;
    const succeeded = status === "success";
    if (wasActive)
      change({ activeRunId: undefined, activeRunStartedAt: undefined, queueHeld: !succeeded });
    const planned = isPlanRun(runId);
    if (planned && succeeded && isReadablePlan(text)) change({ planReady: { runId, text } });
    if (!wasActive) return;
    if (planned && store.get().queue.length > 0) change({ queueHeld: true });
    else if (succeeded) onSuccess();
  }

  function fail(runId: string, { type: kind, ...error }: ErrorEvent): void {
    explained.add(runId);
    transcript.add({ kind, runId, ...error, ...about(runId).profile, ...mergeMark(runId) });
  }

  function applyRunEvent({ runId, event, ...blocks }: ChatRunEvent, isReplay = false): void {
    if (!isReplay) python.watch({ kind: "run", runId, event });
    switch (event.type) {
      case "run_started":
        if (event.model !== undefined) core.learn(runId, { model: event.model });
        transcript.updateRun(runId, (run) => ({ ...run, provider: event.provider }));
        if (!isReplay && store.get().activeRunId === undefined && !hasEnded(runId))
          change({ activeRunId: runId, activeRunStartedAt: Date.now() });
        return;
      case "text_delta":
        return write(runId, event.text);
      case "tool_call":
        return step(runId, (run) => withStep(withStepsOver(run, providerOf(runId)), event));
      case "tool_result":
        return step(runId, (run) => withResult(run, event.ok));
      case "todo":
        return step(runId, (run) => ({
          ...withStepsOver(run, providerOf(runId)),
          todo: event.items,
        }));
      case "error":
        return fail(runId, event);
      case "rate_limited":
        explained.add(runId);
        return transcript.add({
          kind: "rateLimited",
          runId,
          ...(event.resetAt && { resetAt: event.resetAt }),
          ...mergeMark(runId),
        });
      case "usage": {
        const { inTok, outTok, cost } = event;
        const card = { kind: "usage", runId, inTok, outTok, ...(cost && { cost }) } as const;
        return addAfterAnswer(runId, card);
      }
      case "context": {
        const { meter } = store.get();
        const { model } = about(runId);
        return change({ meter: mergeContextMeter(meter, event, model, providerOf(runId)) });
      }
      case "compacted":
        if (!isReplay && !hasEnded(runId)) transcript.add({ kind: "compacted", runId });
        return;
      case "run_finished":
        return finish(runId, event.status, blocks);
      case "approval_needed":
      case "quota":
        return;
    }
  }

  /** Claims a run for this chat, with what has been heard of it. */
  function adoptRun(runId: string): void {
    if (owned.has(runId)) return;
    owned.add(runId);
    change({ planReady: undefined, planNotes: undefined });
    if (core.taskId !== undefined) core.tasks.trackRun(runId, core.projectId, core.taskId);
  }

  return {
    applyRunEvent,
    closeRun,
    addAfterAnswer,
    hear(event: ChatRunEvent): void {
      if (owned.has(event.runId)) applyRunEvent(event);
      else buffer.keep(event);
    },
    isOwned: (runId: string): boolean => owned.has(runId),
    adoptRun,
    /** Applies what came before the run was claimed. */
    replayBuffered(runId: string): void {
      for (const event of buffer.take(runId)) applyRunEvent(event);
    },
    /** Names the accounts of runs that the history told before the accounts were known. */
    nameAccounts(): void {
      const named = new Set([...store.get().runs.keys()].filter(learnAccount));
      if (named.size === 0) return;
      transcript.rewrite((cards) =>
        cards.map((card) => {
          if (card.kind === "text" && named.has(card.runId))
            return { ...card, ...captionOf(card.runId) };
          if (card.kind === "error" && named.has(card.runId))
            return { ...card, ...about(card.runId).profile };
          return card;
        }),
      );
    },
    joinLate: (runId: string) => void joinedLate.add(runId),
    /** Ends a run whose last words are partly known only to the history. */
    complete(event: ChatRunEvent, words: string | undefined): void {
      if (words !== undefined && !hasEnded(event.runId))
        transcript.updateRun(event.runId, (run) => ({ ...run, pending: words }));
      applyRunEvent(event);
    },
    /** Whether only the history knows all of the run's last words. */
    lacksWords: (runId: string, event: RunEvent): boolean =>
      event.type === "run_finished" && joinedLate.has(runId),
  };
}

const RUN_BUFFER_EVENTS = 200;
const RUN_BUFFER_RUNS = 8;

/**
 * Events of runs that no chat has claimed yet: a run's first events may overtake the answer that
 * names it.
 */
export function createRunBuffer() {
  const runs = new Map<string, ChatRunEvent[]>();
  return {
    keep(event: ChatRunEvent): void {
      let events = runs.get(event.runId);
      if (!events) {
        const [oldest] = runs.size < RUN_BUFFER_RUNS ? [] : runs.keys();
        if (oldest !== undefined) runs.delete(oldest);
        runs.set(event.runId, (events = []));
      }
      // Without its end, a run that is claimed late would never end.
      if (events.length < RUN_BUFFER_EVENTS || event.event.type === "run_finished")
        events.push(event);
    },
    take(runId: string): readonly ChatRunEvent[] {
      const events = runs.get(runId) ?? [];
      runs.delete(runId);
      return events;
    },
  };
}
