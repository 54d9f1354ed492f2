/*
 * Runs the agent runner over fake adapters and a disk that is a plain object, so that prompts,
 * locks and notes can be read directly. A run takes the project lock if it may edit, puts its
 * prompt together, starts the tool, then frees the lock and leaves a line in the handoff notes.
 * The tests look at each stage, and at what remains when a stage fails, is interrupted or has to
 * wait.
 */
import type { RunOptions } from "@app/shared/runs/adapter";
import type { RunEvent } from "@app/shared/runs/run-events";
import { expect, test } from "vitest";
import { ASK_LINE, DESCRIPTION_LINE, PLAN_LINE, QUESTION_LINE } from "./steps/prompt.ts";
import { createAgentRunner } from "./runner.ts";
import type { AgentRunnerPorts } from "./runner.ts";
import { eventsOf, fakeAdapters, finished, lineLog, plainRuns } from "./testing/fake-run.ts";

const LOCK = "p/.project-lock.json";
const NOTES = "p/.app/handoff.md";
const chat: RunOptions = {
  provider: "claude",
  profileId: "claude:default",
  role: "builder",
  access: "edit",
  cwd: "p",
  prompt: "Đổi giá",
};

/**
 * `disk` is changed in place, so a test can hand the same object to a second setUp and go on from
 * what the first run left. `ports` is spread last and overrides the rest.
 */
function setUp(
  events?: Parameters<typeof fakeAdapters>[0],
  disk: Record<string, string> = {},
  ports: Partial<AgentRunnerPorts> = {},
) {
  const { log, lines } = lineLog();
  const fake = fakeAdapters(events);
  const runner = createAgentRunner({
    ...plainRuns(fake.adapters, disk, log),
    project: { root: "p" },
    runId: () => "run-1",
    // The repeated command is kept once and the one with a pipe is dropped, so allowedCommands
    // comes out as just "npm test".
    checklistCommands: () => [
      ["npm", "test"],
      ["npm", "test"],
      ["a", "| b"],
    ],
    ...ports,
  });
  return { ...fake, runner, disk, lines };
}

/**
 * The content of a lock file as another run would have written it.
 */
const held = (runId: string) => `{"runId":"${runId}","pid":1,"startedAt":"2026-01-01T00:00:00Z"}`;

test("a chat's prompt holds every part in its place, without those that fail", async () => {
  const disk = { "p/CLAUDE.md": "Không giảm giá.", "p/.app/memory.md": "Quán mở từ 2019." };
  const { runner, started, lines } = setUp(undefined, disk, {
    leadNote: "NOTE",
    rulesBlock: () => "RULES\n",
    companyBlock: () => "COMPANY\nmore\n",
    // A part that fails is left out and the run goes on. Its failure is logged under the company
    // block's event, with the error's name only.
    compassLine: () => Promise.reject(new TypeError("x")),
    preamble: { language: "Vietnamese", brandVoice: () => "Ấm áp" },
  });
  await eventsOf(runner.start(chat));
  // Parts are joined by blank lines, so the split gives them one by one; the trailing line breaks
  // of RULES and COMPANY are gone.
  const [preamble, ...parts] = started[0]!.prompt.split("\n\n");
  // The brand voice comes before the project's own text, which closes the preamble.
  expect(preamble).toMatch(/Ấm áp[^]*Không giảm giá\.$/);
  expect(parts).toEqual([
    ASK_LINE,
    DESCRIPTION_LINE,
    "NOTE",
    "RULES",
    "Project memory (kept by the app, read-only for you):\nQuán mở từ 2019.",
    "COMPANY\nmore",
    "Đổi giá",
  ]);
  expect(lines).toContain("headless.company_block_failed TypeError");
  // The voice is also written into the instruction file, between markers, beside the text that was
  // there.
  expect(disk["p/CLAUDE.md"]).toContain("Ấm áp\n<!-- app:brand-voice:end -->");
  expect(started[0]!.allowedCommands).toEqual(["npm test"]);
});

test("a brand voice that cannot be read stays in the files", async () => {
  const { runner, disk } = setUp(
    undefined,
    {},
    {
      preamble: { language: "Vietnamese", brandVoice: () => "Ấm áp" },
    },
  );
  await eventsOf(runner.start(chat));
  const before = disk["p/AGENTS.md"];
  expect(before).toContain("Ấm áp");
  // Reuses the disk of the first run. A failed read must not be taken for an empty voice, which
  // would change the block already in the file.
  const failing = setUp(undefined, disk, {
    preamble: { language: "Vietnamese", brandVoice: () => Promise.reject(new Error("x")) },
  });
  await eventsOf(failing.runner.start(chat));
  expect(disk["p/AGENTS.md"]).toBe(before);
});

