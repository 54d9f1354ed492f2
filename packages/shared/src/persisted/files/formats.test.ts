/*
 * Puts documents through `parseRow` for the rows in `PERSISTED` and checks either the value that
 * comes back or the path that is told. First come the documents that the rows bring themselves,
 * then `CASES`, where `changed` alters one place of a good document and `keyOf` gives the key of
 * the file it would lie in. The last tests cover unnamed members, the tie between stored lines and
 * the page's records, and endless nesting. Base documents are shared between cases, so none may be
 * changed in place.
 */
import { describe, expect, expectTypeOf, test } from "vitest";
import type { ChatRecord } from "../../ipc/chat-records.ts";
import { PERSISTED, parseRow, pathKeyOf } from "../registry.ts";
import type { PersistedId } from "../registry.ts";
import type { PersistedRow } from "../row.ts";
import type { ChatHistoryLine } from "./chat-history.ts";

/**
 * Typed as plain rows, so that a member such as `examples`, which some rows lack, can be read from
 * each of them.
 */
const rows: readonly PersistedRow[] = PERSISTED;

/** The file that a document of the row would lie in. */
function keyOf(row: PersistedRow, document: unknown) {
  // Of the fields, `runId` wins over `n`, and "x" fills in where a document has neither. `??` lets
  // a stage numbered 0 keep its number.
  const { runId, n } = document as { runId?: string; n?: number };
  // Every star gets the same name: the stage file with `n: 3` lies at
  // `D:/data/company/stages/3.json`, so its key can agree with its `n`, while a path without stars
  // stays as it is.
  return pathKeyOf(row, `D:/data/${row.path.replaceAll("*", String(runId ?? n ?? "x"))}`);
}

// The id stands in the pair only to fill `%s` in the test's name.
test.each(rows.map((row) => [row.id, row] as const))("%s: its own documents pass", (_, row) => {
  // A row without examples passes this loop unchecked; `GOOD` has documents for such rows. The
  // version is handed on, so an example of version 1 must come back as version 1 and not raised to
  // the newest.
  for (const { v, examples = [] } of row.versions)
    for (const example of examples)
      expect(parseRow(row, example, keyOf(row, example), v)).toEqual({ ok: true, value: example });
  // What a rebuildable row gives as its empty document has to pass the row's own check, here
  // without a key from a path.
  if (row.kind === "rebuildable")
    expect(parseRow(row, row.empty, { key: null })).toEqual({ ok: true, value: row.empty });
});

// The root belongs to the place, so the same relative path may appear under two roots.
test("no two rows share an id or a place", () => {
  const places = rows.map(({ root, path }) => `${root}/${path}`);
  // A set drops repeats, so a shared id makes it smaller than the list.
  expect(new Set(rows.map(({ id }) => id)).size).toBe(rows.length);
  expect(new Set(places).size).toBe(rows.length);
});

/**
 * Loose on purpose of the cases: they put in values that the stored types would not let through.
 */
type Json = Record<string, unknown>;

/**
 * The base for the P3 cases. It lacks members such as `n` and `closedAt`, which the cases add one
 * at a time.
 */
const task = {
  id: "t1",
  title: "Sửa bảng giá",
  titleSet: false,
  createdAt: "2026-03-02T08:15:00.000Z",
  sessions: { "claude:default": { id: "s1" } },
  merge: { state: "idle", attempts: 0 },
};
/**
 * `GOOD.P21` names this id again for a project and as the one in use, so they have to change
 * together.
 */
const profile = {
  id: "claude:default",
  provider: "claude",
  label: "Claude",
  mode: "login",
  createdAt: "2026-03-02",
};
const rule = { id: "r1", kind: "prefix", value: "npm test", at: "2026-03-02" };

