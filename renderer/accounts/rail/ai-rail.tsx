/*
 * Draws the AI part of the rail: a row of provider signs, at most one popup under its own sign,
 * and in the wide rail a line for the account that works now. The container takes the model for
 * the bridge, and the component beneath reads its store and derives the view through railState on
 * each render. Presses, pointer moves and focus go back to the model as calls, together with the
 * place and route for the popup. Nothing here loads the list or attaches the page listeners, so
 * until a first list arrives the rail shows nothing, or just the error.
 */
import type { BrandInfo } from "@app/shared/ipc/app";
import { useRef, type ReactNode } from "react";
import { useModel } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { useStore } from "../../foundation/store.ts";
import { useT } from "../../foundation/text.tsx";
import { Button, IconButton } from "../../kit/button.tsx";
import { Icon } from "../../kit/icon.tsx";
import { Mark } from "../../kit/mark.tsx";
import { ErrorLine } from "../../kit/text.tsx";
import { openAccounts } from "../../navigation/ways.ts";
import { HelpButton } from "../../notices/recovery-notice.tsx";
import type { Route } from "../../navigation/routes.ts";
import { profileLabel } from "../profile-facts.ts";
import { getRailAccountsModel, type RailAccountsModel } from "./rail-model.ts";
import type { RailAnchor } from "./rail-popup-model.ts";
import { RailPopup } from "./rail-popup.tsx";
import { railState, type RailCurrent, type RailLogoView } from "./rail-state.ts";

/**
 * Indexed by provider for the sign's fallback, so a new provider needs an entry here.
 */
const FALLBACK_LETTERS = { claude: "C", codex: "X", antigravity: "A" } as const;
/**
 * In pixels. It serves both as the space beside a narrow sign and as the least distance from the
 * window's lower edge.
 */
const GAP = 8;

/** Over the signs of the wide rail, so that it hides none of them; beside the one of the narrow rail. */
function anchorOf(sign: Element, collapsed: boolean): RailAnchor {
  // The rectangle is measured from the top of the window but the popup is placed by its bottom,
  // hence the subtraction from innerHeight. In a window 800 high, a narrow sign ending at 796
  // gives max(8, 4) = 8, and a wide one starting at 700 gives 800 - 700 + 2 = 102, just above the
  // sign.
  const { left, right, top, bottom } = sign.getBoundingClientRect();
  return collapsed
    ? { left: right + GAP, bottom: Math.max(GAP, window.innerHeight - bottom) }
    : { left, bottom: window.innerHeight - top + 2 };
}

export interface AiRailContainerProps {
  readonly bridge: PageBridge;
  readonly brand: BrandInfo;
  readonly route: Route;
  readonly collapsed: boolean;
}

export function AiRailContainer({ bridge, brand, ...place }: AiRailContainerProps) {
  // The bridge is the dependency: another bridge means another model.
  const model = useModel(() => getRailAccountsModel(bridge), [bridge]);
  return <AiRail {...place} model={model} logos={brand.providerLogos} />;
}

export interface AiRailProps {
  readonly model: RailAccountsModel;
  readonly route: Route;
  readonly collapsed: boolean;
  readonly logos?: BrandInfo["providerLogos"];
  readonly locale?: string;
}

/** The AIs at the foot of the rail: who leads, which account works, and what is left of it. */
export function AiRail({ model, route, collapsed, logos, locale }: AiRailProps) {
  const t = useT();
  const { loaded, profiles, lead, wake, errorKey, popup } = useStore(model.store);
  // The lang attribute reads as an empty string when it is not set, so || is needed here for "vi"
  // to take over; ?? would let the empty string through.
  const text = { t, locale: locale ?? (document.documentElement.lang || "vi") };
  // Stands after the hooks, which must run in the same order on every render. Once a list has
  // loaded, an error is drawn above the signs and no longer replaces them.
  if (!loaded) return errorKey ? <RailError errorKey={errorKey} /> : null;

  const state = railState(profiles, lead, text);
  // A popup opened on another route is hidden here but stays in the store, so it shows again on
  // return unless something has closed it meanwhile. One without a route shows everywhere.
  const open = popup && (popup.route === undefined || popup.route === route) ? popup : undefined;
  // The narrow rail has room for the leading sign alone; when no provider leads, the row is empty.
  const shown = collapsed ? state.logos.filter((logo) => logo.lead) : state.logos;
  // React's onBlur bubbles, so one handler serves the signs, the popup and the account line. The
  // data-rail-ai mark is what the popup model looks for to tell inside from outside: without it, a
  // press within the popup would count as outside and close it before the click arrives.
  return (
    // Hears the focus leave any control inside.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <div
      role="group"
      aria-label={t("ui.rail.account.title")}
      className="ai-rail"
      data-rail-ai
      onBlur={({ relatedTarget }) => model.focusLeave(relatedTarget)}
    >
      {/* Above the signs, which must not move under the pointer when it comes or goes. */}
      {errorKey && <RailError errorKey={errorKey} />}
      {!collapsed && <p className="ai-caption">{t("ui.rail.ai.caption")}</p>}
      <div className="ai-row">
        {shown.map((logo) => (
          <RailLogo
            key={logo.provider}
            model={model}
            logo={logo}
            src={logos?.[logo.provider]}
            route={route}
            collapsed={collapsed}
          >
            {open?.provider === logo.provider && (
              <RailPopup
                model={model}
                logo={logo}
                wake={wake}
                pinned={open.pinned}
                anchor={open.anchor}
                text={text}
                onManage={() => {
                  // The popup is closed in the store before the page changes, or it would still be
                  // open for this route on the way back.
                  model.close();
                  openAccounts();
                }}
              />
            )}
          </RailLogo>
        ))}
      </div>
      {!collapsed &&
        (state.current ? (
          <CurrentAccount model={model} current={state.current} route={route} />
        ) : (
          <Button kind="ghost" size="sm" icon="add" onClick={openAccounts}>
            {t("ui.rail.account.none")}
          </Button>
        ))}
    </div>
  );
}

