/*
 * Offers the ways on under a failed or rate-limited run. RunErrorCard drops merge cards and hands
 * the rest to ErrorActions, which works out from the chat state which buttons apply and renders an
 * ErrorAction for each. A press goes to the model or to navigation. ErrorAction and
 * AccountSwitchedNote can both send the message, and they share usedCards, so a card whose message
 * went out by one way can't send it by the other.
 */
import { useState } from "react";
import { profileLabel } from "../../../accounts/profile-facts.ts";
import { useFields } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import { Button } from "../../../kit/button.tsx";
import { Details } from "../../../kit/details.tsx";
import { focusModelMenu } from "../../../kit/model-menu.tsx";
import { openAccounts, openGuide, openHealth } from "../../../navigation/ways.ts";
import { DiagnosticsActions } from "../../../notices/diagnostics-actions.tsx";
import { errorClass, errorSignature } from "../../../notices/error-signature.ts";
import { ESCALATION_KEYS } from "../../../notices/recovery.ts";
import type { CardOf } from "../card-kinds.ts";
import type { ChatModel } from "../chat-model.ts";
import {
  errorCardActions,
  resendTextOf,
  retryTextOf,
  sameErrorCount,
  switchableProfiles,
  type RecoveryStep,
} from "./error-recovery.ts";

/** The guide's page of common problems, where the Windows sandbox of Codex is explained. */
const CODEX_SANDBOX_GUIDE = "common-problems#codex-windows-sandbox";

/** One card sends its message again once, whichever of its buttons was pressed. */
const usedCards = new WeakSet<object>();

function openProfilePicker(model: ChatModel): void {
  model.setPickerOpen(true);
  // The focus waits for the next frame, because the menu can take it only once React has rendered
  // the opened picker.
  requestAnimationFrame(() => focusModelMenu(document));
}

type FailedCard = CardOf<"error" | "rateLimited">;

export interface ErrorActionProps {
  readonly action: RecoveryStep;
  readonly model: ChatModel;
  readonly card?: CardOf<"error">;
  readonly retryText?: string;
  /** The card has sent its message again. */
  readonly spent?: boolean;
  readonly onSpent?: (spent: boolean) => void;
}

/** One way on after a run failed. */
export function ErrorAction({ action, model, card, ...again }: ErrorActionProps) {
  const t = useT();
  const { profiles, profileId } = useFields(model.store, "profiles", "profileId");

  function act(): void {
    switch (action) {
      case "openAccounts":
        return openAccounts();
      case "openHealth":
        return openHealth();
      case "codexSandboxGuide":
        return openGuide(CODEX_SANDBOX_GUIDE);
      case "loginAgain":
        return void model.loginAgain(card?.profileId);
      case "switchAccount": {
        // With exactly one other account there is nothing to choose, so it is selected at once:
        // [B] selects B, while [B, C] or an empty list opens the picker.
        const [only, ...more] = switchableProfiles(profiles, profileId);
        if (only && more.length === 0) return model.selectProfile(only.id);
        return openProfilePicker(model);
      }
      case "retry":
      case "newConversation": {
        if (!card || again.retryText === undefined || usedCards.has(card)) return;
        // Marked before the call, so that a second click while the model is still answering is
        // turned away above.
        usedCards.add(card);
        again.onSpent?.(true);
        const options = action === "newConversation" ? { newConversation: true as const } : {};
        return void model.retry(card.runId, again.retryText, options).then((sent) => {
          if (sent) return;
          usedCards.delete(card); // it was refused: the way on must stay open
          again.onSpent?.(false);
        });
      }
    }
  }

  return (
    <Button
      size="sm"
      kind={action === "loginAgain" ? "primary" : "secondary"}
      disabled={again.spent && (action === "retry" || action === "newConversation")}
      onClick={act}
    >
      {t(`ui.chat.errorAction.${action}`)}
    </Button>
  );
}

interface AccountSwitchedNoteProps {
  readonly model: ChatModel;
  readonly card: FailedCard;
  readonly text: string;
  readonly profile: string;
}

/** After the account was changed from this card: the message can go to the new one. */
function AccountSwitchedNote({ model, card, text, profile }: AccountSwitchedNoteProps) {
  const t = useT();
  const [sent, setSent] = useState(false);
  const resend = () => {
    // ErrorAction may have sent this card's message already; `sent` knows only about this button.
    if (usedCards.has(card)) return;
    usedCards.add(card);
    setSent(true);
    void model.send(text).then((went) => {
      if (went) return;
      usedCards.delete(card);
      setSent(false);
    });
  };
  return (
    <>
      <p className="caption" data-account-switched>
        {t("ui.chat.errorAction.switched", { profile })}
      </p>
      <Button size="sm" kind="primary" disabled={sent} onClick={resend}>
        {t("ui.chat.errorAction.resend")}
      </Button>
    </>
  );
}

