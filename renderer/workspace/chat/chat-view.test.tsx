/*
 * Drives a real `TaskChat` in a browser by keyboard, pointer and clipboard, and checks both what
 * the page shows and which calls reached the fake bridge. A test makes its own bridge, opens the
 * chat with `openChat`, writes with `say` and then waits for elements to appear. Most use the
 * bakery's AI, which replies without a pause; the test of the queue plays the run's events itself.
 * `expectSound` is called at moments when the layout is under strain.
 */
import type { ApprovalEvent } from "@app/shared/ipc/events";
import type { RunEvent } from "@app/shared/runs/run-events";
import { beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { createFakeBridge, type FakeBridge } from "../../dev-bridge/fake-bridge.ts";
import { REAL_MESSAGES } from "../../dev-bridge/worlds/brand.ts";
import { shopReply } from "../../dev-bridge/worlds/replies.ts";
import { shop } from "../../dev-bridge/worlds/shop.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createTranslator } from "../../foundation/translator.ts";
import { accessibilityFaults, controlsBeyondTab } from "../../testing/page-checks.ts";
import { renderPage } from "../../testing/render-page.tsx";
import { getTasksModel } from "../tasks/tasks-model.ts";
import { TaskChat } from "./chat-view.tsx";

/**
 * Names are looked up by message key in the real Vietnamese texts, so rewording a message doesn't
 * break a test.
 */
const t = createTranslator(REAL_MESSAGES.vi);
const composer = () => page.getByRole("textbox", { name: t("ui.chat.composer") });
const button = (name: string) => page.getByRole("button", { name, exact: true });

const SIZES = [
  [1280, 820],
  [900, 600],
] as const;

// A test that fails inside `expectSound` may leave the small window behind, so each one starts
// from the large size.
beforeEach(() => page.viewport(1280, 820));

/** The bakery's AI works without waiting, except for its user. */
const bakery = () => createFakeBridge({ ...shop(), live: { reply: shopReply, pace: 0 } });

function openChat(bridge: PageBridge) {
  getTasksModel(bridge).attach(); // as the sidebar does
  // The fixed height gives `main` a border to overflow; without it the height check in
  // `expectSound` would say little.
  return renderPage(
    <main className="project-main" style={{ height: "100vh" }}>
      <TaskChat bridge={bridge} projectId="dat-banh" taskId="main" locale="vi" />
    </main>,
  );
}

async function say(text: string): Promise<void> {
  await expect.element(composer()).toBeVisible();
  // Focus is set directly instead of by a click, so the message is written without a pointer.
  // `userEvent.keyboard` reads `{` and `[` as the start of key names, so the text must not contain
  // them.
  (composer().element() as HTMLElement).focus();
  await userEvent.keyboard(`${text}{Enter}`);
}

async function expectSound(): Promise<void> {
  for (const [width, height] of SIZES) {
    await page.viewport(width, height);
    expect(await accessibilityFaults()).toEqual([]);
    const main = document.querySelector("main")!;
    // Content that is wider or higher than its box makes the scroll size exceed the client size,
    // which would mean that something has been pushed out of the window.
    expect(main.scrollWidth).toBeLessThanOrEqual(main.clientWidth);
    expect(main.scrollHeight).toBeLessThanOrEqual(main.clientHeight);
  }
  await page.viewport(1280, 820);
}

/** A key that comes with the question may have been meant for something else. */
const graceOver = () => new Promise((resolve) => setTimeout(resolve, 650));

test("somebody without a mouse sends a message, allows a step and sees what changed", async () => {
  const bridge = bakery();
  await openChat(bridge);
  await say("Cài phần mã QR giúp mình");
  const allow = page.getByRole("radio", { name: t("ui.approval.allow"), exact: true });
  // The panel takes the focus by itself, so a keyboard user need not search for it.
  await expect.element(allow).toHaveFocus();
  await expectSound();
  // The question has only just appeared, so the key has to wait until the grace time is over to
  // count as an answer.
  await graceOver();
  await userEvent.keyboard("1");

  await expect.element(page.getByText("Xong rồi.")).toBeVisible();
  // Once the step is answered the focus is back in the composer, ready for the next message.
  await expect.element(composer()).toHaveFocus();
  const file = button("dat-banh.html");
  (file.element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("Nhắn tin để lấy số tài khoản")).toBeVisible();
  await expectSound();
  expect(await controlsBeyondTab()).toEqual([]);
});

test("a declined step takes the user's own words to the AI", async () => {
  const bridge = bakery();
  await openChat(bridge);
  await say("Cài phần mã QR giúp mình");
  await expect.element(page.getByRole("radiogroup")).toBeVisible();
  await graceOver();
  // Looking first what it is allows nothing.
  document.querySelector<HTMLElement>("[data-approval-panel] summary")!.focus();
  // Enter on the summary unfolds the command and must not answer the question. The key `3`
  // afterwards still finds it open.
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("npm install qrcode", { exact: true })).toBeVisible();
  await userEvent.keyboard("3");
  const field = page.getByRole("textbox", { name: t("ui.approval.denyPlaceholder") });
  await expect.element(field).toHaveFocus();
  // The sentence contains a `1` on purpose: typed in the field it has to stay text, although the
  // same key allows the step elsewhere in the panel. The recorded call proves it, with `allow:
  // false` and the full sentence.
  await userEvent.keyboard("Dùng ảnh mã QR 1 có sẵn{Enter}");
  await expect.element(page.getByText("Vâng, mình không cài thêm gì.")).toBeVisible();
  expect(bridge.calls).toContainEqual({
    channel: "chat.answerApproval",
    request: expect.objectContaining({ allow: false, message: "Dùng ảnh mã QR 1 có sẵn" }),
  });
});

