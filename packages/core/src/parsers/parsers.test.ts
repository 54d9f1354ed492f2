/*
 * Checks the text helpers of the parsers with small tables, then feeds hand-made lines to the
 * Claude and Antigravity parsers. The helper tests compare one input with one output. The parser
 * tests build a new parser for each case, push lines in the order a run would print them, and look
 * at the events that come back, with `end` called last where it matters. Recorded output of whole
 * runs isn't used here.
 */
import { expect, test } from "vitest";
import * as antigravity from "./antigravity.ts";
import * as claude from "./claude.ts";
import { parseResetAt } from "./codex.ts";
import { classifyCliStop, classifyText } from "./failure-text.ts";
import { commandDescription, relativeTarget, urlHost, withoutShell } from "./tool-target.ts";

// Several cases fix the order and the limits of the patterns. A full stop before a space parts
// "account" from "suspended"; a network word outweighs "model not found"; and 14290 isn't read as
// 429, because the code must stand as a number of its own.
test.each([
  ["Your account has been suspended. Contact support", "account_restricted"],
  ["Your account. It was suspended", "unknown"],
  ["API Error: 429 Too Many Requests", "quota"],
  ["Credit balance is too low", "quota"],
  ["model: claude-x not found", "model_unavailable"],
  ["The model file was not found", "unknown"],
  ["data/model.json does not exist", "unknown"],
  ["Model not found: network error", "network"],
  ["Invalid model response", "unknown"],
  ["Invalid API key, please run /login", "auth"],
  ["Your organization has disabled Claude subscription access", "auth"],
  ["connect ECONNRESET", "network"],
  ["Selected model is at capacity. Please try a different model.", "network"],
  ["port 14290 is taken", "unknown"],
])("%s: %s", (text, category) => {
  expect(classifyText(text)).toBe(category);
});

// A missing program is only believed before the first event, so the same ENOENT text gives null
// once the run has started. The last case gives null because "rate limit" already makes it a quota
// failure.
test.each([
  ["error: unexpected argument '--x' found", true, "cli_too_old"],
  ["spawn ENOENT", false, "cli_missing"],
  ["spawn ENOENT", true, null],
  ["Not inside a trusted directory and --skip-git-repo-check was not specified.", false, "not_git"],
  ["unexpected argument, rate limit", false, null],
])("standard error '%s' (started: %s) means %s", (stderr, started, cause) => {
  expect(classifyCliStop(stderr, started)).toBe(cause);
});

// Windows paths match their folder whatever the case of the letters, the others only when the case
// agrees. The folder must end at a separator, so "shop-two" isn't inside "shop". A path outside
// the folder stays absolute, though its backslashes are turned.
test.each([
  ["C:\\Work\\Shop\\src\\a.txt", "c:/work/shop", "src/a.txt"],
  ["C:\\Work\\Shop", "c:/work/shop/", "."],
  ["D:\\other\\b.txt", "c:/work/shop", "D:/other/b.txt"],
  ["/home/an/Shop/a.txt", "/home/an/shop", "/home/an/Shop/a.txt"],
  ["/home/an/shop-two/a.txt", "/home/an/shop", "/home/an/shop-two/a.txt"],
  ["/home/an/shop/a.txt", undefined, "/home/an/shop/a.txt"],
])("%s seen from %s is %s", (path, cwd, target) => {
  expect(relativeTarget(path, cwd)).toBe(target);
});

// Only a shell that is handed a command as text is taken away, along with the outer quotes and the
// escapes inside them. "bash build.sh" runs a script and stays whole.
test.each([
  ["/bin/bash -lc 'cat note.txt'", "cat note.txt"],
  [`/bin/zsh -lc "echo 'it is' \\"fine\\""`, `echo 'it is' "fine"`],
  [
    `"C:\\Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe" -NoProfile -Command 'Get-Item a'`,
    "Get-Item a",
  ],
  ["npm test", "npm test"],
  ["bash build.sh", "bash build.sh"],
])("%s is %s", (command, plain) => {
  expect(withoutShell(command)).toBe(plain);
});

// The port belongs to the host and stays, while text that is no address gives an empty string.
// Line breaks and runs of spaces in a description shrink to one space.
test("targets of other kinds", () => {
  expect(urlHost("https://Example.COM:8443/a")).toBe("example.com:8443");
  expect(urlHost("not an address")).toBe("");
  expect(commandDescription(" Build \n the  page ")).toBe("Build the page");
});

// Both sides are built in local time, so the cases don't depend on the computer's time zone. A
// date that `Date` would roll over, such as Feb 30th, must give null.
test.each([
  ["try again at Jan 5th, 2027 9:05 am", new Date(2027, 0, 5, 9, 5)],
  ["Try again at Sep. 3, 2027 12:30 AM", new Date(2027, 8, 3, 0, 30)],
  ["try again at September 3rd, 2027 12:30pm.", new Date(2027, 8, 3, 12, 30)],
  ["try again at Jan 32nd, 2027 9:05 am", null],
  ["try again at Feb 30th, 2027 9:05 am", null],
  ["try again at Jan 5th, 2027 13:05 am", null],
  ["try again at 3:19 AM.", new Date(2027, 1, 2, 3, 19)],
  ["try again at 11:19 PM.", new Date(2027, 1, 1, 23, 19)],
  ["try again at 12:00 PM.", new Date(2027, 1, 1, 12, 0)],
])("%s", (text, at) => {
  // Noon and five seconds on February 1st, since months count from 0. The five seconds make "12:00
  // PM" already past, yet it must stay on this day.
  const now = new Date(2027, 1, 1, 12, 0, 5).getTime();
  expect(parseResetAt(text, now)).toBe(at?.toISOString() ?? null);
});

