import { useState } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import "../styles/styles.css";
import { createFakeBridge } from "../dev-bridge/fake-bridge.ts";
import { branded, REAL_MESSAGES } from "../dev-bridge/worlds/brand.ts";
import { Root } from "./root.tsx";
import type { ScreenProps, Screens } from "../navigation/screen.ts";
import { createTranslator } from "../foundation/translator.ts";
import { PageTitle } from "../kit/text.tsx";
import { press } from "../testing/by-keyboard.ts";
import { accessibilityFaults, controlsBeyondTab } from "../testing/page-checks.ts";
import { createRepeatCounter, noticeFromIpcError } from "../notices/notice-record.ts";
import { RecoveryNotice } from "../notices/recovery-notice.tsx";
import { go } from "../navigation/go.ts";
import {
  openGuide,
  openHealth,
  postingHandoff,
  routeHooks,
  takeSettingsSection,
} from "../navigation/ways.ts";
import { ROUTES } from "../navigation/routes.ts";
import { getProjectsModel } from "../workspace/projects/projects-model.ts";

const t = createTranslator(REAL_MESSAGES.vi);
/**
 * Taken off its object the method would lose its "this", so it is bound to the page.
 */
const role = page.getByRole.bind(page);
const title = (name: string) => role("heading", { level: 1, name });

/**
 * Read by Website at each render, so a test can break and mend the screen while the shell stays
 * open.
 */
let broken = false;

/**
 * Its button hands a value along with the route, as the test of the handoff needs.
 */
function Home({ navigate }: ScreenProps) {
  return (
    <>
      <PageTitle textKey="nav.home" />
      <button onClick={() => navigate("posting", { from: { stage: 3, task: "ask-five" } })}>
        Viết bài cho việc này
      </button>
    </>
  );
}

function Website() {
  if (broken) throw new Error("a fault of the test");
  return <PageTitle textKey="nav.website" />;
}

/**
 * Without laBan and accounts, so the first test can see that the rail leaves out what has no
 * screen.
 */
const screens: Screens = {
  home: Home,
  projects: () => <PageTitle textKey="nav.projects" />,
  posting: () => <PageTitle textKey="nav.posting" />,
  website: Website,
  settings: () => <PageTitle textKey="nav.settings" />,
  feedback: () => <PageTitle textKey="nav.feedback" />,
};

// Some tests change the size or break a screen; the next one starts from the same ground.
beforeEach(async () => {
  await page.viewport(1280, 820);
  broken = false;
});

afterEach(() => vi.restoreAllMocks());

/**
 * The default is made anew at each call, so calls and events of one test don't reach another.
 * Waiting for the title makes sure that brand and texts have arrived.
 */
async function openShell(bridge = createFakeBridge(branded)) {
  await render(<Root bridge={bridge} screens={screens} />);
  await expect.element(title(t("nav.home"))).toBeVisible();
  return bridge;
}

test("names the window, speaks its language, and offers the screens that exist", async () => {
  await openShell();
  expect(document.title).toBe("Veltrana OS");
  expect(document.documentElement.lang).toBe("vi");
  // Once at the usual size and once at a small one, as the rail has less room there.
  for (const [width, height] of [
    [1280, 820],
    [900, 600],
  ] as const) {
    await page.viewport(width, height);
    expect(await accessibilityFaults()).toEqual([]);
    expect(await controlsBeyondTab()).toEqual([]);
    for (const route of ROUTES.filter((to) => screens[to])) {
      // The projects have no entry of their own in the rail and are reached by the button that
      // manages them.
      const mark = route === "projects" ? "[data-manage-projects]" : `[data-rail-item=${route}]`;
      await page.elementLocator(document.querySelector(mark)!).click();
      expect(document.querySelector("[data-route]")).toHaveAttribute("data-route", route);
      expect(await accessibilityFaults()).toEqual([]);
    }
    await role("button", { name: t("ui.sidebar.collapse") }).click();
    expect(
      document.querySelectorAll("[data-rail-item=laBan], [data-rail-item=accounts]"),
    ).toHaveLength(0);
    // Undoes the collapse, because the next size looks for the collapse button again.
    await role("button", { name: t("ui.sidebar.expand") }).click();
  }
});