test("whoever presses twice has allowed one step, not the next one too", async () => {
  const bridge = bakery();
  const asked: ApprovalEvent[] = [];
  bridge.onEvent(({ event }) => {
    if (event.kind === "approval") asked.push(event);
  });
  await openChat(bridge);
  await say("Cài phần mã QR giúp mình");
  const allow = page.getByRole("radio", { name: t("ui.approval.allow"), exact: true });
  await expect.element(allow).toBeVisible();
  // A second approval with another id is already waiting when the double click comes, so the
  // second press could land on it.
  bridge.emit({ ...asked[0]!, requestId: "next", class: "send" });
  await allow.dblClick();
  const answers = bridge.calls.filter(({ channel }) => channel === "chat.answerApproval");
  // An array in `toMatchObject` has to match in length too, so this also proves that there was
  // exactly one answer, and that it went to the first request.
  expect(answers).toMatchObject([{ request: { requestId: asked[0]!.requestId } }]);
});

test("cells pasted from a spreadsheet stay text, a screenshot is attached", async () => {
  const bridge = bakery();
  await openChat(bridge);
  await expect.element(composer()).toBeVisible();
  // Each paste carries an image, and text only if some is given, as a spreadsheet puts both on the
  // clipboard.
  const paste = (text: string, name = "image.png") => {
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File(["x"], name, { type: "image/png" }));
    if (text) clipboardData.setData("text", text);
    const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
    // `dispatchEvent` gives `false` when a handler called `preventDefault`. So `true` means the
    // paste was left to the browser as text, and `false` that the chat took it over.
    return composer().element().dispatchEvent(event);
  };
  expect(paste("Bánh chuối\t120.000")).toBe(true);
  expect(paste("")).toBe(false);
  await expect.element(page.getByText("image.png")).toBeVisible();
  // Counted before the further pastes below: of the two so far, only the one without text was
  // attached.
  expect(bridge.calls.filter(({ channel }) => channel === "chat.attach")).toHaveLength(1);

  // However much is written and attached, the buttons stay in the window.
  const name = (n: number) => `${n} ${"Ảnh hộp quà Tết chụp ở tiệm ".repeat(4)}.png`;
  // Twelve files with long names and twelve lines of text are meant to fill the composer far
  // beyond its usual height.
  for (let n = 0; n < 12; n += 1) paste("", name(n));
  await expect.element(page.getByText(name(11))).toBeInTheDocument();
  await composer().fill("Sửa bảng giá\n".repeat(12));
  await expectSound();
});

