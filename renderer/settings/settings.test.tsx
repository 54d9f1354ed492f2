/*
 * Drives the whole window in a browser over a fake bridge filled with one invented shop. Each test
 * starts afresh with `open`, goes to a screen by pressing what a user would press, and finds
 * things by their translated words. Besides the settings it covers the way to the health tab and
 * the feedback screen.
 */
import { beforeEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import "../styles/styles.css";
import { createFakeBridge } from "../dev-bridge/fake-bridge.ts";
import { REAL_MESSAGES } from "../dev-bridge/worlds/brand.ts";
import { shop } from "../dev-bridge/worlds/shop.ts";
import { Root } from "../shell/root.tsx";
import { createTranslator } from "../foundation/translator.ts";
import { SCREENS } from "../screens.ts";
import { openHealth } from "../navigation/ways.ts";
import { accessibilityFaults, controlsBeyondTab } from "../testing/page-checks.ts";

/**
 * The Vietnamese texts: the window must come up in the same language, or none of the words are
 * found.
 */
const t = createTranslator(REAL_MESSAGES.vi);
/**
 * Exact, so that a longer name which merely contains the words does not match as well.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
const words = (key: string) => page.getByText(t(key), { exact: true });

beforeEach(() => page.viewport(900, 600));

async function open() {
  const bridge = createFakeBridge({ ...shop(), live: undefined });
  await render(<Root bridge={bridge} screens={SCREENS} />);
  // Waits for the navigation, so that the tests can press at once.
  await expect.element(button(t("nav.settings"))).toBeVisible();
  return bridge;
}

test("sets how far the AIs may go, and takes back what was allowed for good", async () => {
  const bridge = await open();
  await button(t("nav.settings")).click();
  // Not exact on purpose. The button's name holds the level's name, its meaning and, once chosen,
  // the word for selected, so only a partial match fits both before and after the press.
  const free = page.getByRole("button", { name: t("ui.settings.preset.free.meaning") });
  await free.click();
  await expect.element(free).toHaveAttribute("aria-pressed", "true");
  await expect.element(page.getByText(t("ui.settings.preset.free.claude"))).toBeInTheDocument();
  expect(await accessibilityFaults()).toEqual([]);
  expect(await controlsBeyondTab()).toEqual([]);

  // Only the next call is refused. Its error key must come through as the words of the alert.
  bridge.failNext("settings.setPreset", "failed", "errors.file_unreadable");
  await page.getByRole("button", { name: t("ui.settings.preset.safe.meaning") }).click();
  await expect.element(page.getByRole("alert")).toHaveTextContent(t("errors.file_unreadable"));
  // The refused level must not look chosen: the one set before stays pressed.
  await expect.element(free).toHaveAttribute("aria-pressed", "true");

  // This world begins with two rules. The first press needs `first()` because two buttons match;
  // the second does without, and so fits only once a single one is left.
  await button(t("ui.approvalRules.remove")).first().click();
  await button(t("ui.approvalRules.remove")).click();
  await expect.element(words("ui.approvalRules.empty")).toBeVisible();
  // The alert of the refused preset goes away with the next change that succeeds.
  await expect.element(page.getByRole("alert")).not.toBeInTheDocument();
});

test("goes to the computer's health from any screen, this one included", async () => {
  await open();
  await button(t("nav.settings")).click();
  await expect.element(words("ui.settings.presetTitle")).toBeVisible();
  // Called directly while the settings are already open, so the screen must follow the request
  // without being loaded anew.
  openHealth();
  await expect.element(words("ui.health.ready")).toBeVisible();
});

test("shows what would be sent, and nothing once it is switched off", async () => {
  await open();
  await button(t("nav.settings")).click();
  await button(t("ui.signals.settings.preview")).click();
  const preview = page.getByText('"chats": 6');
  await expect.element(preview).toBeVisible();
  // Switching off replaces the whole signals state, which closes the open preview too.
  await page.getByRole("checkbox", { name: t("ui.signals.settings.switch") }).click();
  await expect.element(preview).not.toBeInTheDocument();
});

test("says where to write to us, with the error details of the open project", async () => {
  const bridge = await open();
  // Opened first so that the feedback screen has a project to report on; its id is expected in the
  // last call.
  await page.getByRole("button", { name: "Tính giá combo 6 hộp bánh" }).first().click();
  await button(t("nav.feedback")).click();
  await button(t("ui.feedback.openGroup")).click(); // in this world nothing opens
  await expect.element(page.getByRole("alert")).toHaveTextContent(t("ui.feedback.groupNotOpened"));
  await button(t("ui.feedback.copy")).click();
  await expect.element(words("ui.feedback.copied")).toBeVisible();
  // A copy that succeeds clears the alert left by the group that did not open.
  await expect.element(page.getByRole("alert")).not.toBeInTheDocument();
  expect(await accessibilityFaults()).toEqual([]);
  expect(bridge.calls).toContainEqual({
    channel: "feedback.copyDiagnostics",
    request: { projectId: "viec-1" },
  });
});
