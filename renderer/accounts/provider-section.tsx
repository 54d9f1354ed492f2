/*
 * Renders the card of one provider: a header with the lead controls, the form for a new account,
 * the account rows and a footer for the early opening of the five hours. It narrows the shared
 * state to the provider's own accounts and hands that list to the rows and the add form, which
 * compare accounts with each other. Changes go out through the model and come back as new state;
 * only whether the add form is open is kept here. The wake text is worked out before rendering
 * because it also decides whether the footer appears.
 */
import type { WakeView } from "@app/shared/ipc/accounts";
import type { ProviderId } from "@app/shared/runs/run-events";
import { useState } from "react";
import type { Translator } from "../foundation/translator.ts";
import { Button } from "../kit/button.tsx";
import { Card, Pill } from "../kit/card.tsx";
import { formatDateTime } from "../kit/date-time.ts";
import { Mark } from "../kit/mark.tsx";
import { SectionTitle, Text } from "../kit/text.tsx";
import type { AccountsModel, AccountsState } from "./accounts-model.ts";
import { AddAccountForm } from "./add-account-form.tsx";
import { isProfileReady } from "./profile-facts.ts";
import { ProfileRow } from "./profile-row.tsx";
import type { LocalText } from "./usage-lines.ts";
import { isWakeEnabled, wakeSlotOf, wakeTimesOf } from "./wake-slots.ts";

export interface ProviderSectionProps {
  readonly model: AccountsModel;
  readonly state: AccountsState;
  readonly provider: ProviderId;
  /**
   * Whether this provider leads is decided by the caller; the button below only asks the model to
   * change it.
   */
  readonly lead: boolean;
  readonly logo?: string;
  readonly text: LocalText;
}

/** One AI: its accounts, and whether it leads. */
export function ProviderSection(props: ProviderSectionProps) {
  const { model, state, provider, lead, logo, text } = props;
  const { t } = text;
  const { wake, forgetting, loginMissing } = state;
  const [adding, setAdding] = useState(false);
  const profiles = state.profiles.filter((profile) => profile.provider === provider);
  // Google lets one account of a plan work on a computer: there is nothing to choose between.
  const switchable = provider !== "antigravity";
  // One ready account is enough for the provider to be offered as lead.
  const ready = profiles.some(isProfileReady);
  // Falsy for a provider without switching, before `wake` has arrived, or when `wakeText` has
  // nothing to say. Since `canWake` builds on it, `WakeLine` can require both `wake` and `words`.
  const wakeWords = switchable && wake && wakeText(provider, wake, text);
  // Without an account that can work there is nothing to open early, or to switch off.
  const canWake = wakeWords && (ready || wakeTimesOf(wake, provider).length > 0);
  // The "none" text waits for `state.loaded`, so an empty list during loading is not taken for a
  // lack of accounts. The add button hides while its form is open.
  return (
    <div data-section={provider} className="provider-section">
      <Card className="stack">
        <header className="provider-head">
          <Mark src={logo} fallback={t(`ui.provider.${provider}`).slice(0, 1)} />
          <div className="grow provider-words">
            <div className="row">
              <SectionTitle textKey={`ui.provider.${provider}`} />
              {switchable && lead && <Pill tone="selected">{t("ui.rail.account.lead")}</Pill>}
            </div>
            <p className="caption muted">
              {t(`ui.accounts.terms.${provider}`)} {!switchable && t("ui.accounts.googleNoSwitch")}
              {switchable && profiles.length > 1 && t("ui.accounts.useHint")}
            </p>
          </div>
          <div className="row row-wrap">
            {switchable && !lead && ready && (
              <Button onClick={() => void model.makeLead(provider)}>
                {t("ui.rail.account.makeLead")}
              </Button>
            )}
            {!adding && (
              <Button icon="add" onClick={() => setAdding(true)}>
                {t("ui.accounts.add")}
              </Button>
            )}
          </div>
        </header>
        {adding && (
          <AddAccountForm
            model={model}
            provider={provider}
            section={profiles}
            onDone={() => setAdding(false)}
          />
        )}
        {state.loaded && profiles.length === 0 && <Text textKey="ui.accounts.none" muted />}
        {profiles.length > 0 && (
          <ul className="accounts">
            {profiles.map((profile) => (
              <ProfileRow
                key={profile.id}
                model={model}
                profile={profile}
                section={profiles}
                forgetting={forgetting === profile.id}
                loginMissing={loginMissing === profile.id}
                wakeSlot={wakeSlotOf(profile, profiles, wake)}
                text={text}
              />
            ))}
          </ul>
        )}
        {canWake && (
          <WakeLine model={model} provider={provider} wake={wake} t={t} words={wakeWords} />
        )}
      </Card>
    </div>
  );
}

interface WakeLineProps {
  readonly model: AccountsModel;
  readonly provider: ProviderId;
  readonly wake: WakeView;
  readonly t: Translator;
  readonly words: string;
}

/** When the five hours are opened early; nothing where no such thing is planned. */
function wakeText(provider: ProviderId, wake: WakeView, { t, locale }: LocalText) {
  // Checked first, so a switched-off provider still gets words and, with them, the footer that
  // holds the button to switch it on again.
  if (!isWakeEnabled(wake, provider)) return t("ui.accounts.wake.off");
  const times = wakeTimesOf(wake, provider);
  // Known times win over a pending one; two of them end up in a single line, separated by a comma.
  if (times.length > 0) return t("ui.accounts.wake.line", { times: times.join(", ") });
  // Enabled, but with neither times nor a pending moment: undefined removes the whole footer,
  // switch included.
  if (wake.pendingAt === undefined) return undefined;
  return t("ui.accounts.wake.pendingAt", { time: formatDateTime(wake.pendingAt, locale) });
}

/** Whether the provider's five hours are opened early in the morning. */
function WakeLine({ model, provider, wake, t, words }: WakeLineProps) {
  // One value drives the pressed look, the button's text and the request: while enabled the button
  // reads "turnOff" and sends false.
  const enabled = isWakeEnabled(wake, provider);
  return (
    <footer className="wake-line">
      <div className="grow caption soft">
        <p data-wake-text>{words}</p>
        {provider === "claude" && (
          <p className="muted" data-wake-cleanup>
            {t("ui.accounts.wake.claudeCleanup")}
          </p>
        )}
      </div>
      <Button
        size="sm"
        pressed={enabled}
        data-wake-switch={provider}
        onClick={() => void model.setWakeEnabled(provider, !enabled)}
      >
        {t(`ui.accounts.wake.${enabled ? "turnOff" : "turnOn"}`)}
      </Button>
    </footer>
  );
}
