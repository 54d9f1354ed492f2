/*
 * Shows a plan with its two answers, approve or revise, and picks which plan is due. Plans come in
 * two shapes, told apart by `runId` or `requestId`: the first is answered with a new message, the
 * second through the approvals of the run that still works. Notes for a revision live in the chat
 * store, while the card itself only remembers that an answer is under way.
 */
import { useState } from "react";
import { MarkdownView } from "../../../foundation/markdown/markdown-view.tsx";
import { useFields } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import { Button } from "../../../kit/button.tsx";
import { Field } from "../../../kit/form.tsx";
import { TextArea } from "../../../kit/text-fields.tsx";
import type { ApprovalsState } from "../../approvals/approvals-state.ts";
import type { ChatModel } from "../chat-model.ts";
import type { ChatState } from "../chat-state.ts";

/**
 * Counted in characters by the text field, before the notes are trimmed.
 */
const NOTES_MAX = 500;

/** A plan that waits for the user's word: asked about by a working AI, or left by a finished run. */
export type ChatPlan =
  | { readonly requestId: string; readonly text: string }
  | { readonly runId: string; readonly text: string };

export function chatPlanOf(
  state: Pick<ChatState, "activeRunId" | "waiting" | "planReady">,
  { items }: ApprovalsState,
): ChatPlan | undefined {
  const { activeRunId, waiting, planReady } = state;
  // While a run is active, a finished run's plan is passed over, and only that run's own request
  // counts. With no active run, a message that waits for its place hides the plan.
  if (activeRunId === undefined) return waiting ? undefined : planReady;
  const asked = items.find((item) => item.runId === activeRunId && item.plan !== undefined);
  // The search above has checked that `plan` is there, which is what the `!` relies on.
  return asked && { requestId: asked.requestId, text: asked.plan! };
}

export interface PlanCardProps {
  readonly plan: ChatPlan;
  readonly model: ChatModel;
}

/** A plan to approve, or to send back with what should change. */
export function PlanCard({ plan, model }: PlanCardProps) {
  const t = useT();
  // `planNotes` has two empty states: undefined shows the buttons, "" opens the empty notes field.
  // The other two fields are named so that a change of mode renders the card again and
  // `planGoAhead` is asked anew.
  const { planNotes: notes } = useFields(model.store, "planNotes", "planReturn", "runMode");
  const [isAnswering, setAnswering] = useState(false);
  const mode = model.planGoAhead();

  // Both answers pass through here, so the buttons show as busy until the sending has settled.
  const answer = async (send: () => Promise<unknown>) => {
    setAnswering(true);
    await send();
    setAnswering(false);
  };
  const approve = () =>
    answer(async () => {
      if ("runId" in plan) return model.answerPlan(plan.runId, t("ui.chat.plan.goAhead"), false);
      // The mode has to leave planning before the approval goes out; if that does not succeed, the
      // request stays open and the card with it.
      if (await model.leavePlan()) await model.approvals.answer(plan.requestId, true);
    });
  const revise = () =>
    answer(async () => {
      const message = notes?.trim();
      // Notes of nothing but spaces send nothing.
      if (!message) return;
      if ("runId" in plan) return model.answerPlan(plan.runId, message, true);
      // Closes the notes field for a request. For a finished run `answerPlan` does this itself and
      // brings the notes back if the sending fails.
      model.setPlanNotes();
      await model.approvals.answer(plan.requestId, false, { message });
    });

  return (
    <section
      className="approval"
      aria-label={t("ui.team.plan.title")}
      data-chat-plan={"runId" in plan ? "ready" : "card"}
    >
      <div
        className="plan-text"
        // It scrolls by the keyboard too.
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
        tabIndex={0}
        role="region"
        aria-label={t("ui.team.plan.title")}
        data-chat-plan-text
      >
        <MarkdownView text={plan.text} />
      </div>
      {mode && (
        <p className="caption muted" data-plan-go-ahead={mode.id}>
          {t("ui.chat.plan.goAheadMode", { mode: t(mode.labelKey) })}
        </p>
      )}
      {notes === undefined ? (
        <div className="row row-wrap" data-plan-actions>
          <Button kind="primary" busy={isAnswering} onClick={() => void approve()}>
            {t("ui.team.approve")}
          </Button>
          <Button disabled={isAnswering} onClick={() => model.setPlanNotes("")}>
            {t("ui.team.plan.revise")}
          </Button>
        </div>
      ) : (
        <div className="stack-close" data-plan-notes>
          <Field labelKey="ui.team.plan.notesLabel">
            <TextArea
              autoFocus
              placeholder={t("ui.team.plan.notesPlaceholder")}
              minRows={3}
              maxRows={10}
              maxLength={NOTES_MAX}
              value={notes}
              onChange={({ target }) => model.setPlanNotes(target.value)}
            />
          </Field>
          <div className="row row-wrap">
            <Button
              kind="primary"
              busy={isAnswering}
              disabled={notes.trim() === ""}
              onClick={() => void revise()}
            >
              {t("ui.team.plan.notesSend")}
            </Button>
            <Button onClick={() => model.setPlanNotes()}>{t("common.cancel")}</Button>
          </div>
        </div>
      )}
    </section>
  );
}