export interface RunErrorCardProps {
  readonly card: FailedCard;
  readonly model: ChatModel;
}

/** What can be done about a failed run. A merge is repeated by the program itself. */
export function RunErrorCard({ card, model }: RunErrorCardProps) {
  return card.merge ? null : <ErrorActions card={card} model={model} />;
}

function ErrorActions({ card, model }: RunErrorCardProps) {
  const t = useT();
  // Starts from the set, as this component can be mounted anew while the card object lives on: a
  // used card then keeps its retry buttons disabled.
  const [spent, setSpent] = useState(() => usedCards.has(card));
  const state = useFields(
    model.store,
    "cards",
    "profiles",
    "profileId",
    "activeRunId",
    "readOnly",
    "switched",
  );
  const { cards, profiles, profileId, switched } = state;
  const error = card.kind === "error" ? card : undefined;
  const chosen = profiles.find(({ id }) => id === profileId);
  // Nothing may be sent during a run or in a read-only chat; both texts below are then undefined,
  // which hides the buttons that send.
  const canSend = state.activeRunId === undefined && !state.readOnly;

  // Without `error` the card is a rateLimited one, a limit by its kind. The detail
  // profile_duplicate counts too, whatever the category, so that another account can be offered.
  const isLimit = !error || error.category === "quota" || error.detail === "profile_duplicate";
  // Holds only while the account chosen from this card is still the current one; a later change to
  // a third account takes the resend button away again.
  const wasSwitched = isLimit && switched?.to === profileId && switched?.cardId === card.id;
  const resendText = wasSwitched && canSend ? resendTextOf(cards, card.id) : undefined;
  const retryText = error && canSend ? retryTextOf(cards, card.id) : undefined;

  const base = error ? errorCardActions(error) : [];
  const offersSwitch =
    isLimit && !wasSwitched && switchableProfiles(profiles, profileId).length > 0;

  const signature =
    error && errorSignature({ kind: "chat", category: error.category, detail: error.detail });
  const kind = signature === undefined ? "other" : errorClass(signature);
  const isLatest = cards.findLast((other) => other.kind === "error")?.id === card.id;
  // Only the last error card escalates, and only where a retry was on offer: at once for the class
  // no_retry, otherwise when the same error counts 2 or more.
  const escalates =
    isLatest &&
    base.includes("retry") &&
    (kind === "no_retry" || sameErrorCount(cards, card.id) >= 2);

  // The account named by the error is judged first; the chosen one stands in if that is not in the
  // list.
  const account = profiles.find(({ id }) => id === error?.profileId) ?? chosen;
  // With `relogin` set, an account needs a login even if its loginState still says logged_in.
  // Accounts of mode apiKey are left out.
  const needsLogin =
    error?.category === "auth" &&
    account !== undefined &&
    account.mode !== "apiKey" &&
    (account.relogin === true || account.loginState !== "logged_in");
  // Both sending actions fall away together. If a login is needed, a base of loginAgain and retry
  // leaves only loginAgain.
  const retries = retryText !== undefined && kind !== "no_retry" && !needsLogin;
  const shown = [...base, ...(offersSwitch ? (["switchAccount"] as const) : [])].filter(
    (action) => retries || (action !== "retry" && action !== "newConversation"),
  );

  // Escalation alone still keeps the card, for its notice and the diagnostics.
  if (shown.length === 0 && resendText === undefined && !escalates) return null;
  return (
    <>
      {escalates && <p data-notice-escalated>{t(ESCALATION_KEYS[kind])}</p>}
      <div className="row row-wrap" data-error-actions>
        {resendText !== undefined && chosen && (
          <AccountSwitchedNote
            model={model}
            card={card}
            text={resendText}
            profile={profileLabel(chosen, t)}
          />
        )}
        {shown.map((action) => (
          <ErrorAction
            key={action}
            action={action}
            model={model}
            card={error}
            retryText={retryText}
            spent={spent}
            onSpent={setSpent}
          />
        ))}
        {escalates && <DiagnosticsActions projectId={model.projectId} />}
      </div>
      {escalates && <Details labelKey="ui.notice.details">{signature}</Details>}
    </>
  );
}