/** A good document of each row that has no examples of its own. */
const GOOD: Partial<Record<PersistedId, Json>> = {
  P1: { version: 1, preset: "balanced", workspaceDir: "D:\\Work", previewPaneWidth: 480.5 },
  P2: {
    version: 1,
    projects: [{ id: "", title: "Quán", path: "D:\\Work\\quan", createdAt: "2026", hidden: true }],
  },
  P3: { version: 5, projects: { p1: [task] } },
  P7: {
    version: 1,
    runs: { r1: { screenshots: ["a.png"], stopped: true } },
    jobs: { r1: { sha: "4f", total: 2, index: 0, partRunIds: ["r1"] } },
  },
  P8: { version: 1, projects: { "D:\\Work\\quan": [rule] } },
  P15: { version: 1, values: { "openai-api-key:codex:default": "AQAAANCM" } },
  P17: {
    schema: 1,
    connections: [{ id: "c1", orgId: "o1", orgName: "Quán", addedAt: "2026-03-02" }],
  },
  P21: {
    version: 1,
    profiles: [profile],
    projectProfiles: { p1: "claude:default" },
    roleProfiles: { p1: {} },
    inUse: { claude: "claude:default" },
  },
  P22: {},
  P24: {
    v: 1,
    n: 3,
    answers: { who: "Người đi làm", price: 35_000, rivals: [{ name: "A", price: 30_000 }] },
    tasks: { interview: { done: true, at: "2026-03-02" } },
    updatedAt: "2026-03-02",
    evidence: { level: 2, at: "2026-03-02" },
  },
  P26: { id: "e1", at: "2026", who: "ai", file: "stages/3.json", section: "who", before: null },
  P29: {
    v: 1,
    enabled: true,
    noticeAt: "2026-03-02T08:15Z",
    firstCounted: false,
    lastVersion: null,
    running: true,
    activeDay: "2026-03-02",
  },
  P11: {
    version: 1,
    profiles: { "codex:default": { weekly: { usedPct: 40 }, at: "2026", source: "codex" } },
  },
  P9: { version: 1, previews: [{ projectId: "p1", pid: 4_312, port: 5_173 }] },
  P10: { v: 1, profiles: { "codex:default": { at: "2026" } } },
  P13: { v: 1, version: "1.2.3-beta.4", at: "2026", blocked: true },
  P14: {
    v: 1,
    count: 1_000_000,
    firstAt: "2026-03-02T08:15Z",
    lastAt: "2028-02-29T08:15:00.123456Z",
  },
};

/** A copy of the document with one place changed; `undefined` takes the member out. */
function changed(document: unknown, place: string, value: unknown): unknown {
  // The bases serve many cases. Without a copy, one case's damage would still be there in the
  // next.
  const copy = structuredClone(document);
  // A dot always parts two steps, so a key that holds a dot cannot be reached. A folder such as
  // "D:\\Work\\quan" has none and works as one step; a number is the position in a list.
  const keys = place.split(".");
  // Taken off first, so that the walk ends at the holder and not at the value: "projects.0.hidden"
  // leaves `projects` and `0`, and `hidden` is then set on that project.
  const last = keys.pop()!;
  // Each step before the last must exist in the base, or the walk throws. Only the last one may be
  // new.
  const holder = keys.reduce<Json>((inner, key) => inner[key] as Json, copy as Json);
  // Deleted instead of set to `undefined`, because a member missing from a JSON file is not there
  // at all.
  if (value === undefined) delete holder[last];
  else holder[last] = value;
  return copy;
}

/**
 * Looks in the newest version only. For P25, position 0 is the bare `{ v: 2 }` and position 1 the
 * full document that the cases change. The assertions make a row without examples fail at once,
 * while the cases are being built.
 */
const example = (id: PersistedId, position: number): unknown =>
  rows.find((row) => row.id === id)!.versions.at(-1)!.examples![position];

/**
 * A value of its own type beside the paths, so no path can be mistaken for it.
 */
const PASSES = true;
/** A text whose code points are two units each. */
const emoji = (length: number) => "🧋".repeat(length);
/**
 * Positions in the examples of `CHAT_HISTORY`; they must follow any change of order there.
 */
const line = { user: 0, text: 1, run: 2, quota: 3, end: 4, notice: 5 };
/**
 * Spread into a case, it fills two places: where to change and what to put there. It replaces the
 * whole event, so nothing of the base's event is left over. `as const` keeps the pair a tuple,
 * which the spread needs to fit `Case`.
 */
const runEvent = (event: Json) => ["event", event] as const;

/** Row, base document, place that is changed, its new value, and the path that is told, or that it passes. */
type Case = readonly [PersistedId, unknown, string, unknown, string | true];

/**
 * In a told path, a key that the file itself makes up appears as `*`, and so does each part below
 * it: `projects.p1.0.kind` is told as `projects.*.*.*`, while `profiles.0.mode` stays readable.
 * Several cases stand on both sides of a limit: `n` passes at 2^53 - 1 and fails at 2^53. The
 * emoji show which unit is counted: 80 of them, 160 units, pass as a post's title, so that limit
 * counts code points, while a chat's text of 50,001 fails for its 100,002 units.
 */
