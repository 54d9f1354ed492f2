/*
 * Draws one check as a list row: its name, advice while it isn't ok, a pill for its state, the
 * buttons that fit, and the question when this row has asked one. The pill's colour and its text
 * come from two functions that both put a running item first, so the two agree. Buttons and
 * answers only call the model; their effect comes back through the props. The row therefore never
 * changes its check itself.
 */
import type { SetupCheck, SetupItem } from "@app/shared/ipc/setup";
import { CLI_ITEM_OF } from "../accounts/profile-facts.ts";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { Pill, type PillProps } from "../kit/card.tsx";
import { ConfirmBox } from "../kit/confirm-box.tsx";
import { Details } from "../kit/details.tsx";
import { InPlace } from "../kit/in-place.tsx";
import { go } from "../navigation/go.ts";
import { CommandLine } from "../kit/command-line.tsx";
import type { TextVars } from "../foundation/translator.ts";
import type { HealthModel } from "./health-model.ts";
import type { HealthConsent } from "./health-state.ts";
import { isInstallable, providerOfLoginItem } from "./setup-facts.ts";

/**
 * Builds the text key of an item's name, for example "ui.health.item.python". The panel uses it
 * too, so an item has the same name in rows and in progress texts.
 */
export const itemNameKey = (item: SetupItem): string => `ui.health.item.${item}`;

/**
 * The first match wins. Running hides the old state, and an optional item is neutral only when it
 * is missing; in any other state that isn't ok it is judged by `blocking` like the rest.
 */
function healthTone(
  { state, optional, blocking }: SetupCheck,
  running: boolean,
): PillProps["tone"] {
  if (running) return "neutral";
  if (state === "ok") return "ok";
  if (optional && state === "missing") return "neutral";
  return blocking ? "bad" : "warn";
}

/**
 * A running "python" gives "ui.health.state.running", while a running item that cannot be
 * installed reads as signing in. Otherwise the state itself ends the key, except that a missing
 * optional item reads as optional.
 */
function healthStateKey({ item, state, optional }: SetupCheck, running: boolean): string {
  if (running) return `ui.health.state.${isInstallable(item) ? "running" : "signingIn"}`;
  return `ui.health.state.${optional && state === "missing" ? "optional" : state}`;
}

export interface HealthRowProps {
  readonly model: HealthModel;
  readonly check: SetupCheck;
  readonly running: boolean;
  readonly stalled: boolean;
  /** Signing in here is the next thing to do. */
  readonly next?: boolean;
  /** The question that this row has asked. */
  readonly consent?: HealthConsent;
  /**
   * Answers from the panel's whole list of checks, since a row knows only its own.
   */
  readonly cliOk: (item: SetupItem) => boolean;
}

export function HealthRow(props: HealthRowProps) {
  const t = useT();
  const { model, check, running, stalled, consent } = props;
  // A check's own `fixKey` wins over the general advice for its item. After a failed Python
  // install, for instance, the follower sets "setup.fix.python.install_failed" and that text shows
  // here.
  const { item, state, fixKey, version } = check;
  const isOk = state === "ok";
  const name = t(itemNameKey(item));
  return (
    <li className="list-row row-wrap health-row" data-health-item={item}>
      <div className="health-words">
        <p className="label">{name}</p>
        {!isOk && <p className="caption muted">{t(fixKey ?? `ui.health.fix.${item}`)}</p>}
        {stalled && !isOk && (
          <p className="caption attention" role="status" data-install-stalled>
            {t("ui.health.install.stalled", { item: name })}
          </p>
        )}
        {version && <Details>{version}</Details>}
      </div>
      <div className="push">
        <Pill tone={healthTone(check, running)}>{t(healthStateKey(check, running))}</Pill>
        <HealthActions {...props} />
      </div>
      {consent && <ConsentQuestion model={model} consent={consent} />}
    </li>
  );
}

function HealthActions(props: HealthRowProps) {
  const { model, check, running, stalled, next, consent, cliOk } = props;
  const t = useT();
  const { item, state, action } = check;
  const provider = providerOfLoginItem(item);
  // A stalled install is no longer in `running`, so its row offers both cancelling and installing
  // again.
  const open = !running && state !== "ok";
  // Antigravity's sign-in also asks the accounts screen to reveal its entry; the other items just
  // go there.
  const openAccounts = () => {
    go({ to: "accounts", ...(item === "login_antigravity" && { reveal: "antigravity" }) });
  };
  // An `action` on the check replaces the sign-in button, so the two never stand side by side.
  // Signing in is offered only once the provider's tool is ok.
  return (
    <>
      {isInstallable(item) && (running || stalled) && (
        <Button size="sm" onClick={() => void model.cancelInstall(item)}>
          {t("ui.health.install.cancel")}
        </Button>
      )}
      {isInstallable(item) && open && (
        <Button size="sm" onClick={() => void model.askInstall(item)}>
          {t("ui.health.install")}
        </Button>
      )}
      {open && action === "accounts" && (
        <Button size="sm" onClick={openAccounts}>
          {t("ui.health.openAccounts")}
        </Button>
      )}
      {open && !action && provider && cliOk(CLI_ITEM_OF[provider]) && (
        <Button
          kind={next && !consent ? "primary" : "secondary"}
          size="sm"
          onClick={() => void model.askLogin(provider)}
        >
          {t("ui.health.login")}
        </Button>
      )}
    </>
  );
}

interface ConsentQuestionProps {
  readonly model: HealthModel;
  readonly consent: HealthConsent;
}

/** Nothing is installed and no page opened before this is answered. */
function ConsentQuestion({ model, consent }: ConsentQuestionProps) {
  const t = useT();
  // Spread into ConfirmBox below, so the names must match its props. Any install method other than
  // "command" is worded as a download page.
  const question: { bodyKey: string; vars: TextVars; confirmKey: string } =
    consent.kind === "login"
      ? {
          bodyKey: "ui.health.consent.login",
          vars: { provider: t(`ui.provider.${consent.provider}`) },
          confirmKey: "ui.health.consent.loginConfirm",
        }
      : {
          bodyKey: `ui.health.consent.${consent.method === "command" ? "command" : "downloadPage"}`,
          vars: { item: t(itemNameKey(consent.item)) },
          confirmKey: "ui.health.consent.confirm",
        };
  // The yes goes to `model.confirm`, which reads the question from the store and not from this
  // prop. For a sign-in the command may appear a moment after the question, once its plan has
  // arrived.
  return (
    <InPlace className="health-question stack-close">
      <ConfirmBox {...question} onConfirm={() => void model.confirm()} onCancel={model.cancel} />
      {consent.display && <CommandLine>{consent.display}</CommandLine>}
    </InPlace>
  );
}
