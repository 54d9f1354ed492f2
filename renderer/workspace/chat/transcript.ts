import type { Store } from "../../foundation/store.ts";
import {
  NEW_RUN,
  type CardContent,
  type ChatState,
  type RunRecord,
  type TranscriptCard,
} from "./chat-state.ts";

interface Draft {
  cards?: TranscriptCard[];
  runs?: Map<string, RunRecord>;
}

export type Transcript = ReturnType<typeof createTranscript>;

/** Writes the cards of a chat and the records of its runs. */
export function createTranscript(store: Store<ChatState>) {
  let lastId = 0;
  let draft: Draft | undefined;

  const freshId = (): number => (lastId += 1);

  /**
   * Makes many changes reach the store as one: a long history would else copy its lists with every
   * record.
   */
  function together(body: () => void): void {
    if (draft) return body();
    const own: Draft = {};
    draft = own;
    try {
      body();
    } finally {
      draft = undefined;
      if (own.cards || own.runs) store.set((state) => ({ ...state, ...own }));
    }
  }

  const run = (runId: string): RunRecord | undefined =>
    (draft?.runs ?? store.get().runs).get(runId);

  return {
    freshId,
    together,
    run,
    cards: (): readonly TranscriptCard[] => draft?.cards ?? store.get().cards,
    add(...contents: readonly CardContent[]): void {
      if (contents.length === 0) return;
      together(() => {
        const cards = (draft!.cards ??= [...store.get().cards]);
        for (const content of contents) cards.push({ ...content, id: freshId() });
      });
    },
    /** Adds a card, but before the cards at the end for which that holds. */
    addBefore(content: CardContent, isAfter: (card: TranscriptCard) => boolean): void {
      together(() => {
        const cards = (draft!.cards ??= [...store.get().cards]);
        cards.splice(cards.findLastIndex((card) => !isAfter(card)) + 1, 0, {
          ...content,
          id: freshId(),
        });
      });
    },
    setRun(runId: string, change: (run: RunRecord) => RunRecord): void {
      const before = run(runId) ?? NEW_RUN;
      const after = change(before);
      if (after === before) return;
      together(() => void (draft!.runs ??= new Map(store.get().runs)).set(runId, after));
    },
  };
}