test("the AI's questions are answered by keyboard", async () => {
  const bridge = bakery();
  await openChat(bridge);
  await say("Bạn cần hỏi gì không?");
  await expect.element(page.getByRole("checkbox", { name: "Giao tận nơi" })).toHaveFocus();
  await expectSound();
  expect(await controlsBeyondTab()).toEqual([]);
  (page.getByRole("checkbox", { name: "Đến tiệm lấy" }).element() as HTMLElement).focus();
  // Space ticks the focused box, two tabs lead on to the second question, `2` picks its answer,
  // and the last tab reaches the button that Enter presses.
  await userEvent.keyboard(" {Tab}{Tab}2{Tab}{Enter}");
  await expect.element(composer()).toHaveFocus();
  // The latest answer is the one of interest. Its answers are keyed by the full wording of each
  // question.
  const { request } = bridge.calls.findLast(({ channel }) => channel === "chat.answerApproval")!;
  expect(request).toMatchObject({
    answers: {
      "Khách nhận bánh bằng cách nào?": "Đến tiệm lấy",
      "Đơn từ bao nhiêu tiền thì cần đặt cọc?": "1.000.000 ₫",
    },
  });
});

test("what waited behind a failed run is still there, and goes when the user says so", async () => {
  // Counts the calls of `chat.send` and also numbers the runs, so the first message becomes `r1`
  // and the next one sent `r2`.
  let runs = 0;
  const bridge = createFakeBridge({
    ...shop(),
    live: undefined,
    answers: { "chat.send": () => ({ runId: `r${(runs += 1)}` }) },
  });
  await openChat(bridge);
  await say("Viết thực đơn");
  // `r1` has not ended, so this message goes into the queue instead of to the bridge.
  await say("Rồi in ra một tờ A5 cho quầy bánh, chữ to, có cả giá sỉ và giá lẻ của từng món");
  await expect.element(page.getByText(t("ui.chat.queueTitle", { count: 1 }))).toBeVisible();
  const tell = (event: RunEvent) => bridge.emit({ kind: "run", runId: "r1", event });
  tell({ type: "error", category: "network" });
  // The run ends with an error, and the queue has to stay put. Had it moved on by itself, the
  // button pressed below would not be there.
  tell({ type: "run_finished", status: "error", sessionId: "" });
  await expect.element(page.getByText(t("errors.category.network"))).toBeVisible();
  await expectSound();
  (button(t("ui.chat.queueSendNext")).element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  await expect
    .element(page.getByText(t("ui.chat.queueTitle", { count: 1 })))
    .not.toBeInTheDocument();
  // Two sends in all: the failed message and the queued one. The failed one was not sent again.
  expect(runs).toBe(2);
});

/** The same program, seen by a page that was loaded anew. */
const reloaded = ({ invoke, onEvent }: FakeBridge): PageBridge => ({
  contractVersion: 1,
  invoke,
  onEvent,
});

test("a page that is loaded anew takes up the run and its question", async () => {
  const bridge = bakery();
  let asked: ApprovalEvent | undefined;
  bridge.onEvent(({ event }) => {
    // Kept so that the same request can be put to the second page, with its original id.
    if (event.kind === "approval") asked = event;
  });
  const before = await openChat(bridge);
  await say("Cài phần mã QR giúp mình");
  await expect.element(page.getByRole("radiogroup")).toBeVisible();
  await before.unmount();

  // The new page gets another bridge object over the same `invoke` and `onEvent`, so it has to
  // fetch the conversation again.
  await openChat(reloaded(bridge));
  await expect.element(page.getByText("Cài phần mã QR giúp mình")).toBeVisible();
  await expect.element(page.getByText("Tạo mã QR theo số tiền của từng đơn")).toBeVisible();
  bridge.emit(asked!); // the program asks a new page again
  await expect.element(page.getByRole("radiogroup")).toBeVisible();
  await graceOver();
  await userEvent.keyboard("1");
  await expect.element(page.getByText("Xong rồi.")).toBeVisible();
  // The answer could come both from the history and from live events; it must be drawn only once.
  expect(page.getByText("Xong rồi.").elements()).toHaveLength(1);
});
