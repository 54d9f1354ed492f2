/*
 * Draws the setup screen from the health model's store: the overall status, one button for
 * everything missing, failures, and the checks themselves. `isOpenRow` splits the checks into
 * those shown at once and those folded away under "others". Presses call methods of the model, and
 * the changed store draws the screen again, so the components here hold no setup state of their
 * own. The facts they decide by, such as whether setup is ready or what is left to install, are
 * computed from the checks and profiles on each render.
 */
import type { SetupCheck, SetupItem } from "@app/shared/ipc/setup";
import type { ReactNode } from "react";
import { CLI_ITEM_OF } from "../accounts/profile-facts.ts";
import { useStore } from "../foundation/store.ts";
import { useT } from "../foundation/text.tsx";
import { Bar } from "../kit/bar.tsx";
import { Button } from "../kit/button.tsx";
import { Card } from "../kit/card.tsx";
import { Details } from "../kit/details.tsx";
import { PageTitle } from "../kit/text.tsx";
import { usePending } from "../kit/use-pending.ts";
import { Failure } from "../notices/recovery-notice.tsx";
import { openAccounts } from "../navigation/ways.ts";
import type { HealthModel } from "./health-model.ts";
import type { HealthConsent, HealthState, SetupAllRun } from "./health-state.ts";
import { HealthRow, itemNameKey } from "./health-row.tsx";
import { NoPlanNotice } from "./no-plan-notice.tsx";
import {
  hasAiTool,
  hasNoAiPlan,
  isInstallable,
  isItemOk,
  isLoginItem,
  isSetupReady,
  providerOfLoginItem,
  setupAllItems,
} from "./setup-facts.ts";

export interface HealthPanelProps {
  readonly model: HealthModel;
  /** Enables the ways to other screens. */
  /** Inside a page that has its title already. */
  readonly embedded?: boolean;
  /**
   * Drawn below the card and above the notice about a missing plan.
   */
  readonly footer?: ReactNode;
}

/**
 * A sign-in question names a provider, not an item, so its row is derived: provider "codex" gives
 * "login_codex". Without a question the result is undefined and matches no row.
 */
const consentItem = (consent: HealthConsent | undefined): SetupItem | undefined =>
  consent?.kind === "login" ? `login_${consent.provider}` : consent?.item;

/** Whether there is something to do about this now; the rest waits until somebody looks for it. */
function isOpenRow(check: SetupCheck, state: HealthState): boolean {
  const { item } = check;
  // Optional items are never open, not even while they are being installed.
  if (check.state === "ok" || check.optional) return false;
  const provider = providerOfLoginItem(item);
  // Signing in needs the provider's command line tool, so the row waits until that tool is ok.
  if (provider) return isItemOk(state.checks, CLI_ITEM_OF[provider]);
  // What can be neither signed in to nor installed from here is left to the user, so it stays in
  // view.
  if (!isInstallable(item)) return true;
  // Tested before readiness: the row carries the cancel button, which must stay in reach although
  // everything required is there.
  if (state.running.includes(item) || state.stalled.includes(item)) return true;
  if (isSetupReady(state.checks)) return false;
  // As long as there is no AI tool, any of them will do.
  const isChoice = item.startsWith("cli_") && !hasAiTool(state.checks);
  // With no AI tool present, each missing "cli_" row that isn't optional is open. Once one tool is
  // ok, another is open only if the install of everything missing would include it.
  return isChoice || setupAllItems(state.checks, state.profiles).includes(item);
}

export function HealthPanel({ model, embedded, footer }: HealthPanelProps) {
  const t = useT();
  const state = useStore(model.store);
  const { loaded, checks, profiles, running, stalled, consent, needsAccount, errorKey, notice } =
    state;
  const [checking, recheck] = usePending();
  const ready = isSetupReady(checks);
  const open = checks.filter((check) => isOpenRow(check, state));
  // The complement of `open`, so each check is in exactly one list and both keep the order of the
  // checks.
  const others = checks.filter((check) => !open.includes(check));
  const isSignInNext = !ready && setupAllItems(checks, profiles).length === 0;
  // Only when nothing is left to install does the first open sign-in become the next step, and its
  // button the primary one. Until then the button for everything missing holds that place.
  const signIn = isSignInNext ? open.find(({ item }) => isLoginItem(item)) : undefined;
  // `stalled` is searched with `some` because its element type is narrower than `check.item`,
  // which `includes` would not accept. The question goes only to the row it belongs to, so it
  // appears once.
  const row = (check: SetupCheck) => (
    <HealthRow
      key={check.item}
      model={model}
      check={check}
      running={running.includes(check.item)}
      stalled={stalled.some((item) => item === check.item)}
      next={check === signIn}
      consent={consentItem(consent) === check.item ? consent : undefined}
      cliOk={(item) => isItemOk(checks, item)}
    />
  );
  // Loading is tested before readiness, because the empty list of checks before the first load
  // says nothing about the computer. A later recheck shows only on its button, as `loaded` stays
  // true.
  return (
    <>
      {!embedded && <PageTitle textKey="ui.health.title" />}
      <Card className="stack">
        <div className="row">
          <p className="grow label" role="status">
            {t(!loaded ? "ui.common.loading" : ready ? "ui.health.ready" : "ui.health.notReady")}
          </p>
          <Button icon="refresh" busy={checking} onClick={() => recheck(model.recheck)}>
            {t("ui.health.recheck")}
          </Button>
        </div>
        <SetupBlock model={model} state={state} ready={ready} />
        {needsAccount && (
          <div className="row row-wrap">
            <p className="grow">
              {t("ui.health.needsAccount", { provider: t(`ui.provider.${needsAccount}`) })}
            </p>
            <Button kind="primary" onClick={openAccounts}>
              {t("ui.health.openAccounts")}
            </Button>
          </div>
        )}
        <Failure
          notice={notice}
          errorKey={errorKey}
          retry={model.load}
          dismiss={model.dismissNotice}
        />
        {open.length > 0 && (
          <ul className="list flat" data-health-open-rows>
            {open.map(row)}
          </ul>
        )}
        {others.length > 0 && (
          <Details labelKey="ui.health.others" className="details-plain">
            <ul className="list flat">{others.map(row)}</ul>
          </Details>
        )}
      </Card>
      {footer}
      {hasNoAiPlan(checks) && <NoPlanNotice model={model} />}
    </>
  );
}

