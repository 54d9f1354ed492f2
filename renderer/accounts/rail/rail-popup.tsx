/*
 * Draws the popup of one provider: its accounts with their quota and usage, and the buttons to
 * lead, pick, sign in or manage. What it shows comes from the logo view that railState built, and
 * what is pressed goes to the rail model through leave, which moves the focus out before the popup
 * disappears. Each row decides between two cards: one for an account that can work, and one that
 * says why it can't.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import { useEffect, useRef, type ReactNode } from "react";
import { Button } from "../../kit/button.tsx";
import { Pill } from "../../kit/card.tsx";
import { classNames } from "../../kit/class-names.ts";
import { Icon } from "../../kit/icon.tsx";
import { isProfileReady, profileLabel, profileLabelOf, workingProfile } from "../profile-facts.ts";
import type { RailAccountsModel, RailAccountsState } from "./rail-model.ts";
import type { RailAnchor } from "./rail-popup-model.ts";
import { notReadyText, type RailLogoView } from "./rail-state.ts";
import { QuotaLine, UsageBlock } from "../usage-block.tsx";
import type { LocalText } from "../usage-lines.ts";
import { wakeSlotOf, wakeSlotText } from "../wake-slots.ts";

/**
 * For a popup that was opened without a measured place.
 */
const WITHOUT_ANCHOR: RailAnchor = { left: 288, bottom: 16 };

export interface RailPopupProps {
  readonly model: RailAccountsModel;
  readonly logo: RailLogoView;
  readonly wake: RailAccountsState["wake"];
  readonly pinned: boolean;
  readonly anchor?: RailAnchor;
  readonly text: LocalText;
  readonly onManage: () => void;
}

/** A provider's accounts, what they have left, and which of them works. */
export function RailPopup({
  model,
  logo,
  wake,
  pinned,
  anchor = WITHOUT_ANCHOR,
  text,
  onManage,
}: RailPopupProps) {
  const { provider, profiles, ready, lead } = logo;
  const { t } = text;
  const box = useRef<HTMLDivElement>(null);
  // A popup opened by pointer or Tab leaves the focus where it is. When a press then pins it,
  // pinned turns true and the effect moves the focus in.
  useEffect(() => {
    if (pinned) box.current?.focus(); // so that the next Tab goes to the first control in it
  }, [pinned]);

  /** What is pressed here goes away with the popup: the focus goes back to the sign first. */
  const leave = (then: () => unknown) => {
    // Relies on the popup lying in the same wrapper as its sign; the parent's first match is then
    // this provider's button.
    const sign = box.current?.parentElement?.querySelector<HTMLElement>("[data-rail-logo]");
    // Has to come before the action. Focusing the sign can open the popup again through the sign's
    // own focus handler, and the action that follows closes it; the other way round it could stay
    // open. Without this step the focus would be lost together with the removed button.
    sign?.focus();
    void then();
  };

  // The height is limited so that 16 pixels stay free at the top: with bottom at 102 in a window
  // 800 high, the popup gets at most 800 - 118 = 682. Picking the account already in use by the
  // leading provider just closes the popup and sends no request; if the provider does not lead,
  // the same press still goes to pick, which makes it lead.
  return (
    // Escape closes it by the page's own listener, which hears the key after this one.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <div
      ref={box}
      role="dialog"
      aria-label={t(`ui.provider.${provider}`)}
      tabIndex={-1}
      className="popover rail-popup"
      style={{ ...anchor, maxHeight: `calc(100vh - ${anchor.bottom + 16}px)` }}
      data-rail-popup={provider}
      onKeyDown={({ key }) => key === "Escape" && leave(() => {})}
      onPointerEnter={({ pointerType }) => pointerType === "mouse" && model.pointerEnterPopup()}
      onPointerLeave={({ pointerType }) => pointerType === "mouse" && model.pointerLeave()}
    >
      <div className="row">
        <p className="label strong grow">{t(`ui.provider.${provider}`)}</p>
        {lead && (
          <span title={t("ui.rail.account.leadHint")}>
            <Pill tone="selected">{t("ui.rail.account.lead")}</Pill>
          </span>
        )}
        {ready && !lead && (
          <Button size="sm" onClick={() => leave(() => model.makeLead(provider))}>
            {t("ui.rail.account.makeLead")}
          </Button>
        )}
      </div>
      {profiles.length === 0 && <p className="caption muted">{t("ui.accounts.none")}</p>}
      <div className="rail-accounts" data-account-list>
        {profiles.map((profile) => (
          <RailProfileRow
            key={profile.id}
            profile={profile}
            siblings={profiles}
            wake={wake}
            text={text}
            onPick={() =>
              leave(() => (profile.inUse && lead ? model.close() : model.pick(profile.id)))
            }
            onLogin={() => leave(() => model.login(profile.id))}
          />
        ))}
      </div>
      <Button size="sm" kind="ghost" icon="accounts" onClick={() => leave(onManage)}>
        {t("ui.rail.account.manage")}
      </Button>
    </div>
  );
}