const line = (record: unknown): string => JSON.stringify(record);

test("unreadable lines are told once, and the run goes on", () => {
  const parser = claude.createParser();
  expect(parser.push("  \r")).toEqual([]);
  // One half isn't JSON and the other is JSON but no record; both count as unreadable. The blank
  // line pushed before must not count, or the error would come at index 19 instead of 20.
  const told = Array.from({ length: 25 }, (_, at) => parser.push(at % 2 ? "[]" : "npm notice"));
  expect(told.flat()).toEqual([{ type: "error", category: "bad_output", detail: "skipped_lines" }]);
  expect(told[20]).toHaveLength(1);
  const result = line({ type: "result", subtype: "success", session_id: "s" });
  expect(parser.push(result).at(-1)).toEqual({
    type: "run_finished",
    status: "success",
    sessionId: "s",
  });
  // The run has already finished, so even exit code 1 adds nothing.
  expect(parser.end(1, "")).toEqual([]);
});

test.each([
  ["/home/an/.claude/plans/shop.md", []],
  ["/work/shop/plans/shop.md", ["plans/shop.md"]],
  ["plans/shop.md", ["plans/shop.md"]],
])("a plan written to %s is told as edits of %j", (file_path, targets) => {
  const parser = claude.createParser({ structuredOutput: false, home: "/home/an/.claude" });
  // The folder of the run comes from this line, so it must be pushed before the edit;
  // "/work/shop/plans/shop.md" is then told as "plans/shop.md".
  parser.push(line({ type: "system", subtype: "init", cwd: "/work/shop" }));
  const content = [{ type: "tool_use", id: "t", name: "Write", input: { file_path } }];
  const events = parser.push(line({ type: "assistant", message: { content } }));
  expect(events).toEqual(targets.map((target) => ({ type: "tool_call", kind: "edit", target })));
});

test("a to-do list written whole keeps its first twenty sound items", () => {
  const parser = claude.createParser();
  const write = (todos: unknown) =>
    parser.push(
      line({
        type: "assistant",
        message: { content: [{ type: "tool_use", id: "t", name: "TodoWrite", input: { todos } }] },
      }),
    );
  const todos = Array.from({ length: 25 }, (_, at) => ({ content: `${at}`, status: "completed" }));
  // The two unsound entries stand in front on purpose: they must be dropped before the list is cut
  // to twenty. Cutting first would leave 18 items.
  const [event] = write([{ content: "x", status: "later" }, 7, ...todos]);
  expect(event).toMatchObject({
    type: "todo",
    items: { length: 20, 0: { text: "0", state: "done" } },
  });
  expect(write([])).toEqual([]);
});

const step = (step_update: object): string => line({ event: "step_update", step_update });
const agyResult = (result: object): string => line({ event: "result", result });
const refusal = step({
  step_type: "tool",
  state: "ERROR",
  tool_name: "run_command",
  error: { message: "Permission check failed for command `npm i`" },
});

// A failed step is told as an error in any case, but the run still succeeds when the result
// carries an answer. The file case has the words of a refusal inside a longer sentence and must
// count as an ordinary failed step.
test.each([
  [
    "a refused command without an answer",
    [refusal, agyResult({ status: "SUCCESS" })],
    "agy_permission_denied",
    "error",
  ],
  [
    "a refused command with an answer",
    [refusal, agyResult({ status: "SUCCESS", response: "Done" })],
    "agy_permission_denied",
    "success",
  ],
  [
    "a failed step that names a file like a refusal",
    [
      step({
        step_type: "tool",
        state: "ERROR",
        tool_name: "view_file",
        error: "no permission check failed for command.txt",
      }),
      agyResult({ status: "SUCCESS" }),
    ],
    "agy_step_failed",
    "error",
  ],
  ["another status", [agyResult({ status: "FAILED" })], "status_failed", "error"],
  ["no status", [agyResult({})], "status_missing", "error"],
])("Antigravity: %s", (_name, lines, detail, status) => {
  const parser = antigravity.createParser();
  // `push` is handed over bare, so it has to work without its parser as `this`.
  const events = lines.flatMap(parser.push);
  // The first event isn't compared; after it exactly these two must follow, in this order.
  expect(events.slice(1)).toMatchObject([
    { type: "error", category: "unknown", detail },
    { type: "run_finished", status },
  ]);
});

// No line is pushed, so the error comes from standard error if that tells something, and otherwise
// from the exit code: 0 means that the result is missing, 3 that the tool crashed.
test.each([
  ['AGY_ERROR: {"code":429,"message":"Quota exhausted"}', 1, "quota", "agy_error"],
  ["AGY_ERROR: oops", 1, "unknown", "agy_error_unparsed"],
  ["warning\nYour account is suspended", 1, "account_restricted", "signin_blocked"],
  ["", 0, "bad_output", "no_result"],
  ["", 3, "cli_crashed", "exit_3"],
])("Antigravity ends with '%s' and code %d", (stderr, code, category, detail) => {
  expect(antigravity.createParser().end(code, stderr)).toEqual([
    { type: "error", category, detail },
    { type: "run_finished", status: "error", sessionId: "" },
  ]);
});
