/*
 * Drives the accounts page and the rail in a browser, with a fake bridge in place of the main
 * process. openAccounts mounts the whole app and goes to the page; a test then alters the
 * profiles, emits an event or makes a call fail, and reads the result from the page. Altered
 * profiles stay unseen until the list is asked for again, so each change needs an event or a
 * refusal that causes a load. Several tests also check accessibility and keyboard reach along the
 * way.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import { beforeEach, expect, test } from "vitest";
import { page, userEvent, type Locator } from "vitest/browser";
import { render } from "vitest-browser-react";
import "../styles/styles.css";
import { createFakeBridge } from "../dev-bridge/fake-bridge.ts";
import type { FakeBridgeSeed } from "../dev-bridge/seed.ts";
import { shopAccounts } from "../dev-bridge/worlds/accounts.ts";
import { REAL_MESSAGES } from "../dev-bridge/worlds/brand.ts";
import { shop } from "../dev-bridge/worlds/shop.ts";
import { Root } from "../shell/root.tsx";
import { createTranslator } from "../foundation/translator.ts";
import { SCREENS } from "../screens.ts";
import { press } from "../testing/by-keyboard.ts";
import { accessibilityFaults, controlsBeyondTab } from "../testing/page-checks.ts";

const t = createTranslator(REAL_MESSAGES.vi);
/**
 * The selector is looked up at the call, not when the expectation runs, so its element must be on
 * the page already.
 */
const at = (selector: string): Locator => page.elementLocator(document.querySelector(selector)!);
const called = (bridge: { calls: readonly { channel: string }[] }, channel: string) =>
  bridge.calls.filter((call) => call.channel === channel);

beforeEach(() => page.viewport(1280, 820));

/** The bakery's accounts, which the test may change behind the page's back. */
async function openAccounts(seed: FakeBridgeSeed = {}) {
  // The list answer reads this variable at each call, which is how change reaches the page.
  // Answers in the seed are merged over that default, so a test can add a channel without losing
  // the list.
  let profiles = shopAccounts() as readonly ProfileView[];
  const bridge = createFakeBridge({
    ...shop(),
    live: undefined,
    ...seed,
    answers: { "accounts.list": () => ({ profiles, lead: "claude" }), ...seed.answers },
  });
  await render(<Root bridge={bridge} screens={SCREENS} />);
  await page.getByRole("button", { name: t("nav.accounts") }).click();
  // The address comes from the list, so once it is visible the first load has arrived.
  await expect.element(page.getByText("linh.bepmay@mail.example").first()).toBeVisible();
  return {
    bridge,
    change(id: string, part: Partial<ProfileView>) {
      profiles = profiles.map((profile) => (profile.id === id ? { ...profile, ...part } : profile));
    },
  };
}

test("never lets two accounts be one: the second says whose it is, and can't be used", async () => {
  const { bridge, change } = await openAccounts();
  bridge.failNext("accounts.setInUse", "failed", "accounts.error.duplicate");
  // Has to come before the press: the duplicate refusal makes the model load the list again, and
  // that list must already name the blocking account.
  change("claude:spare", { email: "linh.bepmay@mail.example", blocked: { by: "claude:default" } });
  await press(page.getByRole("button", { name: t("ui.accounts.useThis") }));

  await expect.element(page.getByRole("alert")).toHaveTextContent(t("accounts.error.duplicate"));
  const same = t("ui.accounts.blocked", { label: "Tài khoản chính" });
  // The same sentence is expected twice, in the note under the error and at the second account
  // itself.
  await expect.element(at("[data-duplicate-kept-by]")).toHaveTextContent(same);
  const second = at("[data-profile='claude:spare']");
  await expect.element(second).toHaveTextContent(same);
  await expect
    .element(second.getByRole("button", { name: t("ui.accounts.useThis") }))
    .not.toBeInTheDocument();
  await expect
    .element(at("[data-profile='claude:default']"))
    .toHaveTextContent(t("ui.accounts.duplicateKept", { labels: "Tài khoản phụ" }));
  expect(await accessibilityFaults()).toEqual([]);
  expect(await controlsBeyondTab()).toEqual([]);
});

test("marks a quota that runs out, on the page and at the foot of the rail, until it clears", async () => {
  const { bridge, change } = await openAccounts();
  const current = at("[data-rail-current]");
  const account = at("[data-profile='claude:default']");
  // Usage tells what is left, the page what is used: leftPct 0 has to read as 100 %.
  change("claude:default", {
    quota: {},
    usage: { at: new Date().toISOString(), fiveHour: { leftPct: 0 } },
  });
  bridge.emit({ kind: "usage" });
  await expect.element(current).toHaveTextContent(t("ui.rail.ai.stateQuotaUnknown"));
  await expect.element(account).toHaveTextContent(t("ui.accounts.quota.badge"));
  await expect.element(account).toHaveTextContent("đã dùng 100 %");
  expect(await accessibilityFaults()).toEqual([]);

  // Keys set to undefined overwrite the earlier values in the spread, so the next list carries
  // neither quota nor usage.
  change("claude:default", { quota: undefined, usage: undefined });
  bridge.emit({ kind: "usage" });
  await expect.element(current).not.toHaveTextContent(t("ui.rail.ai.stateQuotaUnknown"));
  await expect.element(account).not.toHaveTextContent(t("ui.accounts.quota.badge"));
});