test("an instruction file in another encoding is left as it is", async () => {
  // U+FFFD is what decoding leaves of bytes that are not UTF-8. Writing such text back would
  // destroy the original, so this file is left alone while AGENTS.md still gets the voice.
  const unread = "Gi\ufffd b\ufffdn";
  const preamble = { language: "Vietnamese", brandVoice: () => "Ấm áp" };
  const { runner, disk } = setUp(undefined, { "p/CLAUDE.md": unread }, { preamble });
  expect(await eventsOf(runner.start(chat))).toEqual([finished]);
  expect(disk).toMatchObject({
    "p/CLAUDE.md": unread,
    "p/AGENTS.md": expect.stringContaining("Ấm"),
  });
});

const ANSWER_RULES: string = expect.stringMatching(/^Answer rules/);

// A verbatim run gets the bare prompt. In plan mode the plan line takes the place of the
// description line, and antigravity is given only the answer rules.
test.each<[Partial<RunOptions>, readonly string[]]>([
  [{ verbatim: true }, []],
  [{ access: "read-only" }, [ANSWER_RULES, QUESTION_LINE, DESCRIPTION_LINE]],
  [
    { provider: "codex", access: "read-only", runMode: "plan" },
    [ANSWER_RULES, QUESTION_LINE, PLAN_LINE],
  ],
  [{ provider: "antigravity" }, [ANSWER_RULES]],
])("what a run is told by its tool: %j", async (options, lines) => {
  const { runner, started } = setUp();
  await eventsOf(runner.start({ ...chat, ...options }));
  expect(started[0]!.prompt.split("\n\n")).toEqual([...lines, "Đổi giá"]);
});

// The note follows how the run ended, not each event: a network error before a successful finish
// still counts as success, while a rate limit followed by an error is noted as quota.
test.each<[string, readonly RunEvent[], string]>([
  ["success", [finished], "last: builder run success | next: collect evidence"],
  [
    "a used-up account",
    [{ type: "rate_limited" }, { ...finished, status: "error" }],
    "last: builder run quota | next: rerun builder",
  ],
  [
    "a failure that was got over",
    [{ type: "error", category: "network" }, finished],
    "last: builder run success | next: collect evidence",
  ],
])("after %s the folder is free and one line tells of the run", async (_case, events, note) => {
  const { runner, disk } = setUp(events);
  expect(await eventsOf(runner.start(chat))).toEqual(events);
  expect(disk[LOCK]).toBeUndefined();
  expect(disk[NOTES]).toContain(note);
});

test("a reader that stops early frees the folder too", async () => {
  const { runner, disk } = setUp([{ type: "compacted" }, finished]);
  // Breaking out of the loop closes the event stream early, and that must free the lock just as a
  // full read does.
  for await (const _event of runner.start(chat)) {
    expect(disk[LOCK]).toContain("run-1");
    break;
  }
  expect(disk[LOCK]).toBeUndefined();
});

test("a busy folder refuses a run that may edit, not one that reads", async () => {
  const { runner, started, disk } = setUp(undefined, { [LOCK]: held("run-0") });
  expect(await eventsOf(runner.start(chat))).toEqual([
    { type: "error", category: "unknown", detail: "project_locked" },
    { type: "run_finished", status: "error", sessionId: "" },
  ]);
  expect(runner.lastErrorDetail()).toBe("project_locked");
  await eventsOf(runner.start({ ...chat, access: "read-only" }));
  // Only the read-only run reached the tool. It neither waited for the other run's lock nor
  // removed it.
  expect(started).toHaveLength(1);
  expect(disk[LOCK]).toBe(held("run-0"));
});

test("a run waits for a merge, and only so long", async () => {
  // A lock whose run id begins with "merge-" is waited for; the one of run-0 above was refused at
  // once.
  const disk: Record<string, string> = { [LOCK]: held("merge-t1") };
  let waits = 0;
  const sleep = async () => {
    if (++waits === 3) delete disk[LOCK];
  };
  const free = setUp(undefined, disk, { mergeWait: { sleep } });
  expect(await eventsOf(free.runner.start(chat))).toEqual([finished]);
  expect(waits).toBe(3);
  disk[LOCK] = held("merge-t2");
  const stuck = setUp(undefined, disk, { mergeWait: { sleep } });
  expect(await eventsOf(stuck.runner.start(chat))).toHaveLength(2);
  // The counter is already past 3, so the sleep never deletes the second lock. After 240 more
  // waits the run gives up with an error and a finish.
  expect(waits).toBe(3 + 240);
});

test("an interrupt while the prompt is put together starts no tool", async () => {
  const { runner, started, disk } = setUp(
    undefined,
    {},
    {
      // The callback may use `runner` before its declaration is complete in the text, because it
      // is called only once the run has started. The interrupt lands before the tool's start, and
      // the notes still record the run.
      companyBlock: async () => {
        await runner.interruptAll();
        return "";
      },
    },
  );
  expect(await eventsOf(runner.start(chat))).toEqual([
    { type: "run_finished", status: "interrupted", sessionId: "" },
  ]);
  expect(started).toEqual([]);
  expect(disk[NOTES]).toContain("builder run interrupted | next: rerun builder");
});
