/*
 * Stacks the queue, a waiting plan, open requests, the message box and the reason for a refusal.
 * Requests and the message box take turns: useAskingRun picks the run whose requests count here,
 * and while one of them is pending the box gives way to it. The state comes from two stores, the
 * chat's and the approvals', and what the user does goes back through the model. Hints and Refusal
 * read their own fields, so Composer itself needn't follow errors or hints.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import { BlockedByNote } from "../../../accounts/blocked-by-note.tsx";
import { GooglePlanNotice } from "../../../accounts/google-plan-notice.tsx";
import { needsGooglePlanConsent, profileLabel } from "../../../accounts/profile-facts.ts";
import { useFields, useStore } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import { IconButton } from "../../../kit/button.tsx";
import { formatDateTime } from "../../../kit/date-time.ts";
import { ErrorLine } from "../../../kit/text.tsx";
import { ApprovalArea } from "../../approvals/approval-area.tsx";
import { firstPendingRequest } from "../../approvals/approvals-state.ts";
import type { ChatModel } from "../chat-model.ts";
import { switchableProfiles } from "../run/error-recovery.ts";
import { ErrorAction } from "../run/run-error-card.tsx";
import { MessageBox } from "./message-box.tsx";
import { chatPlanOf, PlanCard } from "./plan-card.tsx";
import { QueueList } from "./queue-list.tsx";

export interface ComposerProps {
  readonly model: ChatModel;
  readonly locale: string;
  /**
   * When true the plan card is left out here, whatever the stores hold.
   */
  readonly planInPane?: boolean;
}

/** Everything that the user says to the AI: messages, answers, permissions. */
export function Composer({ model, locale, planInPane }: ComposerProps) {
  const t = useT();
  const chat = useFields(
    model.store,
    "profiles",
    "profileId",
    "g1Blocked",
    "activeRunId",
    "waiting",
    "planReady",
  );
  const approvals = useStore(model.approvals.store);
  const runId = useAskingRun(model);
  // An undefined run means two things: in the project's own chat, requests of any run; in a task's
  // chat, that there is no run to ask. Without the first test a task at rest would take the
  // requests of others for its own and hide its message box.
  const isAsking =
    (model.taskId === undefined || runId !== undefined) &&
    firstPendingRequest(approvals, runId) !== undefined;

  const profile = chat.profiles.find(({ id }) => id === chat.profileId);
  // The block counts only for the account it names, so choosing another account lifts it without
  // clearing g1Blocked.
  const needsConsent =
    profile !== undefined && (needsGooglePlanConsent(profile) || chat.g1Blocked === profile.id);
  // During a run the plan comes from that run's approval items; otherwise it is planReady, unless
  // a message is waiting.
  const plan = planInPane ? undefined : chatPlanOf(chat, approvals);

  // The key on the message box makes React build a new one when scrollKey changes, so that the
  // highlight, the closed suggestions and a send under way don't carry over.
  return (
    <div className="composer">
      <QueueList model={model} />
      {plan && <PlanCard plan={plan} model={model} />}
      {(model.taskId === undefined || runId !== undefined) && (
        <ApprovalArea queue={model.approvals} runId={runId} />
      )}
      {isAsking && chat.activeRunId !== undefined && (
        <div className="approval-stop">
          <IconButton
            kind="danger"
            icon="stop"
            aria-label={t("ui.chat.stop")}
            onClick={() => void model.stop()}
            data-chat-panel-stop
          />
        </div>
      )}
      {!isAsking && (
        <>
          <MessageBox
            key={model.scrollKey}
            model={model}
            locale={locale}
            needsConsent={needsConsent}
          />
          <Hints model={model} profile={profile} locale={locale} needsConsent={needsConsent} />
        </>
      )}
      {profile && needsConsent && (
        <GooglePlanNotice profile={profile} onAgree={() => void model.agreeG1()} />
      )}
      <Refusal model={model} />
    </div>
  );
}

/**
 * The run whose requests the chat shows: the one that asks, of its own and its teams'. Without one
 * the project's own chat shows them all.
 */
function useAskingRun(model: ChatModel): string | undefined {
  // The value of cards isn't used. Naming it runs this hook again when the cards change, so that
  // teamRunIds is asked anew.
  const { activeRunId } = useFields(model.store, "activeRunId", "cards");
  const state = useStore(model.approvals.store);
  if (model.taskId === undefined) return undefined;
  const runs = [...(activeRunId === undefined ? [] : [activeRunId]), ...model.teamRunIds()];
  // The chat's own run stands first, so its request goes before those of its teams. With own run A
  // and teams B and C, where only B and C ask, the answer is B; when nobody asks it is A, or
  // undefined without an active run.
  return runs.find((runId) => firstPendingRequest(state, runId)) ?? activeRunId;
}

interface HintsProps {
  readonly model: ChatModel;
  readonly profile?: ProfileView;
  readonly locale: string;
  readonly needsConsent: boolean;
}

function Hints({ model, profile, locale, needsConsent }: HintsProps) {
  const t = useT();
  // The line about a missing account waits for loaded, since before that a missing profile says
  // nothing yet.
  const { planner, loaded } = useFields(model.store, "planner", "loaded");
  const special = planner ? `ui.chat.plannerHint.${planner}` : "ui.chat.composerHint";
  return (
    <div className="caption muted">
      <p data-composer-hint>
        {t("ui.composer.hint")} {t(special)}
      </p>
      {loaded && !profile && !needsConsent && <p data-send-caption>{t("ui.composer.noAccount")}</p>}
      {profile && <ProfileHint model={model} profile={profile} locale={locale} />}
    </div>
  );
}

/** What is worth knowing about the account that the message goes to. */
function ProfileHint({ model, profile, locale }: Required<Omit<HintsProps, "needsConsent">>) {
  const t = useT();
  const { leadProfileId, switched, cards } = useFields(
    model.store,
    "leadProfileId",
    "switched",
    "cards",
  );
  // The quota goes first and returns, so the hint about a different account doesn't show beside
  // it. A quota without an end gets a text that names no time.
  if (profile.quota) {
    const { until } = profile.quota;
    return (
      <p data-profile-hint data-profile-quota-hint>
        {until === undefined
          ? t("ui.chat.profileQuotaHintUnknown")
          : t("ui.chat.profileQuotaHint", { time: formatDateTime(until, locale) })}
      </p>
    );
  }
  const differs = leadProfileId !== undefined && leadProfileId !== profile.id;
  // With lead account A, chosen account B and some cards the hint shows. It stays away in an empty
  // chat, and once switched already names B as its target.
  if (cards.length === 0 || !differs || switched?.to === profile.id) return null;
  return <p data-profile-hint>{t("ui.chat.profileHint", { profile: profileLabel(profile, t) })}</p>;
}

/** Why the last message or action was refused. */
function Refusal({ model }: { readonly model: ChatModel }) {
  const { errorKey, errorDetail, errorBy, profiles, profileId } = useFields(
    model.store,
    "errorKey",
    "errorDetail",
    "errorBy",
    "profiles",
    "profileId",
  );
  // The detail shows only together with an error key, while errorBy brings its own note. That note
  // offers to switch accounts only if there is one to switch to.
  return (
    <>
      <ErrorLine errorKey={errorKey} />
      {errorKey && errorDetail && (
        <p className="mono" data-error-detail>
          {errorDetail}
        </p>
      )}
      {errorBy && (
        <BlockedByNote profiles={profiles} by={errorBy}>
          {switchableProfiles(profiles, profileId).length > 0 && (
            <ErrorAction action="switchAccount" model={model} />
          )}
        </BlockedByNote>
      )}
    </>
  );
}