const CASES: Readonly<Record<string, readonly Case[]>> = {
  settings: [
    ["P1", GOOD.P1, "preset", "wild", "preset"],
    ["P1", GOOD.P1, "previewPaneWidth", Number.POSITIVE_INFINITY, "previewPaneWidth"],
    ["P1", GOOD.P1, "workspaceDir", undefined, "workspaceDir"],
  ],
  projects: [
    ["P2", GOOD.P2, "projects.0.hidden", false, "projects.0.hidden"],
    ["P2", GOOD.P2, "projects.0.loose", undefined, PASSES],
  ],
  tasks: [
    ["P3", GOOD.P3, "projects.p1.0.kind", "main", "projects.*.*.*"],
    ["P3", GOOD.P3, "projects.p1.0.merge.state", "lost", "projects.*.*.*.*"],
    ["P3", GOOD.P3, "projects.p1.0.merge.attempts", 2 ** 60, PASSES],
    ["P3", GOOD.P3, "projects.p1.0.merge.attempts", 1.5, "projects.*.*.*.*"],
    ["P3", GOOD.P3, "projects.p1.0.merge.files", Array(21).fill("a"), "projects.*.*.*.*"],
    ["P3", GOOD.P3, "projects.p1.0.n", 2 ** 53, "projects.*.*.*"],
    ["P3", GOOD.P3, "projects.p1.0.n", 2 ** 53 - 1, PASSES],
    ["P3", GOOD.P3, "projects.p1.0.mergeSessions", { a: { id: "s" } }, "projects.*.*.*.*.*"],
    ["P3", GOOD.P3, "projects.p1.0.closedAt", "x".repeat(65), "projects.*.*.*"],
  ],
  "chat history": [
    ["P4", example("P4", line.user), "attachments", undefined, "attachments"],
    ["P4", example("P4", line.user), "text", "", PASSES],
    ["P4", example("P4", line.user), "text", emoji(50_001), "text"],
    ["P4", example("P4", line.user), "model", " gpt-5 ", PASSES],
    ["P4", example("P4", line.user), "model", "-gpt", "model"],
    ["P4", example("P4", line.user), "type", "system", "type"],
    ["P4", example("P4", line.run), ...runEvent({ type: "compacted" }), "event.type"],
    ["P4", example("P4", line.run), ...runEvent({ type: "todo", items: [] }), "event.items"],
    ["P4", example("P4", line.run), ...runEvent({ type: "quota" }), "event"],
    ["P4", example("P4", line.quota), "event.fiveHour", {}, PASSES],
    [
      "P4",
      example("P4", line.run),
      ...runEvent({ type: "context", usedTok: 1, at: "soon" }),
      "event.at",
    ],
    [
      "P4",
      example("P4", line.run),
      ...runEvent({ type: "usage", inTok: 1.5, outTok: 0, cacheTok: 0, cost: { usd: -1 } }),
      "event.cost.usd",
    ],
    ["P4", example("P4", line.end), "event.sessionId", "", PASSES],
    ["P4", example("P4", line.end), "posts", Array(6).fill("a"), "posts"],
    ["P4", example("P4", line.notice), "notice", { type: "changes" }, "notice.type"],
    ["P4", example("P4", line.notice), "runId", undefined, PASSES],
  ],
  "team app": [
    ["P7", GOOD.P7, "jobs.r1.total", 2.5, "jobs.*.*"],
    ["P7", GOOD.P7, "jobs", undefined, PASSES],
  ],
  accounts: [
    ["P21", GOOD.P21, "profiles.0.mode", "api_key", "profiles.0.mode"],
    ["P21", GOOD.P21, "lead", "agy", "lead"],
    ["P8", GOOD.P8, "projects.D:\\Work\\quan.0.kind", "deny", "projects.*.*.*"],
    ["P8", GOOD.P8, "projects.D:\\Work\\quan.0.id", "", "projects.*.*.*"],
    ["P15", GOOD.P15, "values", { a: 1 }, "values.*"],
    ["P22", GOOD.P22, "googleSubscriptionEnabled", "false", "googleSubscriptionEnabled"],
    ["P11", GOOD.P11, "profiles.codex:default.source", "antigravity", "profiles.*.*"],
    ["P11", GOOD.P11, "profiles.codex:default.weekly.usedPct", 100.5, "profiles.*.*.*"],
  ],
  machine: [
    ["P12", example("P12", 0), "startAt", "2026-03-02T01:15:00.123456Z", "startAt"],
    ["P12", example("P12", 0), "previousStartAt", "2026-13-02T01:15:00Z", "previousStartAt"],
    ["P13", GOOD.P13, "version", "1.2", "version"],
    ["P13", GOOD.P13, "version", `1.2.3+${"a".repeat(41)}`, "version"],
    ["P14", GOOD.P14, "count", 1_000_001, "count"],
    ["P14", GOOD.P14, "firstAt", "2026-02-29T08:15:00Z", "firstAt"],
    ["P14", GOOD.P14, "firstAt", "2026-03-02T08:15:00+07:00", "firstAt"],
    ["P14", GOOD.P14, "firstAt", "2026-03-02T08:15:00Z\n", "firstAt"],
    ["P23", example("P23", 0), "entries.codex:default.time", "24:00", "entries.*.*"],
    ["P23", example("P23", 0), "members.codex", undefined, "members.codex"],
    ["P23", example("P23", 0), "pending.dueAt", "later", "pending.dueAt"],
    ["P29", GOOD.P29, "noticeAt", undefined, "noticeAt"],
    ["P29", GOOD.P29, "lastVersion", "", "lastVersion"],
    ["P29", GOOD.P29, "activeDay", "2026-3-02", "activeDay"],
  ],
  posts: [
    ["P17", GOOD.P17, "connections.0.orgName", undefined, "connections.0.orgName"],
    ["P18", example("P18", 0), "media.0.sha256", "AB".repeat(32), "media.0.sha256"],
    ["P18", example("P18", 0), "media.0.uploadedAt", "today", "media.0.uploadedAt"],
    ["P18", example("P18", 0), "channels.0.error", undefined, "channels.0.error"],
    ["P19", example("P19", 0), "title", emoji(80), PASSES],
    ["P19", example("P19", 0), "title", emoji(81), "title"],
    ["P19", example("P19", 0), "channels.0.text", emoji(25_000), PASSES],
    ["P19", example("P19", 0), "channels.0.text", emoji(25_001), "channels.0.text"],
    ["P19", example("P19", 0), "channels", [], "channels"],
    ["P19", example("P19", 0), "dueAt", "0000-01-01T00:30+01:00", "dueAt"],
    ["P19", example("P19", 0), "dueAt", "2026-03-05 19:30Z", "dueAt"],
    ["P19", example("P19", 0), "dueAt", null, PASSES],
    ["P19", example("P19", 1), "media.0.file", "../anh.png", "media.0"],
    ["P19", example("P19", 1), "media.0.file", "anh..png", "media.0"],
    ["P19", example("P19", 1), "media.0.file", "anh.png\n", "media.0"],
    ["P19", example("P19", 1), "media.0.file", `${"a".repeat(252)}.png`, "media.0.file"],
    ["P19", example("P19", 1), "media.0.alt", null, "media.0"],
    ["P19", example("P19", 1), "media.1.id", "anh1", "media.1.id"],
    ["P19", example("P19", 1), "channels.0.media", ["anh1", "anh1"], "channels.0.media"],
    ["P19", example("P19", 1), "channels.0.media", ["anh2"], "channels.0.media"],
    ["P19", example("P19", 1), "channels.1.channelId", "ch-1", "channels.1.channelId"],
    ["P19", example("P19", 1), "skipped.0.channelId", "ch-2", "skipped.0.channelId"],
    ["P20", example("P20", 0), "state", "unavailable", "metrics"],
    ["P20", example("P20", 0), "metrics.1.name", "reach", "metrics.1.name"],
    ["P20", example("P20", 0), "metrics.0.value", 0, "metrics.0.value"],
    ["P20", example("P20", 0), "fetchedAt", "2026-03-02T08:15:00+07:00", "fetchedAt"],
  ],
  company: [
    ["P24", GOOD.P24, "answers.who", true, "answers.*"],
    ["P24", GOOD.P24, "answers.who", [{ a: [{ b: "c" }] }], "answers.*"],
    ["P24", GOOD.P24, "evidence.level", 4, "evidence.level"],
    ["P25", example("P25", 1), "position.answers.q3", undefined, "position.answers.q3"],
    ["P25", example("P25", 1), "position.stage", 6, "position.stage"],
    ["P25", example("P25", 1), "countdown.unit", "days", "countdown.unit"],
    ["P25", example("P25", 1), "countdown.goal", 1_000_000_001, "countdown.goal"],
    ["P25", example("P25", 1), "countdown.label", ` ${emoji(60)} `, PASSES],
    ["P25", example("P25", 1), "countdown.label", emoji(61), "countdown.label"],
    ["P25", example("P25", 1), "countdown.label", "a\nb", "countdown.label"],
    ["P25", example("P25", 1), "countdown.confirmedAt", "2100-02-29", "countdown.confirmedAt"],
    ["P25", example("P25", 1), "countdown.confirmedAt", "1999-02-28", PASSES],
    ["P25", example("P25", 1), "cycle.startedAt", "1999-02-28", "cycle.startedAt"],
    ["P25", example("P25", 1), "cycle.n", 1, "cycle.n"],
    ["P25", example("P25", 1), "loopsDismissed.fix3", "a\tb", "loopsDismissed.fix3"],
    ["P26", GOOD.P26, "file", "stages/9.json", "file"],
    ["P26", GOOD.P26, "file", "drafts/stage-2/offer.md", PASSES],
    ["P26", GOOD.P26, "id", "a.b", "id"],
  ],
};

