/*
 * Runs the memory functions against a plain object used as the disk, with slash-joined paths such
 * as `p/.app/handoff.md` as keys. The tests change or read that object directly, so they check the
 * texts left in the files as well as the returned values. Sizes are chosen to sit right at the
 * limits: 50 handoff lines, 30 lessons, 500 archived lines and 8,000 units.
 */
import { expect, test } from "vitest";
import type { FileStore } from "../files/file-store.ts";
import { appendHandoffLine } from "./handoff.ts";
import { cleanupLegacyMemory } from "./legacy-memory.ts";
import { lessonsFromRound, mergeLessons } from "./lessons.ts";
import { buildMemoryBlock } from "./memory-block.ts";

const location = { root: "p", appFolder: ".app" };
const log = { info: () => {}, warn: () => {} };

/**
 * Works on the passed object itself, so a test sees writes and removals in its own `disk`. A
 * missing key reads as null, which the code under test takes for an absent file.
 */
function filesOn(disk: Record<string, string>): FileStore {
  return {
    join: (...parts) => parts.join("/"),
    readText: async (file) => disk[file] ?? null,
    writeText: async (file, text) => void (disk[file] = text),
    createExclusive: async () => false,
    remove: async (file) => {
      delete disk[file];
    },
    ensureDir: async () => {},
    isDirectory: async () => true,
  };
}

/**
 * `rest` is glued to the step number, which lets a test make the line as long as it needs.
 */
const handoff = (n: number, rest = "") =>
  `- 2026-06-01T12:00:00.000Z | claude | builder | - | last: step ${n}${rest} | next: go on`;

test("each run leaves one line, and the oldest of fifty makes room", async () => {
  // Each line already ends in a break and is joined with another, so blank lines stand between
  // them; they must not count towards the fifty.
  const disk: Record<string, string> = {
    "p/.app/handoff.md": Array.from({ length: 50 }, (_, n) => `${handoff(n)}\n`).join("\n"),
  };
  await appendHandoffLine(
    location,
    { provider: "codex", role: "pm", lastStep: "a | b\nc", nextStep: "  " },
    { files: filesOn(disk), clock: { now: () => 0 }, log },
  );
  const lines = disk["p/.app/handoff.md"]!.trimEnd().split("\n");
  expect(lines).toHaveLength(50);
  expect(lines[0]).toBe(handoff(1));
  // The clock at 0 gives the 1970 time. In `a | b\nc` the bar and the break each become a space,
  // hence three spaces after `a`; the blank next step becomes `-`.
  expect(lines[49]).toBe("- 1970-01-01T00:00:00.000Z | codex | pm | - | last: a   b c | next: -");
});

test("the memory block drops the oldest lines first, and never outgrows its place", async () => {
  const lessons = Array.from({ length: 15 }, (_, n) => `- 2026-06-01 | review | l${n} | why`);
  const block = async (memory: string, line = "x".repeat(300)) => {
    const disk = {
      "p/.app/memory.md": memory,
      "p/.app/lessons.md": lessons.join("\n"),
      "p/.app/handoff.md": Array.from({ length: 30 }, (_, n) => handoff(n, line)).join("\n"),
    };
    return buildMemoryBlock(location, { files: filesOn(disk) });
  };
  const full = await block("Nhớ");
  expect(full.length).toBeLessThanOrEqual(8_000);
  expect(full).toContain("l0 ");
  expect(full).toContain("step 29");
  // The last twenty of thirty lines start at step 10. At 379 units each, with the lessons and
  // headings, they come to just over 8,000, so step 10 is dropped; the `x` is the first filler
  // character.
  expect(full).not.toContain("step 10x");
  expect(await block("m".repeat(10_000))).toHaveLength(8_000);
  // No handoff line of over 9,000 units fits, so the block falls back to the lessons.
  expect(await block("", "x".repeat(9_000))).not.toContain("step");
  expect(await buildMemoryBlock(location, { files: filesOn({}) })).toBe("");
});

test("a lesson learnt again is counted, and the 31st sends the oldest to the archive", () => {
  const lines = Array.from({ length: 30 }, (_, n) => `- 2026-06-01 | review | item ${n} | why`);
  const archive = Array.from({ length: 500 }, (_, n) => `old ${n}`).join("\n");
  // Case and runs of spaces do not tell lessons apart: the stored line counts 1, the first
  // addition makes x2, the second x3. The list stays at 30, so nothing moves to the archive.
  const again = mergeLessons({
    lessons: lines.join("\n"),
    archive,
    added: ["- 2026-06-02 | Review | Item  3 | new", "- 2026-06-03 | review | item 3 | newer"],
  });
  expect(again.archive).toBeNull();
  expect(again.lessons.trimEnd().split("\n").at(-1)).toBe(
    "- 2026-06-03 | review | item 3 | newer | x3",
  );
  const more = mergeLessons({
    lessons: lines.join("\n"),
    archive,
    added: ["- - | review | z | why"],
  });
  // With 31 lessons the first one moves out, and the full archive drops its own oldest line to
  // take it.
  expect(more.lessons.split("\n")[0]).toBe(lines[1]);
  expect(more.archive!.trimEnd().split("\n")).toHaveLength(500);
  expect(more.archive!.trimEnd().split("\n").at(-1)).toBe(lines[0]);
});

test("a round's failures become lessons, without secrets", () => {
  const checklist = [{ id: "a", text_vi: "Trang | chủ\nmở được", check: { kind: "http_ok" } }];
  const failed = { id: "a", result: "fail", reason_vi: "TOKEN=abc sai" };
  // The last two give no lesson: one passed, the other names an id that is not in the checklist.
  const items = [
    failed,
    { ...failed, kind: "unverified", override: "no_evidence" },
    { ...failed, result: "pass" },
    { ...failed, id: "gone" },
  ];
  expect(lessonsFromRound({ at: "2026-06-01T00:00:00.000Z", checklist, items })).toEqual([
    "- 2026-06-01 | http_ok | Trang chủ mở được | TOKEN=*** sai",
    "- 2026-06-01 | http_ok:unverified | Trang chủ mở được | check could not be run or seen here: no_evidence",
  ]);
});

test("only what older versions wrote is taken out of the user's files", async () => {
  const section = "<!-- project-memory:start -->\nx\n<!-- project-memory:end -->";
  const disk: Record<string, string> = {
    "p/CLAUDE.md": `Mine\n${section}\r\nAlso mine`,
    "p/AGENTS.md": `${section}\n`,
    "p/GEMINI.md": `${section}\n${section}`,
    "p/PROJECT.md": `## Handoff\n${handoff(1)}\n`,
    "p/.app/handoff.md": `${handoff(0)}\n`,
  };
  const ports = {
    files: filesOn(disk),
    log,
    serialized: <T>(_file: string, task: () => Promise<T>) => task(),
  };
  const results = await cleanupLegacyMemory(location, ports);
  expect(results.map(({ status }) => status)).toEqual(["cleaned", "deleted", "skipped", "moved"]);
  expect(disk).toEqual({
    "p/CLAUDE.md": "Mine\nAlso mine",
    "p/GEMINI.md": `${section}\n${section}`,
    "p/.app/handoff.md": `${handoff(0)}\n${handoff(1)}\n`,
  });
  // One line that is not a handoff line keeps the whole file in place.
  disk["p/PROJECT.md"] = `${handoff(1)}\nMy plan`;
  expect((await cleanupLegacyMemory(location, ports)).at(-1)?.status).toBe("untouched");
});
