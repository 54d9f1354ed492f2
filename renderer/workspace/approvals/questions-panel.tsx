/*
 * Draws an AI's questions with their options, a field for the user's own answer, and buttons to
 * send or skip. What is picked lives in the approvals store and not in the components: each click
 * or typed letter goes to the queue, and the new state comes back through useStore. Questions with
 * several choices become check rows, the others a numbered option list. Skipping refuses the
 * request.
 */
import { QUESTION_ANSWER_MAX } from "@app/shared/ipc/approvals";
import type { ApprovalQuestion } from "@app/shared/ipc/events";
import type { KeyboardEvent } from "react";
import { useStore } from "../../foundation/store.ts";
import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";
import { CheckRow } from "../../kit/checkbox.tsx";
import { classNames } from "../../kit/class-names.ts";
import { chooseByNumber, moveInOptions } from "../../kit/option-keys.ts";
import { OptionList } from "../../kit/option-list.tsx";
import { TextInput } from "../../kit/text-fields.tsx";
import { ErrorLine, SectionTitle, Text } from "../../kit/text.tsx";
import { ApprovalHead } from "./approval-head.tsx";
import type { PanelProps } from "./approval-panel.tsx";
import { picksOf, questionAnswers, type QuestionPick } from "./approvals-state.ts";

/** The user's own answer, beside the offered ones. */
const OTHER_OPTION = "other";

/**
 * Bound once on the element around all the questions, so a key pressed in any of them bubbles up
 * to it and both helpers get the same event.
 */
function onKeyDown(event: KeyboardEvent): void {
  moveInOptions(event);
  chooseByNumber(event);
}

/** What an AI wants to know before it goes on. */
export function QuestionsPanel({ queue, item, count, className, titleKey, errorKey }: PanelProps) {
  const t = useT();
  // One pick for each question, empty where nothing is chosen yet, which is why picks[at]! below
  // holds. The send button tests these picks with questionAnswers, the same function that
  // sendAnswers uses, so it is enabled just when sending would go through.
  const picks = picksOf(useStore(queue.store), item);
  const { requestId, questions = [] } = item;
  return (
    <div
      className={classNames("stack-close", className)}
      data-approval-panel
      data-approval-request={requestId}
      data-question-panel
    >
      {titleKey && <SectionTitle textKey={titleKey} />}
      <section
        className="approval"
        aria-label={t("ui.question.title")}
        data-approval-run={item.runId}
      >
        <ApprovalHead title={t("ui.question.title")} count={count} />
        {/* The options take the focus; their arrow keys are handled together here. */}
        {/* oxlint-disable-next-line jsx-a11y/no-static-element-interactions */}
        <div className="questions" onKeyDown={onKeyDown} data-question-list>
          {questions.map((question, at) => (
            // The questions of one request never change.
            // oxlint-disable-next-line react/no-array-index-key
            <div key={at} className="stack-close" data-question={at}>
              <div>
                {question.header && <p className="caption muted">{question.header}</p>}
                <p className="question">{question.question}</p>
              </div>
              <Answers
                question={question}
                pick={picks[at]!}
                onPick={(label) => queue.pick(requestId, at, label)}
                field={
                  <OtherField
                    text={picks[at]!.text}
                    at={at}
                    onChange={(text) => queue.setOtherText(requestId, at, text)}
                  />
                }
              />
            </div>
          ))}
        </div>
        <div className="approval-foot">
          <Button
            kind="primary"
            size="sm"
            disabled={!questionAnswers(item, picks)}
            onClick={() => queue.sendAnswers(requestId)}
          >
            {t("ui.question.send")}
          </Button>
          <Button kind="ghost" size="sm" onClick={() => void queue.deny(requestId)}>
            {t("ui.question.skip")}
          </Button>
        </div>
        <ErrorLine errorKey={errorKey} />
      </section>
    </div>
  );
}

interface OtherFieldProps {
  readonly text: string;
  /**
   * The question's index, put on the input as data-question-other to tell the fields of several
   * questions apart.
   */
  readonly at: number;
  readonly onChange: (text: string) => void;
}

/**
 * Keeps no text of its own: the value comes from the pick. maxLength uses the same limit at which
 * setOtherText cuts, so the field does not show more than the store would keep.
 */
function OtherField({ text, at, onChange }: OtherFieldProps) {
  const hint = useT()("ui.question.otherPlaceholder");
  return (
    <TextInput
      aria-label={hint}
      placeholder={hint}
      maxLength={QUESTION_ANSWER_MAX}
      value={text}
      onChange={({ target }) => onChange(target.value)}
      data-question-other={at}
    />
  );
}

/**
 * Both layouts share these props. The parent ties the callback and the field to the question's
 * index, so nothing in here needs to know which question it draws.
 */
interface AnswersProps {
  readonly question: ApprovalQuestion;
  readonly pick: QuestionPick;
  /** Without a label: the user's own answer. */
  readonly onPick: (label?: string) => void;
  /**
   * Built by the parent but placed only while the own answer is picked. Unticking removes the
   * input, though its text stays in the pick.
   */
  readonly field: React.ReactNode;
}

/**
 * Turns one question into controls and reports a choice as a label, or as no label for the own
 * answer. It decides nothing about what a click means; the queue toggles or replaces according to
 * multiSelect.
 */
function Answers({ question, pick, onPick, field }: AnswersProps) {
  const t = useT();
  const { options, multiSelect } = question;
  // Any number of rows may be ticked here, the own answer among them, so each row reads its own
  // state from the pick.
  if (multiSelect)
    return (
      <div role="group" aria-label={question.question}>
        <Text textKey="ui.question.multiHint" caption muted />
        {options.map(({ label, description }) => (
          <div key={label}>
            <CheckRow
              label={label}
              checked={pick.labels.includes(label)}
              onChange={() => onPick(label)}
            />
            {description && <p className="check-note caption muted">{description}</p>}
          </div>
        ))}
        <CheckRow label={t("ui.question.other")} checked={pick.other} onChange={() => onPick()} />
        {pick.other && field}
      </div>
    );
  // A single choice keeps at most one label, so the first is enough. With nothing picked this is
  // -1, and the list gets an empty value that matches no option.
  const chosen = options.findIndex(({ label }) => label === pick.labels[0]);
  return (
    <OptionList
      label={question.question}
      options={[
        ...options.map(({ label, description }, at) => ({
          value: String(at),
          text: label,
          number: at + 1,
          content: (
            <>
              {label}
              {description && <span className="option-note">{description}</span>}
            </>
          ),
        })),
        {
          value: OTHER_OPTION,
          text: t("ui.question.other"),
          number: options.length + 1,
          ...(pick.other && { below: field }),
        },
      ]}
      value={pick.other ? OTHER_OPTION : chosen < 0 ? "" : String(chosen)}
      onChoose={(value) => {
        // Values are indexes written as text, so a label that reads "other" can't be mistaken for
        // the own answer. "1" gives the second option; OTHER_OPTION becomes NaN and finds none,
        // and is handled by its own branch. With two options the own answer has the number 3.
        const option = options[Number(value)];
        if (value === OTHER_OPTION) onPick();
        else if (option) onPick(option.label);
      }}
    />
  );
}