test("says that it failed when the brand or the texts don't come, and stays closed", async () => {
  // The document is the same for all tests here, so a title set earlier would hide whether this
  // start sets one.
  document.title = "";
  const bridge = createFakeBridge(branded);
  bridge.failNext("app.locale", "failed");
  await render(<Root bridge={bridge} screens={screens} />);
  // The key itself is shown, since the texts that would translate it are what failed to come.
  await expect.element(role("alert")).toHaveTextContent("errors.unknown");
  expect(document.title).toBe("");
});

test("a screen that throws leaves the rest working, and comes back when asked", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {}); // the view library reports the throw
  await openShell();
  // Only after the shell is open, so the fault is met on the way to the screen.
  broken = true;
  await role("button", { name: t("nav.website") }).click();
  await expect.element(role("heading", { name: t("ui.crash.title") })).toBeVisible();
  expect(await accessibilityFaults()).toEqual([]);
  await role("button", { name: t("ui.crash.home") }).click();
  await expect.element(title(t("nav.home"))).toBeVisible();
  // The screen is still broken, so going back to it throws again, and the retry below starts from
  // a crash.
  await role("button", { name: t("nav.website") }).click();
  // Mended before the press, because retry renders the screen at once.
  broken = false;
  await role("button", { name: t("ui.crash.retry") }).click();
  await expect.element(title(t("nav.website"))).toBeVisible();
});

test("hands a value to the next screen, and tells who hides behind the page first", async () => {
  // Error reports and routes go into one list, so their order among each other can be checked too.
  const heard: string[] = [];
  vi.spyOn(console, "error").mockImplementation((text: string) => heard.push(text));
  // The first hook throws on purpose: the second must still be called, and the navigation must
  // still happen.
  const offs = [
    routeHooks.add(() => {
      throw new Error("a fault of the test");
    }),
    routeHooks.add((route) => heard.push(route)),
  ];
  await openShell();
  await role("button", { name: "Viết bài cho việc này" }).click();
  await expect.element(title(t("nav.posting"))).toBeVisible();
  expect(postingHandoff()).toEqual({ from: { stage: 3, task: "ask-five" } });
  await role("button", { name: t("nav.website") }).click();
  // The value was meant for the posting screen alone and is gone after the next change of route.
  expect(postingHandoff()).toBeUndefined();
  // The hooks live outside the shell and would otherwise go on throwing in later tests.
  offs.forEach((off) => off());
  // Two changes of route with two entries each: the failed hook is reported, then the next hook
  // hears the route.
  expect(heard).toEqual(["route_hook_failed", "posting", "route_hook_failed", "website"]);
});

test("a screen begins at its top, and without the accounts that were open before", async () => {
  // At 3,000 pixels the page is far taller than the window's 820, so there is something to scroll.
  const tall = (textKey: string) => () => (
    <div style={{ height: 3_000 }}>
      <PageTitle textKey={textKey} />
    </div>
  );
  const pages = { home: tall("nav.home"), settings: tall("nav.settings") };
  await render(<Root bridge={createFakeBridge(branded)} screens={pages} />);
  await role("button", { name: /^Codex/ }).click();
  await expect.element(role("dialog")).toBeVisible();
  const main = role("main").element();
  main.scrollTop = 2_000;
  await press(role("button", { name: t("nav.settings") }));
  await expect.element(title(t("nav.settings"))).toBeVisible();
  // The scroll area stays the same element from screen to screen and would keep its 2,000 unless
  // it is set back.
  expect(main.scrollTop).toBe(0);
  await press(role("button", { name: t("nav.home") }));
  await expect.element(title(t("nav.home"))).toBeVisible();
  // Checked on the screen where the accounts were opened, so that they don't return with it.
  await expect.element(role("dialog")).not.toBeInTheDocument();
});

