/*
 * Replays recorded output of whole runs through the Claude and Codex parsers and compares the
 * events, shortened to a few words each. `replay` picks the parser by the recording's name, pushes
 * the file line by line, calls `end`, and checks that the events are valid before `brief` shortens
 * them. The first table compares complete runs, the second only the error and the last event of
 * failed ones, and the last test covers the end of a Codex limit.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { isRunEvent } from "@app/shared/runs/run-events";
import type { RunEvent } from "@app/shared/runs/run-events";
import { expect, test } from "vitest";
import * as claude from "./claude.ts";
import * as codex from "./codex.ts";
import type { ParserOptions } from "./run-parser.ts";

/** One event in a few words, so that a whole run can be read at a glance. */
function brief(event: RunEvent): string {
  // There is no default case: under strict null checks, a new kind of event without a case here
  // fails to compile.
  switch (event.type) {
    case "run_started":
      return "started";
    case "text_delta":
      return `"${event.text.slice(0, 30)}"`;
    case "tool_call":
      // A missing or empty target or description is filtered out, so no stray spaces are left.
      return [event.kind, event.target, event.description && `(${event.description})`]
        .filter(Boolean)
        .join(" ");
    case "tool_result":
      return event.ok ? "ok" : "failed";
    case "todo":
      return `todo ${event.items.map((item) => `${item.text}: ${item.state}`).join(", ")}`;
    case "usage":
      // The order is input, cache, output, which isn't the order of the field names. "used
      // 300/0/60 $0.0024" means 300 tokens in, none cached and 60 out.
      return `used ${event.inTok}/${event.cacheTok}/${event.outTok}${event.costEst === undefined ? "" : ` $${event.costEst.toFixed(4)}`}`;
    case "context":
      return `context ${event.usedTok}${event.windowTok ? ` of ${event.windowTok}` : ""}`;
    case "rate_limited":
      return `limited ${event.window} ${event.resetAt ?? ""}`.trim();
    case "quota":
      // A dash stands for a window without a figure, so "quota 91/-" knows only the five hours.
      return `quota ${event.fiveHour?.usedPct ?? "-"}/${event.weekly?.usedPct ?? "-"}`;
    case "error":
      return `${event.category}: ${event.detail}`;
    case "run_finished":
      // The field's presence is tested, not its value, because a structured result may be null and
      // must then show as "success null".
      return "structured" in event
        ? `${event.status} ${JSON.stringify(event.structured)}`
        : event.status;
    case "compacted":
    case "approval_needed":
      return event.type;
  }
}

function replay(
  run: string,
  exitCode: number,
  options?: Partial<ParserOptions>,
): readonly string[] {
  // A name that doesn't begin with "claude" is read as a Codex run.
  const { createParser } = run.startsWith("claude") ? claude : codex;
  // The options are spread last, so a case can replace any of these defaults.
  const parser = createParser({
    structuredOutput: false,
    cwd: "/home/user/project",
    home: "/home/user/profile",
    ...options,
  });
  const output = readFileSync(join(import.meta.dirname, "recorded", `${run}.jsonl`), "utf8");
  // The empty string after the last line break does no harm, as blank lines give no events.
  // Standard error is passed as empty, so errors can come only from the output and the exit code.
  const events = [...output.split("\n").flatMap(parser.push), ...parser.end(exitCode, "")];
  // Comparing the invalid events with an empty list, rather than counting them, makes a failing
  // test print them.
  expect(events.filter((event) => !isRunEvent(event))).toEqual([]);
  return events.map(brief);
}

/**
 * A fixed clock, needed where a limit gives a time without a date, because the result then depends
 * on the current day.
 */
const TIMED = { now: () => Date.parse("2026-12-23T12:00:00Z") };
const STRUCTURED = { structuredOutput: true };
/**
 * The size of the model's window is still unknown in this form. In the lists below the form with
 * the size stands right before `used`.
 */
const C = "context 100";
const END = "context 100 of 1000000";