interface SetupBlockProps {
  readonly model: HealthModel;
  readonly state: HealthState;
  /**
   * Turns the block from the main step into an extra: a secondary button and texts that call the
   * rest optional.
   */
  readonly ready: boolean;
}

/** One press for everything that is missing, and how far it has come. */
function SetupBlock({ model, state, ready }: SetupBlockProps) {
  const t = useT();
  const { checks, profiles, setup, consent } = state;
  const items = setupAllItems(checks, profiles);
  // Before the first load the checks are empty, and a list of missing items made from them would
  // mean nothing.
  if (!state.loaded) return null;
  const end = <SetupEnd run={setup} checks={checks} isAll={items.length === 0} />;
  // With nothing left to install the button goes, but the last run may still have an end to tell.
  if (items.length === 0) return end;
  // As a const, this test also narrows `setup` for TypeScript, which the reads of `setup.index`
  // and `setup.items` below rely on.
  const isRunning = setup?.status === "running";
  const names = items.map((item) => t(itemNameKey(item))).join(", ");
  // The bar counts the current item as half done: with 4 items, index 1 gives (1 - 0.5) / 4 = 12.5
  // percent and index 4 gives 87.5, so it is neither empty nor full while the run lasts.
  return (
    <div className="stack-close" data-setup-all>
      <div className="row row-wrap">
        <Button
          kind={ready || consent ? "secondary" : "primary"}
          busy={isRunning}
          onClick={() => void model.setupAll()}
        >
          {t(ready ? "ui.health.setupMore" : "ui.health.setupAll")}
        </Button>
        {isRunning && <SetupProgress model={model} run={setup} />}
      </div>
      {isRunning && (
        <Bar
          label={t("ui.health.setupAll")}
          percent={((setup.index - 0.5) / setup.items.length) * 100}
        />
      )}
      <p className="caption soft">
        {t(ready ? "ui.health.setupOptional" : "ui.health.setupWill", { items: names })}{" "}
        {t("ui.health.setupWindows")}
      </p>
      {end}
    </div>
  );
}

function SetupProgress({ model, run }: { readonly model: HealthModel; readonly run: SetupAllRun }) {
  const t = useT();
  const { items, index } = run;
  // The index counts from 1, so index 2 reads `items[1]`; the lower bound keeps an index of 0 on
  // the first item. The list must not be empty, as the `!` takes an item for granted. Cancelling
  // applies to this item only.
  const item = items[Math.max(0, index - 1)]!;
  return (
    <>
      <span className="label" role="status" data-setup-progress>
        {t("ui.health.setupRunning", { index, total: items.length, item: t(itemNameKey(item)) })}
      </span>
      <Button size="sm" onClick={() => void model.cancelInstall(item)}>
        {t("ui.health.install.cancel")}
      </Button>
    </>
  );
}

interface SetupEndProps {
  readonly run: SetupAllRun | undefined;
  readonly checks: readonly SetupCheck[];
  /**
   * True when nothing is left that the button would install.
   */
  readonly isAll: boolean;
}

function SetupEnd({ run, checks, isAll }: SetupEndProps) {
  const t = useT();
  // A finished run is praised only while nothing is missing. If an item goes missing later, the
  // message disappears.
  if (run?.status === "done" && isAll) return <p role="status">{t("ui.health.setupDone")}</p>;
  const { stopped, page } = run ?? {};
  // Once it is there, however it came there, nobody has to know that it once wasn't.
  if (!stopped || isItemOk(checks, stopped)) return null;
  // With `page` set the run has stopped for the user to install the item from the opened page,
  // which needs another text than a plain stop.
  return (
    <p className="label attention" role="status" data-setup-stopped>
      {t(page ? "ui.health.setupPage" : "ui.health.setupStopped", {
        item: t(itemNameKey(stopped)),
      })}
    </p>
  );
}
