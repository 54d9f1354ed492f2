/*
 * Renders one account as a list item: its facts on one side, its actions on the other, and below
 * them whichever notice, form or confirmation applies. The actions either call the accounts model
 * directly or open a form by setting the row's local form state. The request to forget an account
 * is different: it goes to the model and comes back as the `forgetting` prop. Whether an account
 * is blocked, ready or working is judged with the shared profile helpers, partly by comparing it
 * with the rest of its section.
 */
import type { LoginState, ProfileView } from "@app/shared/ipc/accounts";
import { useState } from "react";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { Pill, type PillProps } from "../kit/card.tsx";
import { ConfirmBox } from "../kit/confirm-box.tsx";
import { formatDateTime } from "../kit/date-time.ts";
import { Details } from "../kit/details.tsx";
import { InPlace } from "../kit/in-place.tsx";
import { Text } from "../kit/text.tsx";
import { HelpButton } from "../notices/recovery-notice.tsx";
import { modelChoicesOf, profileModelLabel } from "./profile-choice.ts";
import type { AccountsModel } from "./accounts-model.ts";
import { GooglePlanNotice } from "./google-plan-notice.tsx";
import {
  isBuiltIn,
  isProfileReady,
  needsGooglePlanConsent,
  profileLabel,
  profileLabelOf,
  workingProfile,
} from "./profile-facts.ts";
import { KeyForm, ModelForm, RenameForm } from "./profile-forms.tsx";
import { QuotaLine, UsageBlock } from "./usage-block.tsx";
import type { LocalText } from "./usage-lines.ts";
import { wakeSlotText, type WakeSlotState } from "./wake-slots.ts";

/**
 * Tones for accounts that sign in. `LoginPill` overrides the one for "logged_in" when the account
 * is blocked.
 */
const LOGIN_TONES: Readonly<Record<LoginState, PillProps["tone"]>> = {
  logged_in: "ok",
  logged_out: "bad",
  unknown: "neutral",
};

/**
 * One value for the whole row, so opening a form replaces the one that was open; undefined means
 * none.
 */
type RowForm = "rename" | "model" | "key";

export interface ProfileRowProps {
  readonly model: AccountsModel;
  readonly profile: ProfileView;
  /** The accounts of the same AI, this one included. */
  readonly section: readonly ProfileView[];
  /**
   * True while the model is asking about this very account; the confirm box then shows and its
   * answer goes back to the model.
   */
  readonly forgetting: boolean;
  /**
   * Shows the hint about the missing command line tool, but only as long as the account is not
   * ready.
   */
  readonly loginMissing: boolean;
  readonly wakeSlot?: WakeSlotState;
  readonly text: LocalText;
}

export function ProfileRow(props: ProfileRowProps) {
  const { model, profile, forgetting, text } = props;
  const { t, locale } = text;
  const { id, mode, hasApiKey, blocked, g1AgreedAt } = profile;
  const [form, setForm] = useState<RowForm>();
  const label = profileLabel(profile, t);
  const close = () => setForm(undefined);
  // Rename and model forms need an unblocked account, even if `form` still names one of them. The
  // key part depends on the mode instead: an account without a key shows a key form that can't be
  // cancelled, while one with a key shows it on request. The confirm text also differs by mode, as
  // forgetting a key account has its own wording.
  return (
    <li className="account" data-profile={id}>
      <div className="account-top">
        <ProfileFacts {...props} />
        <ProfileActions {...props} onOpen={setForm} />
      </div>
      {needsGooglePlanConsent(profile) && (
        <GooglePlanNotice profile={profile} onAgree={() => void model.agreeG1(id)} />
      )}
      {!blocked && form === "rename" && (
        <RenameForm model={model} profile={profile} onDone={close} />
      )}
      {!blocked && form === "model" && <ModelForm model={model} profile={profile} onDone={close} />}
      {forgetting && (
        <InPlace>
          <ConfirmBox
            bodyKey={
              mode === "apiKey" ? "ui.accounts.forgetConfirmKey" : "ui.accounts.forgetConfirm"
            }
            vars={{ label }}
            confirmKey="ui.accounts.forget"
            danger
            onConfirm={() => void model.confirmForget()}
            onCancel={model.cancelForget}
          />
        </InPlace>
      )}
      {mode === "apiKey" && (
        <>
          {form === "key" && (
            <InPlace>
              <KeyForm model={model} profile={profile} onDone={close} />
            </InPlace>
          )}
          {!hasApiKey && <KeyForm model={model} profile={profile} />}
          <Text textKey="ui.accounts.apiKeyNote" caption muted />
        </>
      )}
      {g1AgreedAt !== undefined && (
        <Text
          textKey="ui.accounts.g1Agreed"
          vars={{ time: formatDateTime(g1AgreedAt, locale) }}
          caption
          muted
        />
      )}
    </li>
  );
}

/**
 * An account in apiKey mode is judged by whether a key is stored, and its `loginState` is ignored.
 */
function LoginPill({ profile }: { readonly profile: ProfileView }) {
  const t = useT();
  const { mode, hasApiKey, loginState, blocked } = profile;
  if (mode === "apiKey")
    return (
      <Pill tone={hasApiKey ? "ok" : "bad"}>
        {t(`ui.accounts.key.${hasApiKey ? "stored" : "missing"}`)}
      </Pill>
    );
  // A blocked account that is logged in turns "warn" instead of "ok", since its login works but
  // belongs to another account. Blocked and logged out stays "bad".
  const tone = blocked && loginState === "logged_in" ? "warn" : LOGIN_TONES[loginState];
  return <Pill tone={tone}>{t(`ui.accounts.login.${loginState}`)}</Pill>;
}

