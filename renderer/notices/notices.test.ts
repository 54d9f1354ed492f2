/*
 * Follows a failure from its cause to its signature and class, then through the repeat counter,
 * and last to the place where its notice may stand.
 */
import { expect, test } from "vitest";
import { errorClass, errorSignature } from "./error-signature.ts";
import { createRepeatCounter, noticeFromIpcError, noticeInScope } from "./notice-record.ts";

// Each row holds a cause, its signature and its class. "Mã 3" does not have the form of a known
// detail, so its field stays empty, while the category alone still makes it transient.
test.each([
  [
    { kind: "chat", category: "cli_crashed", detail: "exit_-1" },
    "chat|cli_crashed|exit_-1",
    "other",
  ],
  [{ kind: "chat", category: "timeout", detail: "Mã 3" }, "chat|timeout|", "transient"],
  [
    { kind: "chat", category: "bad_output", detail: "structured_output" },
    "chat|bad_output|structured_output",
    "no_retry",
  ],
  [{ kind: "ipc", code: "failed" }, "ipc|failed||", "other"],
  [
    { kind: "ipc", code: "failed", key: "errors.file_unreadable" },
    "ipc|failed|errors.file_unreadable|",
    "no_retry",
  ],
  [
    { kind: "ipc", code: "failed", key: "publish.error.upload_failed", reason: "http_503" },
    "ipc|failed|publish.error.upload_failed|http_503",
    "transient",
  ],
  [
    { kind: "ipc", code: "failed", key: "publish.error.upload_failed", reason: "http_404" },
    "ipc|failed|publish.error.upload_failed|http_404",
    "other",
  ],
] as const)("%j is known as %s: %s", (cause, signature, kind) => {
  expect(errorSignature(cause)).toBe(signature);
  expect(errorClass(signature)).toBe(kind);
});

test("counts one failure in a row, until it changes or the operation succeeds", () => {
  const counter = createRepeatCounter();
  const fail = (reason?: string) =>
    noticeFromIpcError(counter, "projects.load", { code: "failed", reason })?.count;
  // The reason is part of the signature, so "other" starts again at 1. Going back gives 1 too,
  // since the counter remembers just the last signature.
  expect([fail(), fail(), fail("other"), fail()]).toEqual([1, 2, 1, 1]);
  // A cancelled request never reaches the counter, so the next failure goes on from 1 to 2.
  expect(noticeFromIpcError(counter, "projects.load", { code: "cancelled" })).toBeUndefined();
  expect(fail()).toBe(2);
  counter.succeeded("projects.load");
  expect(fail()).toBe(1);
});

test("a notice stands in its own place only", () => {
  const make = (scope?: string) =>
    noticeFromIpcError(createRepeatCounter(), "op", { code: "failed", key: "a" }, scope);
  expect(noticeInScope(make(), "a")).toBeDefined();
  expect(noticeInScope(make(), "b")).toBeUndefined();
  // The key matches, but a notice with a scope is compared by scope alone.
  expect(noticeInScope(make("p1"), "a")).toBeUndefined();
  expect(noticeInScope(make("p1"), "a", "p1")).toBeDefined();
});
