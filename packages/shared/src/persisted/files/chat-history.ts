/*
 * Describes one line of a chat's history file and the row that registers it. A line is told apart
 * first by its `type`, and a run's line then by the `type` of its event. The schema checks each
 * member by itself; `eventRules` then takes the parsed line and adds the checks that need more
 * than that. The examples in the row also serve as base documents for the tests.
 */
import { z } from "zod";
import { PLAIN_NOTICES, RULE_NOTICE_MAX } from "../../ipc/chat-records.ts";
import { isRunModelName } from "../../runs/model-labels.ts";
import {
  EFFORTS,
  ERROR_CATEGORIES,
  PROVIDERS,
  RATE_LIMIT_WINDOWS,
  RUN_STATUSES,
  TODO_STATES,
  TOOL_KINDS,
} from "../../runs/run-events.ts";
import { anyJson, isInstant, units, yes } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PathSegments, PersistedRow } from "../row.ts";

/**
 * Bounded by length alone, since ids such as "claude:default" hold characters that the narrower
 * pattern for task ids refuses.
 */
const id = units(1, 200);
const file = units(1, 1_024);

/**
 * Both members may be missing, so `fiveHour: {}` passes. `eventRules` counts it as a window too,
 * because an empty object is truthy.
 */
const quotaRead = z.object({
  usedPct: z.number().min(0).max(100).optional(),
  resetsAt: z.string().optional(),
});

/**
 * Either an amount or the plain word that it is unknown, so `{ usd: 0 }` stays different from a
 * cost nobody could tell. A negative amount fits neither form.
 */
const cost = z.union([
  z.object({ usd: z.number().min(0) }),
  z.object({ unknown: yes, model: z.string().optional() }),
]);

/**
 * A step of a run as a history keeps it: a compacted context and a tool call's description are not kept.
 * The page's guards of the same records may change with the next version; the lines on people's disks
 * don't, so their form is written down here.
 */
const runEvent = z.discriminatedUnion("type", [
  z.object({
    type: z.literal("run_started"),
    sessionId: z.string(),
    provider: z.enum(PROVIDERS),
    model: z.string().optional(),
  }),
  z.object({ type: z.literal("text_delta"), text: z.string() }),
  z.object({ type: z.literal("tool_call"), kind: z.enum(TOOL_KINDS), target: z.string() }),
  z.object({ type: z.literal("tool_result"), ok: z.boolean() }),
  z.object({
    type: z.literal("todo"),
    items: z
      .array(z.object({ text: units(1, 200), state: z.enum(TODO_STATES) }))
      .min(1)
      .max(20),
  }),
  z.object({
    type: z.literal("approval_needed"),
    tool: z.string(),
    target: z.string(),
    risk: z.enum(["low", "medium", "high"]),
  }),
  z.object({
    type: z.literal("usage"),
    inTok: z.number(),
    outTok: z.number(),
    cacheTok: z.number(),
    costEst: z.number().optional(),
    cost: cost.optional(),
  }),
  z.object({
    type: z.literal("rate_limited"),
    resetAt: z.string().optional(),
    window: z.enum(RATE_LIMIT_WINDOWS).optional(),
  }),
  z.object({
    type: z.literal("quota"),
    fiveHour: quotaRead.optional(),
    weekly: quotaRead.optional(),
  }),
  z.object({
    type: z.literal("context"),
    usedTok: z.int().min(0).max(10_000_000),
    windowTok: z.int().min(1_000).max(100_000_000).optional(),
    at: z.string().optional(),
    cacheTtlSec: z.literal([300, 3_600]).optional(),
  }),
  z.object({
    type: z.literal("error"),
    category: z.enum(ERROR_CATEGORIES),
    detail: z.string().optional(),
    cliModel: z.string().optional(),
  }),
  z.object({
    type: z.literal("run_finished"),
    status: z.enum(RUN_STATUSES),
    sessionId: z.string(),
    structured: anyJson.optional(),
  }),
]);

/** What a run changed is worked out afresh for the screen, so no notice of it is kept. */
const chatNotice = z.discriminatedUnion("type", [
  z.object({ type: z.enum(PLAIN_NOTICES).exclude(["changesNoBasis"]) }),
  z.object({ type: z.literal("leak"), head: units(1, 64).optional() }),
  z.object({ type: z.literal("teamStarted"), teamRunId: id }),
  z.object({ type: z.literal("teamRefused"), key: units(1, 300), blockedBy: id.optional() }),
  z.object({
    type: z.literal("rule"),
    op: z.enum(["add", "remove"]),
    text: units(1, RULE_NOTICE_MAX),
  }),
  z.object({ type: z.literal("ruleRefused"), code: units(1, 64) }),
  z.object({ type: z.literal("mergeNeedsUser"), files: z.array(file).max(20) }),
]);

