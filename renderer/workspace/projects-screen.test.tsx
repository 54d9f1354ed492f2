/*
 * Runs the projects screen inside the whole Root in a browser, against a fake bridge filled from
 * prepared worlds. The first test is one long walk by keyboard, from a computer that isn't set up
 * to a restored save point, and each step builds on the one before. The other two start from
 * worlds that already have projects and look at the list, a refused removal and renaming. Controls
 * are mostly found through the Vietnamese messages, so rewording a message doesn't break a lookup,
 * but the keys have to exist.
 */
import type { SetupCheck } from "@app/shared/ipc/setup";
import { beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import "../styles/styles.css";
import { createFakeBridge } from "../dev-bridge/fake-bridge.ts";
import { bareComputer } from "../dev-bridge/worlds/first-run.ts";
import { READY_CHECKS } from "../dev-bridge/worlds/furnished.ts";
import { many } from "../dev-bridge/worlds/many.ts";
import { shop } from "../dev-bridge/worlds/shop.ts";
import { REAL_MESSAGES } from "../dev-bridge/worlds/brand.ts";
import { Root } from "../shell/root.tsx";
import { createTranslator } from "../foundation/translator.ts";
import { press, tabTo } from "../testing/by-keyboard.ts";
import { controlsBeyondTab, expectSound } from "../testing/page-checks.ts";
import { ProjectsScreen } from "./projects-screen.tsx";

const t = createTranslator(REAL_MESSAGES.vi);
/**
 * Without exact, a name would also match buttons that merely contain it in a longer one.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
const heading = (name: string) => page.getByRole("heading", { name });

// Some tests shrink the window to 900 by 600, so the size is set back before each one.
beforeEach(() => page.viewport(1280, 820));

/**
 * Ninety seconds for the keyboard walk, which waits for the page at many steps; the other tests
 * keep the usual limit.
 */
const LONG_ROAD = { timeout: 90_000 };

test(
  "leads somebody without a mouse from a bare computer to a restored save point",
  LONG_ROAD,
  async () => {
    // The answer below reads this variable at each call, so assigning to it later changes what the
    // next setup.check returns.
    let checks: readonly SetupCheck[] = bareComputer().checks!;
    const bridge = createFakeBridge({
      ...bareComputer(),
      live: undefined,
      answers: { "setup.check": () => ({ checks }) },
    });
    await render(<Root bridge={bridge} screens={{ projects: ProjectsScreen }} />);
    await press(button(t("ui.sidebar.manageProjects")));
    await expect.element(heading(t("ui.firstRun.title"))).toBeVisible();
    await expectSound();

    await press(button(t("ui.firstRun.start")));
    const createFirst = button(t("ui.firstRun.createFirst"));
    await expect.element(createFirst).toBeDisabled();
    checks = READY_CHECKS;
    // The new checks go unseen until the screen asks again, and this event makes it do so. It has
    // to come after the assignment, or the old checks would be answered once more and the button
    // would stay disabled.
    bridge.emit({ kind: "logins" });
    await expect.element(createFirst).toBeEnabled();
    await press(createFirst);

    await tabTo(page.getByRole("checkbox", { name: t("projects.template.landing_vietqr.title") }));
    // Space toggles the checkbox that has focus, so tabTo has to come first.
    await userEvent.keyboard(" ");
    // The price is given in words, which the form refuses at the first submit. The other answers
    // stay in the form, and only the price is typed again.
    const answers = [
      ["title", "Trang đặt bánh Bếp Mây"],
      ["shopName", "Bếp Mây"],
      ["product", "Hộp 6 bánh hạnh nhân"],
      ["price", "ba trăm"],
      ["accountNumber", "0071000912345"],
      ["accountName", "Nguyễn Thị Mây"],
    ] as const;
    for (const [field, text] of answers) {
      await tabTo(page.getByRole("textbox", { name: t(`ui.projects.form.${field}`) }));
      await userEvent.keyboard(text);
    }
    await press(page.getByRole("combobox", { name: t("ui.projects.form.bankBin") }));
    // The bank is picked by its position and not by name, so the test doesn't depend on which
    // banks are listed.
    await userEvent.keyboard("{ArrowDown}{Enter}");
    await press(button(t("ui.projects.form.submit")));
    await expect.element(page.getByText(t("ui.projects.form.error.price"))).toBeVisible();
    await expectSound();
    await tabTo(page.getByRole("textbox", { name: t("ui.projects.form.price") }));
    // Control+A selects the refused text, so the new price replaces it instead of being added to
    // it. Enter submits, and 300.000, with a dot between the thousands, has to reach the bridge as
    // the number 300000.
    await userEvent.keyboard("{Control>}a{/Control}300.000{Enter}");

    await expect.element(page.getByText(t("ui.tasks.mainTitle")).first()).toBeVisible();
    expect(bridge.calls).toContainEqual({
      channel: "projects.createFromTemplate",
      request: expect.objectContaining({ price: 300_000, title: "Trang đặt bánh Bếp Mây" }),
    });

    await press(button(t("ui.tasks.menu")));
    await press(button(t("ui.tasks.rename")));
    const name = page.getByRole("textbox", { name: t("ui.tasks.renameLabel") });
    // The keyboard types into whatever has focus, so this wait also keeps the new name from going
    // elsewhere.
    await expect.element(name).toHaveFocus();
    await expectSound();
    await userEvent.keyboard("Trang đầu tiên{Enter}");
    // Waits for the renaming to end, because the next line reads the DOM once and doesn't retry.
    await expect.element(name).not.toBeInTheDocument();
    expect(document.querySelector("[data-task-title]")).toHaveTextContent("Trang đầu tiên");

    await tabTo(page.getByRole("tab", { selected: true }));
    // The selected tab is the chat, so one step to the right is the save points, and Enter opens
    // them.
    await userEvent.keyboard("{ArrowRight}{Enter}");
    await page.viewport(900, 600);
    await press(button(t("ui.savePoints.restore")).last());
    await press(button(t("ui.savePoints.confirm")));
    // ratio 1 asks for the whole message to be in view in the small window, not just to be on the
    // page.
    await expect.element(page.getByText(t("ui.savePoints.restored"))).toBeInViewport({ ratio: 1 });
    await expectSound();
  },
);

test("lists many projects without cutting a name", async () => {
  const bridge = createFakeBridge({ ...many(), live: undefined });
  await render(<Root bridge={bridge} screens={{ projects: ProjectsScreen }} />);
  await button(t("ui.sidebar.manageProjects")).click();
  await expect.element(heading(t("ui.projects.title"))).toBeVisible();
  await page.elementLocator(document.querySelector("[data-project-row=du-an-0]")!).click();
  await expectSound();
  for (const title of document.querySelectorAll<HTMLElement>("[data-manage-title]"))
    expect(title.scrollWidth).toBeLessThanOrEqual(title.clientWidth);
});

test("says what keeps a project in the list, and lets a name be changed or left", async () => {
  await page.viewport(900, 600);
  const bridge = createFakeBridge({ ...shop(), live: undefined });
  await render(<Root bridge={bridge} screens={{ projects: ProjectsScreen }} />);
  await button(t("ui.sidebar.manageProjects")).click();
  expect(await controlsBeyondTab()).toEqual([]);
  // The locator is resolved anew at each use. It matches so-thu-chi, which isn't in the title, so
  // it still finds the card after the title has changed.
  const card = page.getByRole("listitem").filter({ hasText: "so-thu-chi" });
  await card.getByRole("button", { name: t("ui.projects.manage.remove") }).click();
  const question = page.getByRole("dialog");
  await question.getByRole("button", { name: t("ui.projects.manage.removeYes") }).click();
  // The removal was confirmed, yet the card is still there and names two held posts as the reason.
  await expect.element(card).toHaveTextContent(t("projects.blocked.held_post", { count: 2 }));
  await expect.element(card.getByRole("alert")).toBeInViewport({ ratio: 1 });

  const rename = card.getByRole("button", { name: t("ui.projects.manage.rename") });
  await rename.click();
  await userEvent.keyboard("Sổ{Escape}");
  await expect.element(card.getByRole("heading")).toHaveTextContent("Sổ thu chi 2026");
  // Focus has to return to the button that opened the field, or somebody using the keyboard would
  // lose their place in the list.
  await expect.element(rename).toHaveFocus();
  await rename.click();
  await userEvent.keyboard("Sổ thu chi{Enter}");
  // Anchored at both ends: a plain string matches as a part, so the old title "Sổ thu chi 2026"
  // would pass as well.
  await expect.element(card.getByRole("heading")).toHaveTextContent(/^Sổ thu chi$/);
  await expectSound();
});