// Each row gives the title, the recording, the exit code, the expected events and, if needed,
// options. "quota -/-" is a quota event, while "quota: success" is an error whose detail is
// "success". A run with a follow-up has two `used` entries, one for each part. For the resumed
// Codex thread, 200/1000/50 is what remains once the tokens in `spentBefore` are taken off and the
// cached ones are taken out of the input.
test.each<[string, string, number, readonly string[], Partial<ParserOptions>?]>([
  [
    "an edit and a command that the user allowed",
    "claude-manual-allowed",
    0,
    [
      "started",
      C,
      '"I will write a file."',
      "edit note.txt",
      "ok",
      C,
      'command node -e "console.log(6*7)" > made.txt && cat note.txt (Show the note)',
      "ok",
      C,
      '"The command said: hello"',
      END,
      "used 300/0/60 $0.0024",
      "success",
    ],
  ],
  [
    "a to-do list made item by item",
    "claude-tasks",
    0,
    [
      "started",
      C,
      "todo Write tests: pending",
      C,
      "todo Write tests: running",
      C,
      "todo Write tests: done",
      C,
      '"Tasks: Updated task #1 status"',
      END,
      "used 400/0/80 $0.0032",
      "success",
    ],
  ],
  [
    "a plan, whose file is no edit of the project",
    "claude-plan-asks",
    0,
    [
      "started",
      C,
      'command node -e "console.log(1)" > early.txt (Too early)',
      "failed",
      C,
      C,
      "other ExitPlanMode",
      "ok",
      C,
      'command node -e "console.log(1)" > later.txt (Create the file)',
      "ok",
      C,
      '"Done: (Bash completed with no "',
      END,
      "used 500/0/100 $0.0040",
      "success",
    ],
  ],
  [
    "a result that a background command follows up",
    "claude-background-command",
    0,
    [
      "started",
      C,
      "command sleep 1; echo done (Wait in the background)",
      "ok",
      C,
      '"Started: Command running in ba"',
      END,
      "used 200/0/40 $0.0016",
      C,
      '"Started: "',
      END,
      "used 100/0/20 $0.0008",
      "success",
    ],
  ],
  [
    "a helper, whose own talk stays out while its tokens count",
    "claude-sub-agent",
    0,
    [
      "started",
      C,
      "other Agent",
      "ok",
      C,
      '"The agent said: Async agent la"',
      END,
      "used 300/0/60 $0.0024",
      C,
      '"The agent said: "',
      END,
      "used 100/0/20 $0.0008",
      "success",
    ],
  ],
  [
    "a summary",
    "claude-compacted",
    0,
    ["started", "compacted", "used 200/0/40 $0.0016", "success"],
  ],
  [
    "a structured result",
    "claude-structured",
    0,
    ["started", C, END, "used 100/0/20 $0.0008", 'success {"ok":true}'],
  ],
  [
    "a resumed conversation, charged only for this run",
    "claude-resumed",
    0,
    ["started", C, '"Hello from the scripted model."', END, "used 100/0/20 $0.0008", "success"],
  ],
  [
    "a limit that comes near",
    "claude-limit-warning",
    0,
    ["started", C, '"Hello."', "quota 91/-", END, "used 100/0/20 $0.0008", "success"],
  ],
  [
    "a limit that is reached",
    "claude-limit-reached",
    1,
    [
      "started",
      "limited five_hour 2027-01-15T08:00:00.000Z",
      "quota -/-",
      '"You\'ve hit your 5-hour limit ·"',
      "used 0/0/0 $0.0000",
      "quota: success",
      "error",
    ],
  ],
  [
    "an edit, a command and a failing command",
    "codex-edit",
    0,
    [
      "started",
      '"I will write a file."',
      "edit note.txt",
      "ok",
      "command cat note.txt",
      "ok",
      "command ls missing.txt",
      "failed",
      '"The command said: Script compl"',
      "used 800/4000/200",
      "success",
    ],
  ],
  [
    "a structured result",
    "codex-structured",
    0,
    ["started", '"{"ok":true}"', "used 200/1000/50", 'success {"ok":true}'],
    STRUCTURED,
  ],
  [
    "a structured result that never came",
    "codex-structured-missing",
    0,
    [
      "started",
      '"I forgot the structure."',
      "used 200/1000/50",
      "bad_output: structured_output",
      "error",
    ],
    STRUCTURED,
  ],
  [
    "a resumed thread, charged only for this run",
    "codex-resumed",
    0,
    ["started", '"Hello from the scripted model."', "used 200/1000/50", "success"],
    { spentBefore: { input: 1200, cachedInput: 1000, cacheWrite: 0, output: 50 } },
  ],
  [
    "a lost connection that came back",
    "codex-reconnect-then-success",
    0,
    ["started", '"Second try."', "used 200/1000/50", "success"],
  ],
])("%s (%s)", (_name, run, exitCode, events, options) => {
  expect(replay(run, exitCode, options)).toEqual(events);
});

test.each([
  ["claude-account-disabled", "account_restricted: success"],
  ["claude-credit-used-up", "quota: success"],
  ["claude-overloaded", "network: success"],
  ["claude-bad-key", "auth: success"],
  ["claude-not-logged-in", "auth: success"],
  ["claude-model-unknown", "model_unavailable: success"],
  ["codex-quota-used-up", "quota: stream_error"],
  ["codex-overloaded", "network: stream_error"],
  ["codex-bad-key", "auth: stream_error"],
  ["codex-model-unknown", "model_unavailable: stream_error"],
  ["codex-no-repository", "cli_crashed: exit_1"],
])("%s is told once, as %s", (run, error) => {
  // Exit code 1 would add a "cli_crashed" error if the parser hadn't noted the one already told.
  // That is the expected outcome only for the run without a repository, whose output names no
  // failure.
  const events = replay(run, 1);
  // Only a shortened error starts with one word, a colon and a space; a to-do entry has a space
  // before its colon, and quoted text starts with a quotation mark.
  expect(events.filter((event) => /^\w+: /.test(event))).toEqual([error]);
  expect(events.at(-1)).toBe("error");
});

test("a Codex limit tells when it ends, with a date or without", () => {
  // A date and time without a zone is read as local time, just as `parseResetAt` reads the
  // message.
  const local = (text: string) => new Date(text).toISOString();
  // The limit takes the place of an error: nothing about a crash may follow, although the tool
  // exits with 1.
  expect(replay("codex-limit-reached", 1, TIMED)).toEqual([
    "started",
    `limited unknown ${local("2027-01-15T08:00:00")}`,
    "error",
  ]);
  // The clock is fixed in UTC but the message is read in local time, so the day found can differ
  // between time zones. Only the first digit of the day is checked.
  expect(replay("codex-limit-reached-same-day", 1, TIMED)[1]).toMatch(
    /^limited unknown 2026-12-2\d/,
  );
});