interface RailProfileRowProps {
  readonly profile: ProfileView;
  /**
   * All accounts of the provider, this one included; needed to find which one works, to name the
   * account that blocks this one, and to work out the wake slot.
   */
  readonly siblings: readonly ProfileView[];
  readonly wake: RailAccountsState["wake"];
  readonly text: LocalText;
  readonly onPick: () => void;
  readonly onLogin: () => void;
}

/**
 * A row does not call the model itself; both its actions come ready wrapped in leave.
 */
function RailProfileRow({ profile, siblings, wake, text, onPick, onLogin }: RailProfileRowProps) {
  const { t } = text;
  const label = profileLabel(profile, t);
  // The model's pick ignores this provider too, so a button here would do nothing.
  const switchable = profile.provider !== "antigravity";
  // At most one row is marked, and none where accounts can't be switched.
  const works = switchable && workingProfile(siblings)?.id === profile.id;
  // An account that can't work gets no pick button and no usage. A block by another account is
  // explained before any sign-in state, and its button offers a different sign-in. With an API key
  // there is nothing to sign in to, so that button is left out.
  if (!isProfileReady(profile))
    return (
      <AccountCard id={profile.id} works={works}>
        <p className="label one-line" title={label}>
          {label}
        </p>
        {profile.blocked ? (
          <p className="caption soft" data-profile-blocked>
            {t("ui.accounts.blocked", {
              label: profileLabelOf(siblings, profile.blocked.by, t) ?? "",
            })}
          </p>
        ) : (
          <p className="caption soft">{notReadyText(profile, t)}</p>
        )}
        {profile.mode !== "apiKey" && (
          <div>
            <Button kind={profile.blocked ? "secondary" : "primary"} size="sm" onClick={onLogin}>
              {t(profile.blocked ? "ui.accounts.loginOther" : "ui.accounts.login")}
            </Button>
          </div>
        )}
      </AccountCard>
    );

  // Without a slot for this account, the wake line is not drawn.
  const slot = wakeSlotOf(profile, siblings, wake);
  return (
    <AccountCard id={profile.id} works={works}>
      {switchable ? (
        <Button kind="rail" size="sm" title={label} onClick={onPick}>
          <span className="one-line">{label}</span>
          {works && (
            <span className="row push" data-in-use-badge>
              <Icon name="check" />
              {t("ui.accounts.inUse")}
            </span>
          )}
        </Button>
      ) : (
        <p className="label one-line" title={label}>
          {label}
        </p>
      )}
      <QuotaLine profile={profile} text={text} />
      <UsageBlock profile={profile} text={text} />
      {slot && (
        <p className="caption muted" data-profile-wake={slot.kind}>
          {wakeSlotText(slot, text)}
        </p>
      )}
      {!switchable && <p className="caption muted">{t("ui.accounts.googleNoSwitch")}</p>}
    </AccountCard>
  );
}

interface AccountCardProps {
  readonly id: string;
  readonly works: boolean;
  readonly children: ReactNode;
}

function AccountCard({ id, works, children }: AccountCardProps) {
  // The || undefined makes React leave the attributes out. A plain false would be written as the
  // text "false", and a selector for data-in-use would match every card.
  return (
    <div
      className={classNames("rail-account", works && "is-used")}
      aria-current={works || undefined}
      data-account-card={id}
      data-in-use={works || undefined}
    >
      {children}
    </div>
  );
}
