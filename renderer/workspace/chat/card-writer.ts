import type { Store } from "../../foundation/store.ts";
import type { CardContent, TranscriptCard } from "./card-kinds.ts";
import type { ChatState } from "./chat-state.ts";
import { NEW_RUN, type RunRecord } from "./run/run-record.ts";

interface Draft {
  cards?: TranscriptCard[];
  runs?: Map<string, RunRecord>;
}

/** Writes the cards of a chat and the records of its runs. */
export function createTranscript(store: Store<ChatState>) {
  let lastId = 0;
  let draft: Draft | undefined;

  const freshId = (): number => (lastId += 1);

  /**
   * Keeps all changes back until the answered function is called: a long history would else copy
   * its lists with every record.
   */
  function hold(): () => void {
    if (draft) return () => {};
    const own: Draft = {};
    draft = own;
    return () => {
      draft = undefined;
      if (own.cards || own.runs) store.set((state) => ({ ...state, ...own }));
    };
  }

  function write(change: (draft: Draft) => void): void {
    const publish = hold();
    change(draft!);
    publish();
  }

  const run = (runId: string): RunRecord | undefined =>
    (draft?.runs ?? store.get().runs).get(runId);

  return {
    freshId,
    hold,
    run,
    add(...contents: readonly CardContent[]): void {
      if (contents.length === 0) return;
      write((next) => {
        const cards = (next.cards ??= [...store.get().cards]);
        for (const content of contents) cards.push({ ...content, id: freshId() });
      });
    },
    rewrite: (change: (cards: readonly TranscriptCard[]) => TranscriptCard[]) =>
      write((next) => {
        next.cards = change(next.cards ?? store.get().cards);
      }),
    /** Adds a card, but before the cards at the end for which that holds. */
    addBefore(content: CardContent, isAfter: (card: TranscriptCard) => boolean): void {
      write((next) => {
        const cards = (next.cards ??= [...store.get().cards]);
        cards.splice(cards.findLastIndex((card) => !isAfter(card)) + 1, 0, {
          ...content,
          id: freshId(),
        });
      });
    },
    updateRun(runId: string, change: (run: RunRecord) => RunRecord): void {
      const before = run(runId) ?? NEW_RUN;
      const after = change(before);
      if (after === before) return;
      write((next) => void (next.runs ??= new Map(store.get().runs)).set(runId, after));
    },
  };
}
