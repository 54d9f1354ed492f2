/*
 * Checks how a tool call is classed, which rule the user is offered to remember, and whether
 * remembered rules cover a later call. The tables for classes and for coverage use fixed Windows
 * paths as plain text and need no such files. The table for scratch folders needs real folders and
 * links, which are made before the tests and removed after them. Each row goes through
 * approvalDecision, and the coverage rows then hand its result on to coveredByRules.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { ApprovalClass } from "@app/shared/runs/approval-classes";
import { afterAll, beforeAll, expect, test } from "vitest";
import { approvalDecision, coveredByRules } from "./decision.ts";
import type { PolicyContext } from "./folders.ts";
import { loggedTool } from "./tools.ts";

/**
 * There are no scratch folders here, so writes outside the project in the first table are expected
 * as write_out and not write_temp.
 */
const WINDOWS: PolicyContext = {
  projectRoot: "C:\\Users\\u\\proj",
  home: "C:\\Users\\u",
  tempDirs: [],
};

// Each row gives a tool, its input, the expected class and the expected offer as "kind folder", or
// null for none. Inside the project the offer is the whole project folder, outside it the folder
// that holds the file. A path that is no text, such as 7, is treated as missing, and a write
// without a path counts as write_out with nothing to remember.
test.each<readonly [string, Record<string, unknown>, ApprovalClass, string | null]>([
  ["Edit", { file_path: "C:\\Users\\u\\proj\\src\\a.txt" }, "inside", "write C:\\Users\\u\\proj"],
  ["Read", { file_path: "/c/Users/u/proj/a.txt" }, "inside", "read C:\\Users\\u\\proj"],
  ["Read", { file_path: "C:\\Users\\u\\other\\a.txt" }, "read_out", "read C:\\Users\\u\\other"],
  ["Write", { file_path: "C:\\Users\\u\\proj\\..\\x\\a" }, "write_out", "write C:\\Users\\u\\x"],
  ["Write", { file_path: "\\\\server\\share\\a" }, "write_out", "write \\\\server\\share\\"],
  ["Write", { file_path: "a\\.. \\..\\x" }, "write_out", "write C:\\Users\\u\\proj\\a"],
  ["Read", { file_path: ".env" }, "secret", null],
  ["Read", { file_path: "C:\\Users\\u\\.codex\\auth.json" }, "secret", null],
  ["Read", { file_path: "D:\\data\\profiles\\codex-2\\auth.json" }, "secret", null],
  ["Edit", { file_path: "locales\\vi\\auth.json" }, "inside", "write C:\\Users\\u\\proj"],
  ["Edit", { file_path: ".git\\hooks\\pre-commit" }, "history", null],
  ["Grep", { pattern: "KEY", glob: ".env*" }, "secret", null],
  ["Grep", { pattern: "KEY" }, "inside", null],
  ["Read", {}, "read_out", null],
  ["Write", { file_path: 7 }, "write_out", null],
  ["WebFetch", { url: "http://127.0.0.1:3000/a" }, "local", null],
  ["WebFetch", { url: "https://a.example/.env" }, "secret", null],
  ["WebSearch", { query: "x" }, "web", null],
  ["TodoWrite", {}, "inside", null],
  ["mcp__mail__send", {}, "unknown", null],
  ["agy:edit", {}, "unknown", null],
])("%s %j", (tool, input, risk, offer) => {
  const { class: found, remember } = approvalDecision(tool, input, WINDOWS);
  expect(found).toBe(risk);
  expect(remember ? `${remember.kind} ${remember.value}` : null).toBe(offer);
});

test("a command's description is shown on one line, and never at length", () => {
  const input = { command: "ls", description: ` Xem\n${"x".repeat(200)}` };
  // The line break is taken out, not turned into a space, and the outer space is trimmed. Of the
  // 160 units allowed, "Xem" takes 3, which leaves 157 for the x's.
  expect(approvalDecision("Bash", input, WINDOWS).headline).toBe(`Xem${"x".repeat(157)}`);
  expect(loggedTool("mcp__bank__pay")).toBe("other");
});

/**
 * Gives a list of one, so that a row can use it directly as its rules and both can join several.
 */
const rule = (kind: "prefix" | "read" | "write", value: string) => [{ kind, value }];
const both = (...values: readonly string[]) => values.flatMap((value) => rule("prefix", value));
const bash = (command: string) => ["Bash", { command }] as const;
const file = (tool: string, path: string) => [tool, { file_path: path }] as const;

