/*
 * Drives the whole page in a browser against a fake bridge filled with the shop world, and checks
 * the sidebar by what a person meets there: roles, names and focus. Each test opens its own page
 * through openShop and then looks for controls by their Vietnamese texts, most of them taken from
 * the same messages the page uses. The bridge that openShop returns lets a test make a call fail
 * or send an event while the page is open.
 */
import { beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import "../../styles/styles.css";
import { createFakeBridge } from "../../dev-bridge/fake-bridge.ts";
import { REAL_MESSAGES } from "../../dev-bridge/worlds/brand.ts";
import { shop } from "../../dev-bridge/worlds/shop.ts";
import { Root } from "../root.tsx";
import { createTranslator } from "../../foundation/translator.ts";
import { accessibilityFaults, controlsBeyondTab } from "../../testing/page-checks.ts";
import { ProjectsScreen } from "../../workspace/projects-screen.tsx";

const t = createTranslator(REAL_MESSAGES.vi);
const role = page.getByRole.bind(page);
/**
 * Keeps searches inside the sidebar, so a button of the same name on the screen beside it can't
 * match.
 */
const rail = () => role("navigation", { name: t("nav.label") });
const row = (name: string | RegExp) => rail().getByRole("button", { name });

beforeEach(() => page.viewport(1280, 820));

/**
 * Returns only once a row of the shop world is visible. Without that wait a test could click
 * before the lists have arrived.
 */
async function openShop() {
  const bridge = createFakeBridge({ ...shop(), live: undefined });
  await render(<Root bridge={bridge} screens={{ projects: ProjectsScreen }} />);
  await expect.element(row(/Tính giá combo/)).toBeVisible();
  return bridge;
}

test("finds a task by a few letters, and goes back to where one was", async () => {
  await openShop();
  await row(/Trang đặt bánh Bếp Mây/).click();
  await userEvent.keyboard("{Control>}k{/Control}");
  const field = role("textbox", { name: t("ui.sidebar.search") });
  await expect.element(field).toHaveFocus();
  // Typed without accents: "gioi thieu" has to find "giới thiệu".
  await userEvent.keyboard("gioi thieu");
  await expect.element(role("option")).toHaveTextContent("Viết lại trang giới thiệu");
  expect(await accessibilityFaults()).toEqual([]);
  await userEvent.keyboard("{Enter}");
  // Reads the page anew at each poll, because opening another task may replace the element.
  const shown = () => document.querySelector("[data-task-title]")?.textContent;
  await expect.poll(shown).toBe("Viết lại trang giới thiệu");
  await expect.element(row(/Viết lại trang giới thiệu/)).toHaveAttribute("aria-current", "true");

  // A second visit gives the history two entries, so that Alt with the left arrow has somewhere to
  // return to, and the forward button then leads here again.
  await row(/Dịch thư gửi xưởng/).click();
  await expect.poll(shown).toBe("Dịch thư gửi xưởng in hộp");
  await userEvent.keyboard("{Alt>}{ArrowLeft}{/Alt}");
  await expect.poll(shown).toBe("Viết lại trang giới thiệu");
  await row(t("ui.sidebar.forward")).click();
  await expect.poll(shown).toBe("Dịch thư gửi xưởng in hộp");
});

test("removes a quick task after a question on its row", async () => {
  const bridge = await openShop();
  const menus = rail().getByRole("button", { name: t("ui.tasks.menu") });
  // Counts from zero, so this is the second menu in the rail. The last check shows whose it is.
  await menus.nth(1).click();
  await role("button", { name: t("ui.loose.remove") }).click();
  const question = rail().getByRole("alertdialog");
  await expect.element(question).toHaveTextContent(t("ui.loose.removeConfirm"));
  expect(await accessibilityFaults()).toEqual([]);

  bridge.failNext("projects.remove", "failed", "projects.error.remove_busy");
  await question.getByRole("button", { name: t("ui.loose.removeYes") }).click();
  await expect.element(rail().getByRole("alert")).toBeVisible();
  // After the failure the row shows the error in place of the question, so the second try has to
  // start from the menu again.
  await menus.nth(1).click();
  await role("button", { name: t("ui.loose.remove") }).click();
  await question.getByRole("button", { name: t("ui.loose.removeYes") }).click();
  await expect.element(row(/Dịch thư gửi xưởng/)).not.toBeInTheDocument();
});

test("lists only what is asked for, and folds away", async () => {
  const bridge = await openShop();
  await row(/Trang đặt bánh Bếp Mây/).click();
  await expect.element(row(/Chuyển khoản bằng mã QR/)).toBeVisible();
  expect(await controlsBeyondTab()).toEqual([]);
  const filter = rail().getByRole("button", { name: t("ui.sidebar.filter") });
  await filter.click();
  await role("radio", { name: t("ui.sidebar.filter.running") }).click();
  await expect.element(rail().getByText(t("ui.sidebar.noMatch"))).toBeVisible();
  const { tasks } = shop();
  // A copy of the project's second task, changed only in its running flag. The event alone must
  // bring the row back under the filter, without a reload.
  const task = { ...tasks!["dat-banh"]![1]!, running: true };
  bridge.emit({ kind: "task", projectId: "dat-banh", task });
  await expect.element(row(/Chuyển khoản bằng mã QR/)).toBeVisible();

  await row(t("ui.sidebar.collapse")).click();
  await expect.element(row(t("ui.sidebar.expand"))).toBeVisible();
  // The count of 1 is the task that the event above set running.
  const badge = rail().getByTitle(t("ui.tasks.railBadge", { count: 1 }), { exact: true });
  await expect.element(badge).toHaveTextContent("1");
  expect(await accessibilityFaults()).toEqual([]);
});