test("adds an account by its key once, and keeps no key in the page", async () => {
  // The promise's callback runs at once and puts the real resolver here. Until the test calls it,
  // accounts.add stays unanswered, which leaves time to look at the form and to press Enter again.
  let answer = () => {};
  const held = new Promise<void>((done) => (answer = done));
  const { bridge } = await openAccounts({
    answers: {
      async "accounts.add"({ provider, mode, label }) {
        await held;
        // The third shop account serves as a pattern; the provider, mode and label of the request
        // are laid over it, so the page shows what was really sent.
        const profile = {
          ...(shopAccounts()[2] as ProfileView),
          id: "codex:new",
          email: undefined,
        };
        return { profile: { ...profile, provider, mode, label, hasApiKey: true } };
      },
    },
  });
  const section = at("[data-section=codex]");
  await press(section.getByRole("button", { name: t("ui.accounts.add") }));
  // Moves from "login", the first mode offered for codex, to "apiKey", the second.
  await userEvent.keyboard("{ArrowDown}"); // the form has the focus, on the way to use the account
  await press(section.getByRole("textbox", { name: t("ui.accounts.labelField") }));
  // The name is checked before the key, so with both still empty only the name's error appears.
  await expect.element(page.getByRole("alert")).toHaveTextContent(t("ui.accounts.labelInvalid"));
  await userEvent.keyboard("Khoá của xưởng{Tab}khoa bi mat{Enter}");
  await expect.element(page.getByRole("alert")).toHaveTextContent(t("ui.accounts.keyWhitespace"));
  const key = section.getByLabelText(t("ui.accounts.keyLabelCodex"));
  // A refused key must not stay in its field either, so the next attempt types it afresh.
  await expect.element(key).toHaveValue("");
  expect(await accessibilityFaults()).toEqual([]);

  // Typed without a click, so the key field must have kept the focus after the refusal. The second
  // Enter falls while the first request is still held and must not send another; the count of one
  // below proves it.
  await userEvent.keyboard("khoa-bi-mat{Enter}{Enter}");
  await expect.element(key).toHaveValue("");
  answer();
  await expect.element(section).toHaveTextContent("Khoá của xưởng");
  await expect.poll(() => document.querySelector("form[name=addAccount]")).toBeNull();
  expect(called(bridge, "accounts.add")).toHaveLength(1);
  // An account with a key needs no login, so adding it must not start one.
  expect(called(bridge, "setup.login")).toHaveLength(0);
});

test("the rail makes another AI the lead at once, takes it back when refused, and says why", async () => {
  const { bridge } = await openAccounts();
  // A function, because the mark moves between logos and has to be looked up anew each time.
  const lead = () => document.querySelector("[data-ui-mark=lead]")?.closest("[data-rail-logo]");
  bridge.failNext("accounts.setLead", "failed", "setup.fix.login.missing");
  await at("[data-rail-logo=codex]").click();
  await expect.element(at("[data-rail-ai]")).toHaveTextContent(t("setup.fix.login.missing"));
  // Read once, without waiting: when the refusal is on show, the lead must already be back at
  // claude.
  expect(lead()).toHaveAttribute("data-rail-logo", "claude");

  // Claude leads already, so a click on its logo opens its popup.
  await at("[data-rail-logo=claude]").click();
  const popup = page.getByRole("dialog", { name: "Claude" });
  await expect.element(popup).toHaveTextContent(t("ui.rail.account.lead"));
  expect(await accessibilityFaults()).toEqual([]);
  await userEvent.keyboard("{Escape}");
  await expect.element(popup).not.toBeInTheDocument();
  // Closing the popup has to give the focus back to the logo that opened it, or keyboard users
  // would lose their place.
  await expect.element(at("[data-rail-logo=claude]")).toHaveFocus();

  await press(at("[data-rail-logo=antigravity]")); // by keyboard, each popup comes after its sign
  const google = page.getByRole("dialog", { name: "Antigravity" });
  bridge.failNext("setup.login", "unsupported", "setup.fix.login.cli_missing");
  await press(google.getByRole("button", { name: t("ui.accounts.login") }));
  const rail = at("[data-rail-error]");
  await expect.element(rail).toHaveTextContent(t("setup.fix.login.cli_missing"));
  // The error in the rail carries a button, which has to lead to where the state of the AI tools
  // is shown.
  await press(rail.getByRole("button"));
  await expect.element(page.getByText(t("ui.health.ready"))).toBeVisible();
});