/** What the last change or sign-in from here ran into; a missing tool is installed on the health page. */
function RailError({ errorKey }: { readonly errorKey: string }) {
  return (
    <div className="rail-error stack-close" data-rail-error>
      <ErrorLine errorKey={errorKey} />
      {errorKey === "setup.fix.login.cli_missing" && (
        <div>
          <HelpButton way="openHealth" />
        </div>
      )}
    </div>
  );
}

interface CurrentAccountProps {
  readonly model: RailAccountsModel;
  readonly current: RailCurrent;
  readonly route: Route;
}

/**
 * Drawn in the wide rail when some provider leads. It opens the same popup as that provider's
 * sign.
 */
function CurrentAccount({ model, current, route }: CurrentAccountProps) {
  const t = useT();
  // stateText is there when the account is not ready or its quota is used up; otherwise neither
  // the title nor the line mentions a state.
  const { provider, stateText } = current;
  const name = t("ui.rail.ai.current", {
    provider: t(`ui.provider.${provider}`),
    label: profileLabel(current, t),
  });
  return (
    <Button
      kind="rail"
      size="sm"
      className="ai-current"
      title={stateText ? `${name} · ${stateText}` : name}
      data-rail-current
      onClick={({ currentTarget }) => {
        // Measures the whole row of signs, not this button, so that the popup stands above the
        // signs. The lookup holds while the button is a direct child of the element around
        // .ai-row. The false is right because this button is not drawn in the narrow rail.
        const signs = currentTarget.parentElement!.querySelector(".ai-row")!;
        // The leading provider's state is "lead" or "quota", not "ready", so this press opens,
        // pins or closes the popup and does not change the lead.
        void model.clickLogo(provider, { anchor: anchorOf(signs, false), route });
      }}
    >
      <span className="one-line">{name}</span>
      <Icon name="chevronsUpDown" />
      {stateText && (
        <span className="ai-current-state attention" data-rail-current-state>
          {stateText}
        </span>
      )}
    </Button>
  );
}

interface RailLogoProps {
  readonly model: RailAccountsModel;
  readonly logo: RailLogoView;
  readonly src?: string;
  readonly route: Route;
  readonly collapsed: boolean;
  /** Its popup: next to it for whoever goes by Tab, wherever it is drawn. */
  readonly children: ReactNode;
}

function RailLogo({ model, logo, src, route, collapsed, children }: RailLogoProps) {
  const t = useT();
  const { provider, state, stateText, quotaTip, ready, lead } = logo;
  const sign = useRef<HTMLSpanElement>(null);
  // A function, so that the sign is measured when the event comes: during the first render the ref
  // is still empty, and later the rail may have changed its width.
  const options = () => ({ anchor: anchorOf(sign.current!, collapsed), route });
  const vars = { provider: t(`ui.provider.${provider}`), state: stateText };
  // The popup is a sibling of the span that hears the pointer, not a child. Moving from the sign
  // to the popup therefore counts as leaving and starts the closing timer, which the popup stops
  // when the pointer enters it. Touch and pen are left out of the hover handlers, so for them the
  // press decides.
  return (
    <span className="ai-logo">
      {/* The button inside takes the focus and the keys; what happens to it comes up to here. */}
      {/* oxlint-disable-next-line jsx-a11y/no-static-element-interactions */}
      <span
        ref={sign}
        onPointerEnter={({ pointerType }) =>
          pointerType === "mouse" && model.pointerEnter(provider, options())
        }
        onPointerLeave={({ pointerType }) => pointerType === "mouse" && model.pointerLeave()}
        onFocus={({ target }) =>
          // Not when a press or the window's return brings it.
          target.matches(":focus-visible") && model.openFor(provider, false, options())
        }
      >
        <IconButton
          aria-label={
            quotaTip ? t(quotaTip.key, { ...vars, ...quotaTip.vars }) : t("ui.rail.ai.logo", vars)
          }
          data-rail-logo={provider}
          onClick={() => void model.clickLogo(provider, options())}
        >
          <Mark
            src={src}
            fallback={FALLBACK_LETTERS[provider]}
            state={lead ? "lead" : "dim"}
            notReady={!ready || state === "quota"}
          />
        </IconButton>
      </span>
      {children}
    </span>
  );
}
