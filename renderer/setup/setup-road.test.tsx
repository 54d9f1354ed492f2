/*
 * Plays a whole first run in a real browser with the real texts: install the basics, install an AI
 * tool from a page, sign in by a code, and see the AI ready. The fake computer holds checks and
 * profiles that the test changes by hand, and the page learns of it through events or by asking
 * the bridge again. The steps build on each other, so their order matters.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import type { SetupItem } from "@app/shared/ipc/setup";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import "../styles/styles.css";
import { createFakeBridge } from "../dev-bridge/fake-bridge.ts";
import { REAL_MESSAGES } from "../dev-bridge/worlds/brand.ts";
import { bareComputer } from "../dev-bridge/worlds/first-run.ts";
import { Root } from "../shell/root.tsx";
import { createTranslator } from "../foundation/translator.ts";
import { SCREENS } from "../screens.ts";
import { press, tabTo } from "../testing/by-keyboard.ts";
import { controlsBeyondTab, expectSound } from "../testing/page-checks.ts";

const t = createTranslator(REAL_MESSAGES.vi);
const button = (name: string) => page.getByRole("button", { name, exact: true });
const words = (key: string, vars?: Record<string, string>) => page.getByText(t(key, vars));
/**
 * The element is looked up once, at the call, so it must already be in the page.
 */
const marked = (mark: string) => page.elementLocator(document.querySelector(`[${mark}]`)!);

/** A computer without anything, whose installers and sign-in page the test plays. */
function openBareComputer() {
  // The answers below read these variables at each call. What pass and signIn change is therefore
  // what the page gets the next time it asks.
  const seed = bareComputer();
  let checks = seed.checks!;
  let profiles = seed.profiles as readonly ProfileView[];
  const checkOf = (item: SetupItem) => checks.find((check) => check.item === item)!;
  // Builds the check anew with only its blocking flag kept, so a reason for the earlier failure
  // does not linger on an ok item.
  const pass = (item: SetupItem) => {
    checks = checks.map((check) =>
      check.item === item ? { item, state: "ok", blocking: check.blocking } : check,
    );
  };
  // For cli_claude the plan names a download page, for the others a command. That difference is
  // what makes the run end with the hint about a page.
  const bridge = createFakeBridge({
    ...seed,
    live: undefined,
    answers: {
      "setup.check": () => ({ checks }),
      "setup.checkItem": ({ item }) => ({ check: checkOf(item) }),
      "setup.installPlan": ({ item }) => ({
        method: item === "cli_claude" ? "download_page" : "command",
        display: `install ${item}`,
      }),
      "accounts.list": () => ({ profiles: profiles.map((p) => ({ ...p, inUse: true })) }),
    },
    // Tells the end at once, within the install call itself. It carries the attempt it was given
    // and the check as it now stands, which for cli_claude is still the old one.
    onSetupInstall({ item, attempt }) {
      if (item !== "cli_claude") pass(item); // for that one, a page is all that opens
      bridge.emit({ kind: "setup", item, phase: "finished", attempt, check: checkOf(item) });
    },
  });
  return {
    bridge,
    pass,
    // Check and profile change together, because a signed-in AI shows in both places.
    signIn() {
      pass("login_claude");
      profiles = profiles.map((profile) => ({ ...profile, loginState: "logged_in" }));
    },
  };
}

const LONG_ROAD = { timeout: 90_000 };

test("leads somebody without a mouse from a bare computer to a working AI", LONG_ROAD, async () => {
  const { bridge, pass, signIn } = openBareComputer();
  await page.viewport(1280, 820);
  await render(<Root bridge={bridge} screens={SCREENS} />);
  await press(button(t("nav.settings")));
  // The tabs are entered at the selected one; the arrow moves on to its neighbour and Enter opens
  // it.
  await tabTo(page.getByRole("tab", { selected: true }));
  await userEvent.keyboard("{ArrowRight}{Enter}");
  await expect.element(words("ui.health.notReady")).toBeVisible();
  await expectSound();
  // Nothing that can be operated may be out of reach of the Tab key.
  expect(await controlsBeyondTab()).toEqual([]);

  // One of them first, to see what is asked before anything is installed.
  await press(page.getByRole("listitem").filter({ hasText: "Git" }).getByRole("button").first());
  const question = page.getByRole("alertdialog");
  await expect.element(question).toHaveTextContent("Git");
  await expect.element(page.getByText("install git")).toBeVisible();
  await expectSound();
  // The question shows the command, yet nothing may have been sent before the yes.
  expect(bridge.calls.some(({ channel }) => channel === "setup.install")).toBe(false);
  await press(button(t("common.cancel")));

  await press(button(t("ui.health.setupAll")));
  const tool = t("ui.health.item.cli_claude");
  await expect.element(words("ui.health.setupPage", { item: tool })).toBeVisible();
  // Git appears once although it was asked about twice, since the first question was cancelled.
  // The run stops at cli_claude, which did not become ok.
  const installed = bridge.calls.filter(({ channel }) => channel === "setup.install");
  expect(installed.map(({ request }) => (request as { item: string }).item)).toEqual([
    "git",
    "node",
    "cli_claude",
  ]);
  await expectSound();

  // An item is looked for again until a check of it says ok, so this first, fruitless return must
  // not use up the second.
  window.dispatchEvent(new Event("focus")); // back too early: it is looked for again next time
  pass("cli_claude");
  // The tool is there now. Its first ok check also leads to a look at the sign-in, which could not
  // be told without the tool.
  window.dispatchEvent(new Event("focus"));
  await press(button(t("ui.health.login")));
  await press(button(t("ui.health.consent.loginConfirm")));
  expect(bridge.calls).toContainEqual({
    channel: "setup.login",
    request: { profileId: "claude:default" },
  });

  // The same attempt goes into each event of this sign-in, because the dialog ignores news of
  // another one.
  const attempt = "login-1";
  bridge.emit({ kind: "setup", item: "login_claude", phase: "started", attempt });
  // The click that follows lands near the corner of the overlay, outside the content, and must not
  // close the dialog.
  await expect.element(words("setup.loginWait.opening")).toBeVisible();
  // As somebody does who comes back from the browser.
  await page
    .elementLocator(document.querySelector(".overlay")!)
    .click({ position: { x: 9, y: 9 } });
  // With codeBox the dialog goes from opening to waiting and offers the field for the code.
  bridge.emit({ kind: "loginWait", item: "login_claude", attempt, codeBox: true });
  await expectSound();
  await press(page.getByRole("textbox", { name: t("setup.loginWait.codeLabel.claude") }));
  // Neither the click outside nor the one into the field may have cancelled or sent a thing.
  expect(bridge.calls.some(({ channel }) => channel === "setup.loginStep")).toBe(false);
  // The spaces around the code are typed on purpose: the request below has it without them.
  await userEvent.keyboard("  ma-cua-linh {Enter}");
  await expect.element(words("setup.loginWait.codeSent")).toBeVisible();
  expect(bridge.calls).toContainEqual({
    channel: "setup.loginStep",
    request: { item: "login_claude", attempt, action: "code", code: "ma-cua-linh" },
  });

  // Comes before the events, since the page asks the bridge again when they arrive and must then
  // find the new state.
  signIn();
  // Brings no check and so no reason of failure, which closes the waiting dialog instead of
  // showing it as failed.
  bridge.emit({ kind: "setup", item: "login_claude", phase: "finished", attempt });
  bridge.emit({ kind: "logins" });
  await expect.element(words("ui.health.ready")).toBeVisible();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  await expect.element(marked("data-rail-current")).toHaveTextContent("Claude");
  await expectSound();
});
