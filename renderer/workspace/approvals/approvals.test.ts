/*
 * Checks the approval keys, the model and the wording without drawing a component. The model tests
 * emit events on a fake bridge and read the store; the others call plain functions and compare
 * what they return. One helper builds a complete request, and each case overrides just the fields
 * it is about.
 */
import type { ApprovalEvent } from "@app/shared/ipc/events";
import { APPROVAL_TIMEOUT_MS } from "@app/shared/runs/approval-classes";
import { expect, test, vi } from "vitest";
import { createFakeBridge } from "../../dev-bridge/fake-bridge.ts";
import { approvalKeyAction } from "./approval-keys.ts";
import { approvalHeadline, rememberRow, targetPreview } from "./approval-words.ts";
import { getApprovals } from "./approvals-model.ts";
import { questionAnswers, type ApprovalItem } from "./approvals-state.ts";

const request = (part: Partial<ApprovalEvent> = {}): ApprovalEvent => ({
  kind: "approval",
  requestId: "a1",
  runId: "r1",
  tool: "Bash",
  target: "npm install",
  class: "install",
  inside: true,
  preset: "safe",
  ...part,
});

const rows = ["allow", "deny"] as const;
/**
 * The starting point for the key table: focus in the panel, the allow row active, no remember row
 * and no grace time. Each case changes a part of it.
 */
const press = { target: "panel", row: "allow", rows, modifier: false, grace: false } as const;

// Numbers belong to rows, not to positions: without a remember row, 2 does nothing and deny is
// still 3. During the grace time the arrows move but a number does not choose. With the focus
// nowhere, 1 works and Enter does not.
test.each([
  [{ key: "1" }, { kind: "choose", row: "allow" }],
  [{ key: "2" }, undefined],
  [{ key: "3" }, { kind: "choose", row: "deny" }],
  [{ key: "ArrowUp" }, undefined],
  [{ key: "ArrowDown" }, { kind: "focus", row: "deny" }],
  [
    { key: "ArrowDown", grace: true },
    { kind: "focus", row: "deny" },
  ],
  [{ key: "1", grace: true }, undefined],
  [{ key: "Escape" }, { kind: "deny" }],
  [{ key: "Enter", target: "nowhere" }, undefined],
  [
    { key: "1", target: "nowhere" },
    { kind: "choose", row: "allow" },
  ],
  [{ key: "1", target: "other" }, undefined],
  [{ key: "1", target: "field" }, undefined],
  [{ key: "Enter", target: "field" }, { kind: "submitDeny" }],
  [{ key: "1", modifier: true }, undefined],
] as const)("the key %j does %j", (part, action) => {
  expect(approvalKeyAction({ ...press, ...part })).toEqual(action);
});

test("an answered request is gone at once, and a refused answer is told", async () => {
  const bridge = createFakeBridge();
  const approvals = getApprovals(bridge);
  bridge.emit(request());
  // The same id a second time must not add a second item.
  bridge.emit(request());
  expect(approvals.store.get().items).toHaveLength(1);
  bridge.failNext("chat.answerApproval", "failed", "errors.stale");
  const answering = approvals.answer("a1", true);
  // Read before the await: the item has to leave the store in the synchronous part of answer, not
  // when the bridge replies.
  expect(approvals.store.get().items).toEqual([]);
  await answering;
  expect(approvals.store.get().errorKey).toBe("errors.stale");
});

test("a request goes with its run, and when the program has stopped waiting", () => {
  // Must come before the first emit, because receiving a request starts its timeout with
  // setTimeout.
  vi.useFakeTimers();
  try {
    const bridge = createFakeBridge();
    const { store } = getApprovals(bridge);
    bridge.emit(request());
    bridge.emit(request({ requestId: "a2", runId: "r2" }));
    const event = { type: "run_finished", status: "success", sessionId: "" } as const;
    // Ends r1 alone, so a1 goes and a2 is left for the timeout to remove.
    bridge.emit({ kind: "run", runId: "r1", event });
    expect(store.get().items.map(({ requestId }) => requestId)).toEqual(["a2"]);
    vi.advanceTimersByTime(APPROVAL_TIMEOUT_MS);
    expect(store.get().items).toEqual([]);
  } finally {
    vi.useRealTimers();
  }
});

test("answers go out in the order of the options, or not at all", () => {
  const item: ApprovalItem = {
    ...request(),
    questions: [
      { question: "Giao thế nào?", options: [{ label: "A" }, { label: "B" }], multiSelect: true },
    ],
  };
  // Ticked in the order B, A with a blank text of its own. The result is "A, B", since the options
  // set the order and the blank text trims away.
  const pick = { labels: ["B", "A"], other: true, text: "  " };
  expect(questionAnswers(item, [pick])).toEqual({ "Giao thế nào?": "A, B" });
  expect(questionAnswers(item, [{ ...pick, labels: [] }])).toBeUndefined();
  // "A, B, " and 2000 letters make 2006 characters, which must be over QUESTION_ANSWER_MAX for
  // this to hold.
  expect(questionAnswers(item, [{ ...pick, text: "x".repeat(2_000) }])).toBeUndefined();
});

test("says what is asked in words that fit", () => {
  const edit = request({ tool: "Edit", class: "inside" });
  expect(approvalHeadline(edit)).toEqual({ key: "ui.approval.headline.edit" });
  expect(approvalHeadline({ ...edit, tool: "Bash" })).toEqual({
    key: "ui.approval.headline.inside",
  });
  const remember = { kind: "read", value: "D:\\Ảnh\\2026\\Tết" } as const;
  // Outside the project the folder is named by its last two parts, with the path's own backslash
  // between them; inside, no value is given.
  expect(rememberRow(request({ remember, inside: false }))?.value).toBe("2026\\Tết");
  expect(rememberRow(request({ remember }))?.value).toBeUndefined();
  expect(targetPreview("a\nb\nc\r\nd")).toEqual({ text: "a\nb\nc", more: true });
  // One line, but 241 characters against a limit of 240.
  expect(targetPreview("x".repeat(241)).more).toBe(true);
});
