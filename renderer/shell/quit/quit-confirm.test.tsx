/*
 * Runs the quit question in a browser page against a fake bridge. The whole Root is mounted by
 * open, quit events are emitted into it, and the checks read the dialog as well as the
 * app.quitAnswer calls that the bridge recorded. Controls are found by their text keys in the vi
 * messages, so a change of wording does not break a test.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import "../../styles/styles.css";
import { createFakeBridge, type FakeBridge } from "../../dev-bridge/fake-bridge.ts";
import type { FakeBridgeSeed } from "../../dev-bridge/seed.ts";
import { REAL_MESSAGES } from "../../dev-bridge/worlds/brand.ts";
import { notices } from "../../dev-bridge/worlds/trouble.ts";
import { Root } from "../root.tsx";
import { createTranslator } from "../../foundation/translator.ts";
import { SCREENS } from "../../screens.ts";
import { accessibilityFaults } from "../../testing/page-checks.ts";
import { registerQueueCount } from "../../workspace/chat/queue-count.ts";

const t = createTranslator(REAL_MESSAGES.vi);
const button = (key: string) => page.getByRole("button", { name: t(key), exact: true });
const question = page.getByRole("dialog");

async function open(seed: FakeBridgeSeed = {}): Promise<FakeBridge> {
  // The seed is spread last, so a test can replace any of the defaults before it.
  const bridge = createFakeBridge({ ...notices(), live: undefined, ...seed });
  await page.viewport(1280, 820);
  await render(<Root bridge={bridge} screens={SCREENS} />);
  // Root draws nothing while it loads. Waiting for this button means that the shell is on the page
  // before a test emits its first event.
  await expect.element(button("ui.update.restart")).toBeVisible();
  return bridge;
}

/**
 * The order of the calls is kept, so a test can check the whole exchange and not just the last
 * answer.
 */
const quitAnswers = ({ calls }: FakeBridge) =>
  calls
    .filter(({ channel }) => channel === "app.quitAnswer")
    .map(({ request }) => (request as { answer: string }).answer);

test("names the work that would stop before the window closes", async () => {
  // The queued count comes from this registration and not from the bridge, so it is taken back at
  // the end: the next test expects that nothing runs.
  const stopCounting = registerQueueCount(() => 2);
  const bridge = await open({ busy: { chats: 1 } });
  bridge.emit({ kind: "quit" });
  await expect.element(question).toHaveTextContent(t("ui.quitConfirm.titleClose"));
  expect(
    page
      .getByRole("listitem")
      .elements()
      .map((line) => line.textContent),
  ).toEqual(
    expect.arrayContaining([
      t("ui.quitConfirm.chats", { count: 1 }),
      t("ui.quitConfirm.queued", { count: 2 }),
    ]),
  );
  await expect.element(button("ui.quitConfirm.later")).toHaveFocus();
  expect(await accessibilityFaults()).toEqual([]);
  await userEvent.keyboard("{Escape}");
  await expect.element(question).not.toBeInTheDocument();
  bridge.emit({ kind: "quit" });
  await button("ui.quitConfirm.stop").click();
  // Each quit event gives two answers here: "shown" when the question appears, then "stay" for
  // Escape or "close" for the stop button.
  expect(quitAnswers(bridge)).toEqual(["shown", "stay", "shown", "close"]);
  stopCounting();
});

test("closes at once when nothing runs, and asks when nobody can tell", async () => {
  const bridge = await open({ busy: {} });
  bridge.emit({ kind: "quit" });
  await expect.poll(() => quitAnswers(bridge)).toEqual(["close"]);
  // With app.busy failing there is no proof that nothing runs, so the question must come up
  // instead of a silent close.
  bridge.failNext("app.busy", "failed");
  bridge.emit({ kind: "quit" });
  await expect.element(question).toBeVisible();
});

test("a restart gives its button back when it is put off, or another question comes first", async () => {
  // Holds the resolver of the latest app.busy request, so the test decides when that answer
  // arrives. Each new request replaces it.
  let answerBusy = () => {};
  const busy = { chats: 1, teams: 0, approvals: 0 };
  const bridge = await open({
    answers: {
      "app.busy": () => new Promise((done) => (answerBusy = () => done(busy))),
    },
  });
  const restart = button("ui.update.restart");
  bridge.emit({ kind: "quit" });
  await restart.click(); // while the window's own question is being prepared
  await expect.element(restart).toBeEnabled();
  answerBusy();
  await button("ui.quitConfirm.later").click();

  await restart.click();
  await expect.element(button("ui.update.restarting")).toBeVisible();
  answerBusy();
  await expect.element(question).toHaveTextContent(t("ui.quitConfirm.titleUpdate"));
  await userEvent.keyboard("{Escape}");
  await expect.element(restart).toBeVisible();

  await restart.click();
  // This failure comes after the user has agreed to stop the work, so it must show up as a failed
  // update.
  bridge.failNext("app.restartToUpdate", "failed", "errors.stale");
  answerBusy();
  await button("ui.quitConfirm.stop").click();
  await expect.element(page.getByText(t("ui.update.failed"))).toBeVisible();
});