// The tests are made while the file loads, one group for each area, so a case added to the table
// needs no code here.
for (const [area, cases] of Object.entries(CASES))
  describe(area, () => {
    // `JSON.stringify` answers `undefined` for a member to be taken out, hence the `?.` in the
    // name. The cut at 40 keeps texts of thousands of characters out of it.
    for (const [id, base, place, value, expected] of cases)
      test(`${id} ${place}: ${JSON.stringify(value)?.slice(0, 40)}`, () => {
        // The whole document is kept, since a case that passes compares the result with it.
        const document = changed(base, place, value);
        // The key comes from the base and not from the changed document, so a case tests its
        // change against the place where the good file lies.
        const at = keyOf(
          rows.find((row) => row.id === id)!,
          base,
        );
        // Without this check, a base that had gone bad could make a case fail for a reason other
        // than its change, and the case would still look right.
        expect(parseRow(id, base, at)).toMatchObject({ ok: true });
        // A passing document must come back as it went in: the model name " gpt-5 " keeps its
        // spaces. A failing one has to tell exactly this path, so a refusal for another reason
        // does not count.
        expect(parseRow(id, document, at)).toEqual(
          expected === PASSES ? { ok: true, value: document } : { ok: false, path: expected },
        );
      });
  });

// An extra member neither refuses the document nor reaches the one who reads it.
test("members that no version names are dropped, at any depth", () => {
  const settings = { ...GOOD.P1, theme: "dark" };
  // Compared with the base that lacks `theme`, so the test fails if the member is passed through.
  expect(parseRow("P1", settings, { key: null })).toEqual({ ok: true, value: GOOD.P1 });
  const call = example("P4", line.run);
  // Lies two levels down, in an alternative of a union, where dropping depends on the inner schema
  // and not on the line's own.
  const described = changed(call, "event.description", "Sửa thực đơn");
  expect(parseRow("P4", described, { key: "t1" })).toEqual({ ok: true, value: call });
});

// These two are checked by the type checker; run as a test, they compare nothing.
test("a history line is a record of the chat, and back", () => {
  // Whatever is read from a history can be handed to code that takes the page's records.
  expectTypeOf<ChatHistoryLine>().toExtend<ChatRecord>();
  // Notices are left out on the way back, because the history's schema does not take all of them:
  // `changesNoBasis` is excluded there.
  expectTypeOf<Exclude<ChatRecord, { type: "notice" }>>().toExtend<ChatHistoryLine>();
});

// The nesting limit of `anyJson` is 500, so this value is a hundred times too deep and has to end
// in an answer, not in a stack overflow.
test("a value nested without end fails whole", () => {
  let deep: unknown = "end";
  // Each turn wraps the value in one more list; a loop builds it without recursion of its own.
  for (let depth = 0; depth < 50_000; depth++) deep = [deep];
  // `changed` copies the base before it sets the value, so the deep list itself is never cloned.
  const document = changed(example("P4", line.end), "event.structured", deep);
  // The path is empty and not "event.structured": depth is told as a fault of the whole document.
  expect(parseRow("P4", document, { key: "t1" })).toEqual({ ok: false, path: "" });
});
