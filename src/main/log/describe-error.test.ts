/*
 * Checks that describeError turns whatever was thrown into fields fit for the log, that
 * scrubErrorText replaces paths, addresses and keys, and that swallow survives a log that fails.
 * Errors are built by hand with the extra fields that system and process errors carry. Each table
 * row pairs an input with its complete result, so a field that slips through fails the case.
 */
import { IpcHandlerError } from "@app/shared/ipc/errors";
import { expect, test } from "vitest";
import { describeError, swallow } from "./describe-error.ts";
import { scrubErrorText } from "./scrub.ts";

const withFields = (error: Error, fields: object) => Object.assign(error, fields);

// "timeout" is a listed message, yet an own stderr field outranks it and gives "<process output>".
// The code "unsupported" becomes "other" because only listed system codes pass, while the same
// word passes as a message. The key tasks.error.storeUnreadable is dropped for its capital letter.
test.each<[string, unknown, object]>([
  ["a known word", new Error("git_missing"), { name: "Error", code: null, message: "git_missing" }],
  [
    "a sentence",
    new Error("no C:\\an\\key.txt"),
    { name: "Error", code: null, message: "<withheld>" },
  ],
  [
    "text that does not parse",
    new SyntaxError('"secret" is not JSON'),
    { name: "SyntaxError", code: null, message: "syntax_error" },
  ],
  [
    "what a process printed",
    withFields(new Error("timeout"), { code: 128, stderr: "token" }),
    { name: "Error", code: "128", message: "<process output>" },
  ],
  [
    "a system error",
    withFields(new Error("ENOENT: /home/an"), { code: "ENOENT" }),
    { name: "Error", code: "ENOENT", message: "<withheld>" },
  ],
  [
    "a code of somebody else",
    withFields(new Error("timeout"), { code: "an@example.com" }),
    { name: "Error", code: "other", message: "timeout" },
  ],
  [
    "a refusal with its text",
    new IpcHandlerError("unsupported", "secrets.error.encryption_unavailable"),
    {
      name: "IpcHandlerError",
      code: "other",
      message: "unsupported",
      key: "secrets.error.encryption_unavailable",
    },
  ],
  [
    "a key that is no locale key",
    new IpcHandlerError("failed", "tasks.error.storeUnreadable"),
    { name: "IpcHandlerError", code: "other", message: "failed" },
  ],
  [
    "a key on another error",
    withFields(new Error("timeout"), { key: "errors.unknown" }),
    { name: "Error", code: null, message: "timeout" },
  ],
  ["a text", "no error", { name: "non_error", code: null, message: "string" }],
  ["nothing", null, { name: "non_error", code: null, message: "object" }],
  [
    "an error that cannot be read",
    Object.defineProperty(new Error("x"), "code", {
      get() {
        throw new Error("no");
      },
    }),
    { name: "unknown", code: null, message: "unreadable" },
  ],
])("%s", (_case, thrown, description) => {
  expect(describeError(thrown)).toEqual(description);
});

// A drive path may hold spaces and ends at the line break, which a later pattern turns into a
// space. In the web address the match starts at the two slashes and stops before the question
// mark. The last row is cut by code points: 300 of them are 150 pairs of emoji and space, so no
// emoji is halved.
test.each([
  ["open D:\\Công ty\\a b.txt\nnext", "open <path> next"],
  ["open \\\\server\\share\\x", "open <path>"],
  ["see /home/an/x and https://example.com/a?b", "see <path> and https:<path>?b"],
  ["mail an.nguyen@example.com.vn now", "mail <email> now"],
  [`key ${"sk-"}abcdefghijkl`, "key <secret>"],
  ["a".repeat(64), "<secret>"],
  ["a\tb", "a b"],
  ["😀 ".repeat(400), "😀 ".repeat(150)],
])("scrubs %j", (text, clean) => {
  expect(scrubErrorText(text)).toBe(clean);
});

test("a swallowed error leaves a line and never fails", () => {
  const lines: unknown[] = [];
  const log = {
    info: (...line: unknown[]) => lines.push(["info", ...line]),
    warn: () => {
      throw new Error("disk full");
    },
  };
  // This log has no log method, so a debug line falls back to info.
  swallow(log, "tidy_failed", new Error("timeout"), "debug");
  // The default level is warn, which throws here; swallow catches that, and only the first line
  // remains.
  swallow(log, "tidy_failed", new Error("timeout"));
  expect(lines).toEqual([
    ["info", "tidy_failed", { name: "Error", code: null, message: "timeout" }],
  ]);
});