// Each command of a line has to pass by itself. In the two "npm test && cp" rows the rule speaks
// for cp alone, so npm test depends on the preset, which lets it through under balanced but not
// under safe. For files, a write rule covers reading too, but a read rule does not cover writing.
test.each([
  [bash("npm run build"), rule("prefix", "npm run"), "safe", true],
  [bash("C:\\node\\npm.exe run build"), rule("prefix", "npm run build"), "free", true],
  [bash("npm run test"), rule("prefix", "npm run build"), "safe", false],
  [bash("git log"), rule("prefix", "git"), "safe", true],
  [bash("git push"), rule("prefix", "git"), "free", false],
  [bash("npm test && cp a C:\\x\\b"), rule("prefix", "cp"), "balanced", true],
  [bash("npm test && cp a C:\\x\\b"), rule("prefix", "cp"), "safe", false],
  [bash("cp $(x) C:\\x\\b"), rule("prefix", "cp"), "balanced", false],
  [bash("rm a.txt"), rule("prefix", "rm"), "safe", true],
  [bash("rm -r ../photos"), rule("prefix", "rm"), "balanced", false],
  [bash("cd .. && rm -r photos"), both("cd", "rm"), "balanced", false],
  // What a command may do is no word on where its output goes.
  [bash("echo a > b.txt 2>&1"), rule("prefix", "echo"), "safe", true],
  [bash("echo a > D:\\b.txt"), rule("prefix", "echo"), "safe", false],
  [bash("echo a>>../b.txt"), rule("prefix", "echo"), "balanced", false],
  [bash("echo a >$x"), rule("prefix", "echo"), "safe", false],
  [bash("cd .. && echo a > b.txt"), both("cd", "echo"), "safe", false],
  [bash("cd .. && ls 2>/dev/null"), both("cd", "ls"), "safe", true],
  [bash("npm run build > /tmp/build.log 2>&1"), rule("prefix", "npm run build"), "balanced", true],
  [bash("echo {} > ~/.claude/settings.json"), rule("prefix", "echo"), "balanced", false],
  [file("Read", "D:\\a\\b\\c"), rule("read", "D:\\a"), "safe", true],
  [file("Write", "D:\\a\\b\\c"), rule("read", "D:\\a"), "safe", false],
  [file("Read", "D:\\a\\b\\c"), rule("write", "d:\\A"), "safe", true],
  [file("Read", "D:\\a2\\c"), rule("write", "D:\\a"), "safe", false],
  [file("Read", "D:\\a\\.env"), rule("read", "D:\\a"), "safe", false],
] as const)("%j is covered by %j under %s: %s", ([tool, input], rules, preset, covered) => {
  const decision = approvalDecision(tool, input, WINDOWS);
  expect(coveredByRules(tool, input, decision, rules, preset, WINDOWS)).toBe(covered);
});

/**
 * Filled in by beforeAll, which runs after the table below is built. The rows therefore hold
 * relative paths, and the test body joins them to this folder.
 */
let base = "";
beforeAll(() => {
  // The system's temporary folder may itself be reached through a link. Resolving it first leaves
  // the links made below as the ones that matter.
  base = realpathSync(mkdtempSync(join(tmpdir(), "decision-")));
  for (const folder of ["home/.claude/x", "home/proj", "temp", "elsewhere"])
    mkdirSync(join(base, folder), { recursive: true });
  symlinkSync(join(base, "elsewhere"), join(base, "temp", "link"));
  // The folder "nowhere" is never made, so this link leads to a place that does not exist. A write
  // through it must not count as staying in the scratch folder.
  symlinkSync(join(base, "nowhere"), join(base, "temp", "dangling"));
});
afterAll(() => rmSync(base, { recursive: true, force: true }));

// Where a path really leads decides, not how it is written: temp/link points to elsewhere, so
// writing through it leaves temp. When the link itself is named as the scratch folder, elsewhere
// counts as scratch. The first row shows that the folder of the file need not exist yet.
test.each<readonly [string, readonly string[], ApprovalClass]>([
  ["temp/new/a.txt", ["temp"], "write_temp"],
  ["temp/link/a.txt", ["temp"], "write_out"],
  ["temp/dangling/a.txt", ["temp"], "write_out"],
  ["home/.claude/x/a.txt", ["temp", "home/.claude"], "write_out"],
  ["elsewhere/a.txt", ["."], "write_out"], // it would hold the home folder
  ["elsewhere/a.txt", ["temp/link"], "write_temp"],
])("writing %s with the scratch folders %j: %s", (path, temps, risk) => {
  const context = {
    projectRoot: join(base, "home/proj"),
    home: join(base, "home"),
    tempDirs: temps.map((temp) => join(base, temp)),
  };
  const input = { file_path: join(base, path) };
  expect(approvalDecision("Write", input, context).class).toBe(risk);
});
