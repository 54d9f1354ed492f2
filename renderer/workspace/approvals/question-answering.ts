/*
 * Holds the rules for ticking options and writing an own answer, as methods that the approvals
 * model spreads into itself. Each change goes through one helper that rewrites the picks of a
 * single request in the shared store; sending reads them back and hands them to the model's answer
 * function.
 */
import { QUESTION_ANSWER_MAX } from "@app/shared/ipc/approvals";
import type { IpcRequest } from "@app/shared/ipc/channels";
import type { Store } from "../../foundation/store.ts";
import {
  keptQuestionPicks,
  picksOf,
  questionAnswers,
  type ApprovalsState,
  type QuestionPick,
} from "./approvals-state.ts";

type Answers = Pick<IpcRequest<"chat.answerApproval">, "answers">;

/** What the user ticks and writes under the AI's questions, until it is sent. */
export function questionAnswering(
  store: Store<ApprovalsState>,
  answer: (requestId: string, allow: boolean, answers: Answers) => Promise<void>,
) {
  const itemOf = (requestId: string) =>
    store.get().items.find((item) => item.requestId === requestId);

  function changePick(
    requestId: string,
    at: number,
    change: (pick: QuestionPick, multiSelect: boolean) => QuestionPick,
  ): void {
    const item = itemOf(requestId);
    const question = item?.questions?.[at];
    // An answered request or an index without a question changes nothing.
    if (!item || !question) return;
    store.set((state) => {
      // picksOf fills untouched questions with empty picks, so the list has one entry for each
      // question and the index fits.
      const picks = picksOf(state, item).map((pick, place) =>
        place === at ? change(pick, question.multiSelect) : pick,
      );
      return { ...state, questions: keptQuestionPicks(state, state.items, requestId, picks) };
    });
  }

  return {
    /** Without a label: the user's own answer. */
    pick: (requestId: string, at: number, label?: string) =>
      changePick(requestId, at, (pick, multiSelect) => {
        // One choice excludes the other: a label switches the own answer off, and the own answer
        // clears the label. The written text stays in the pick, so it is there again on return.
        if (!multiSelect)
          return {
            ...pick,
            labels: label === undefined ? [] : [label],
            other: label === undefined,
          };
        if (label === undefined) return { ...pick, other: !pick.other };
        // A second click takes the label out. Labels stand in the order of clicking;
        // questionAnswers sorts them by the options.
        const labels = pick.labels.includes(label)
          ? pick.labels.filter((other) => other !== label)
          : [...pick.labels, label];
        return { ...pick, labels };
      }),
    setOtherText: (requestId: string, at: number, text: string) =>
      changePick(requestId, at, (pick) => ({ ...pick, text: text.slice(0, QUESTION_ANSWER_MAX) })),
    sendAnswers(requestId: string): void {
      const item = itemOf(requestId);
      // Undefined while an answer is missing or too long, and then nothing is sent.
      const answers = item && questionAnswers(item, picksOf(store.get(), item));
      if (answers) void answer(requestId, true, { answers });
    },
  };
}