test("goes where any part of the page says, and where the main process says", async () => {
  const bridge = await openShell();
  openHealth();
  await expect.element(title(t("nav.settings"))).toBeVisible();
  // The section can be taken once. The second call finds nothing, so a later visit to the settings
  // isn't sent to health again.
  expect([takeSettingsSection(), takeSettingsSection()]).toEqual(["health", undefined]);

  // The part after the # has to survive, as it leads to the place within the guide.
  openGuide("codex#sandbox");
  expect(bridge.calls.at(-1)).toEqual({
    channel: "app.openExternal",
    request: { url: "https://veltrana.example/guide/codex#sandbox" },
  });

  bridge.emit({ kind: "taskFocus", projectId: "p1", taskId: "t1" });
  await expect.element(title(t("nav.projects"))).toBeVisible();

  go({ to: "projects", project: "p2" });
  // Read without waiting: the project has to be open in the model as soon as go returns.
  expect(getProjectsModel(bridge).store.get().openId).toBe("p2");

  bridge.emit({ kind: "app_error", category: "network" });
  // A second error while the first is shown takes its place, and only one dialog is there to be
  // found.
  bridge.emit({ kind: "app_error", category: "timeout" });
  const dialog = role("alertdialog", { name: t("errors.explain.title") });
  await expect.element(dialog).toHaveTextContent(t("errors.category.timeout"));
  // With the focus on the button, the Enter below closes the dialog without a mouse.
  await expect.element(role("button", { name: t("errors.explain.close") })).toHaveFocus();
  expect(await accessibilityFaults()).toEqual([]);
  await userEvent.keyboard("{Enter}");
  await expect.element(dialog).not.toBeInTheDocument();

  bridge.emit({ kind: "held_drained", count: 2 });
  await expect
    .element(role("status"))
    .toHaveTextContent(t("ui.publish.held.drained", { count: 2 }));
});

test("a failure that comes back offers the way to us, and takes one press at a time", async () => {
  const bridge = createFakeBridge(branded);
  let finish = () => {};
  // Stays pending until the test calls finish, which each retry sets anew. That gives time to
  // press again while one is running.
  const retry = vi.fn(() => new Promise<void>((done) => (finish = done)));

  function Failing() {
    // Handed over as a function, so React makes one counter and keeps it. A new one at each render
    // would forget the failures before.
    const [counter] = useState(createRepeatCounter);
    const [notice, setNotice] = useState(() =>
      noticeFromIpcError(counter, "home.load", { code: "failed" }),
    );
    return (
      <>
        <PageTitle textKey="nav.home" />
        <button
          onClick={() => setNotice(noticeFromIpcError(counter, "home.load", { code: "failed" }))}
        >
          Hỏng lần nữa
        </button>
        {notice && (
          <RecoveryNotice record={notice} retry={retry} dismiss={() => {}} projectId="p1" />
        )}
      </>
    );
  }

  await render(<Root bridge={bridge} screens={{ home: Failing }} />);
  const again = role("button", { name: t("ui.notice.retry") });
  await expect.element(again).toBeVisible();
  // One failure alone does not yet offer the way to us.
  expect(document.querySelector("[data-notice-escalated]")).toBeNull();

  // The same failure under the same name, counted by the same counter, is what raises the notice.
  await role("button", { name: "Hỏng lần nữa" }).click();
  await expect.element(page.getByText(t("ui.notice.escalated"))).toBeVisible();
  (again.element() as HTMLElement).focus();
  // Both presses fall while the first retry is pending, and the second must be dropped.
  await userEvent.keyboard("{Enter}{Enter}");
  expect(retry).toHaveBeenCalledTimes(1);
  finish();
  // The button takes presses again only when the retry has settled, so the third Enter has to wait
  // for this.
  await expect.element(again).not.toHaveAttribute("aria-busy");
  // Goes to the same button without a new focus call, so the focus must have stayed there while it
  // was busy.
  await userEvent.keyboard("{Enter}");
  expect(retry).toHaveBeenCalledTimes(2);

  // Makes the next request for the log folder fail, to see that the notice tells this failure as
  // well.
  bridge.failNext("app.openLogFolder", "not_implemented");
  await role("button", { name: t("ui.common.openLogFolder") }).click();
  await expect.element(page.getByText(t("ui.error.not_implemented"))).toBeVisible();
  await role("button", { name: t("ui.notice.feedback") }).click();
  await expect.element(role("button", { name: t("ui.notice.openFeedback") })).toBeVisible();
  // The diagnostics are copied, for the project of the notice, before the way to the feedback
  // screen is used.
  expect(bridge.calls.at(-1)).toEqual({
    channel: "feedback.copyDiagnostics",
    request: { projectId: "p1" },
  });
  expect(await accessibilityFaults()).toEqual([]);
});