/**
 * Spread into each kind of line, so every line carries its own version and can be read without the
 * lines around it. `at` is held to its length here, not to the form of a time.
 */
const written = { v: z.literal(1), at: units(1, 64) };

/**
 * Lengths count UTF-16 units: a user's text of 50,000 emoji of two units each is exactly 100,000
 * and passes, one more emoji is refused. An empty text passes, but `attachments` must be there
 * even when the list is empty. Members that are not named here are dropped from the result.
 */
const chatRecord = z.discriminatedUnion("type", [
  z.object({
    ...written,
    type: z.literal("user"),
    text: units(0, 100_000),
    attachments: z.array(file).max(20),
    profileId: id,
    model: z.string().refine(isRunModelName).optional(),
    effort: z.enum(EFFORTS).optional(),
  }),
  z.object({ ...written, type: z.literal("text"), runId: id, text: units(0, 2_000_000) }),
  z.object({
    ...written,
    type: z.literal("run"),
    runId: id,
    event: runEvent,
    handoffBlock: units(1, 20_000).optional(),
    posts: z.array(units(1, 200)).max(5).optional(),
    postBlocks: z.array(units(1, 4_000)).max(5).optional(),
  }),
  z.object({ ...written, type: z.literal("notice"), runId: id.optional(), notice: chatNotice }),
]);
/** Compiled, since opening a chat checks thousands of lines. */
const P04_V1 = z.compile(chatRecord);
/**
 * A test holds this type against the page's `ChatRecord`, so a change on one side alone shows up
 * in the type check.
 */
export type ChatHistoryLine = Stored<typeof P04_V1>;

/**
 * Answers the path of the first member at fault, or null when the line may stand. It relies on the
 * schema having passed, so it reads members without checking their types again.
 */
function eventRules(line: ChatHistoryLine): PathSegments | null {
  // Only a run's line has an `event`; the other kinds have nothing left to check.
  if (line.type !== "run") return null;
  const { event } = line;
  // A missing time is allowed, a text that names no time is not: `at: "soon"` answers `["event",
  // "at"]`.
  if (event.type === "context" && event.at !== undefined && !isInstant(event.at))
    return ["event", "at"];
  // A quota without either window would tell nothing. Neither member is to blame alone, so the
  // path names the event as a whole: `{ type: "quota" }` answers `["event"]`.
  return event.type === "quota" && !event.fiveHour && !event.weekly ? ["event"] : null;
}

/**
 * One time for all the examples below, as the order of the lines is not checked by it.
 */
const at = "2026-03-02T08:15:00.000Z";

/**
 * The tests pick these examples by position, so a new one belongs at the end; put in earlier, it
 * would shift the documents that the cases change. The first star of `path` is a folder, the
 * second the file in it.
 */
export const CHAT_HISTORY = {
  id: "P4",
  file: "<taskId>.jsonl",
  root: "appData",
  path: "chats/*/*.jsonl",
  kind: "user",
  shape: "lines",
  versions: [
    {
      v: 1,
      field: "v",
      schema: P04_V1,
      refine: eventRules,
      examples: [
        {
          v: 1,
          at,
          type: "user",
          text: "Đổi giá cà phê sữa thành 35.000đ",
          attachments: ["menu.xlsx"],
          profileId: "claude:default",
          effort: "medium",
        },
        { v: 1, at, type: "text", runId: "r1", text: "Tôi sẽ sửa tệp thực đơn." },
        {
          v: 1,
          at,
          type: "run",
          runId: "r1",
          event: { type: "tool_call", kind: "edit", target: "menu.html" },
        },
        {
          v: 1,
          at,
          type: "run",
          runId: "r1",
          event: { type: "quota", fiveHour: { usedPct: 40 } },
        },
        {
          v: 1,
          at,
          type: "run",
          runId: "r1",
          event: { type: "run_finished", status: "success", sessionId: "s1" },
          posts: ["social/2026-03-02-gia-moi/post.json"],
        },
        { v: 1, at, type: "notice", runId: "r1", notice: { type: "merged" } },
      ],
    },
  ],
  writer: "src/main/services/chat",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