function ProfileFacts({ profile, section, loginMissing, wakeSlot, text }: ProfileRowProps) {
  const { t } = text;
  const { id, mode, email, blocked, quota, usage } = profile;
  // The reverse of `blocked.by`: the accounts that are blocked because this one holds their login.
  // If B and C are blocked by A, the row of A names both, and their own rows name A.
  const same = section.filter((other) => other.blocked?.by === id);
  return (
    <div className="account-facts">
      <div className="row row-wrap">
        <p className="label strong account-name">{profileLabel(profile, t)}</p>
        <Pill tone="neutral">{t(`ui.accounts.mode.${mode}`)}</Pill>
        <LoginPill profile={profile} />
        {quota && !blocked && <Pill tone="warn">{t("ui.accounts.quota.badge")}</Pill>}
      </div>
      {email && (
        <p className="caption soft account-email" data-profile-email>
          {t("ui.accounts.email", { email })}
        </p>
      )}
      {blocked && (
        <div className="caption">
          <p className="attention" data-profile-blocked>
            {t("ui.accounts.blocked", { label: profileLabelOf(section, blocked.by, t) ?? "" })}
          </p>
          <p className="soft">{t("ui.accounts.blockedHint")}</p>
        </div>
      )}
      {same.length > 0 && (
        <p className="caption soft" data-profile-duplicate-kept>
          {t("ui.accounts.duplicateKept", {
            labels: same.map((other) => profileLabel(other, t)).join(", "),
          })}
        </p>
      )}
      {!blocked && (
        <>
          <p className="caption soft">{modelText(profile, text)}</p>
          <QuotaLine profile={profile} text={text} />
          {usage && <UsageBlock profile={profile} text={text} />}
          {wakeSlot && <WakeRow slot={wakeSlot} text={text} />}
        </>
      )}
      {loginMissing && !isProfileReady(profile) && (
        <div className="confirm" role="alert" data-login-missing>
          <p>
            {t("setup.fix.login.cli_missing")} {t("ui.accounts.cliMissing.step")}
          </p>
          <HelpButton way="openHealth" />
        </div>
      )}
      <Details>{id}</Details>
    </div>
  );
}

/**
 * The chosen model comes first, then the one reported in `modelInfo`; the default text is left for
 * an account with neither.
 */
function modelText(profile: ProfileView, { t }: LocalText): string {
  const model = profileModelLabel(profile, modelChoicesOf(profile));
  return model ? t("ui.accounts.model.current", { model }) : t("ui.accounts.model.default");
}

/** When the account's five hours are opened early, and why they could not be. */
function WakeRow({ slot, text }: { readonly slot: WakeSlotState; readonly text: LocalText }) {
  // Only a slot of kind "at" whose state is "failed" has its error shown; in other cases the row
  // is just the slot text.
  const failure = slot.kind === "at" && slot.state === "failed" ? slot.errorKey : undefined;
  return (
    <p className="caption muted" data-wake-row={slot.kind}>
      {wakeSlotText(slot, text)}
      {failure && (
        <span className="attention" data-wake-error={failure}>
          {` · ${text.t(`ui.accounts.wake.error.${failure}`)}`}
        </span>
      )}
    </p>
  );
}

interface ProfileActionsProps extends ProfileRowProps {
  readonly onOpen: (form: RowForm) => void;
}

/**
 * A blocked account is not ready even when logged in, so it passes too and can sign in with
 * another login. Key accounts have no login to offer.
 */
const canSignIn = (profile: ProfileView): boolean =>
  profile.mode !== "apiKey" && !isProfileReady(profile);

function ProfileActions({ model, profile, section, onOpen }: ProfileActionsProps) {
  const t = useT();
  const { id, provider, hasApiKey, blocked } = profile;
  const switchable = provider !== "antigravity";
  // The working account need not be the one marked in use. If A is in use but blocked and B is
  // ready, B gets the "in use" pill. An unblocked account in use keeps the pill even when logged
  // out.
  const works = workingProfile(section)?.id === id;
  // The primary sign-in button goes to the first unblocked account in the section that can sign
  // in. With A ready, B blocked and C logged out, C gets it and B stays secondary. Blocked
  // accounts lose rename, model and key changes but can still be forgotten, unless they are built
  // in.
  return (
    <div className="account-actions">
      {canSignIn(profile) && (
        <Button
          // Of several, one stands out.
          kind={
            section.find((p) => canSignIn(p) && !p.blocked)?.id === id ? "primary" : "secondary"
          }
          size="sm"
          onClick={() => void model.login(id)}
        >
          {t(blocked ? "ui.accounts.loginOther" : "ui.accounts.login")}
        </Button>
      )}
      {switchable && works && <Pill tone="selected">{t("ui.accounts.inUse")}</Pill>}
      {switchable && !works && isProfileReady(profile) && (
        <Button size="sm" onClick={() => void model.setInUse(id)}>
          {t("ui.accounts.useThis")}
        </Button>
      )}
      {!blocked && (
        <>
          <Button kind="ghost" size="sm" icon="rename" onClick={() => onOpen("rename")}>
            {t("ui.accounts.rename")}
          </Button>
          <Button kind="ghost" size="sm" onClick={() => onOpen("model")}>
            {t("ui.accounts.model.change")}
          </Button>
          {hasApiKey && (
            <Button kind="ghost" size="sm" onClick={() => onOpen("key")}>
              {t("ui.accounts.keyChange")}
            </Button>
          )}
        </>
      )}
      {!isBuiltIn(profile) && (
        <Button
          kind="danger"
          size="sm"
          icon="remove"
          className="is-quiet"
          onClick={() => model.askForget(id)}
        >
          {t("ui.accounts.forget")}
        </Button>
      )}
    </div>
  );
}
