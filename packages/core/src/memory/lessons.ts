import { cutCodePoints } from "@app/shared/text-length";
import { redact } from "../text/redact.ts";
import { asLines, filledLines } from "./memory-location.ts";

export interface CheckedItem {
  readonly id: string;
  readonly text_vi: string;
  readonly check: { readonly kind: string };
}

export interface JudgedItem {
  readonly id: string;
  readonly result: string;
  readonly override?: string | null;
  readonly reason_vi: string;
  /** Whose fault a failure is; without one it is the work's. */
  readonly kind?: string;
}

const LESSON_LINE = /^- (\S+) \| ([^|]+) \| ([^|]+) \| ([^|]+?)(?: \| x(\d+))?$/;
const NOT_SEEN = "check could not be run or seen here: ";
const LESSONS_MAX = 30;
const ARCHIVE_MAX = 500;

const field = (text: string, max: number): string => {
  const line = text.replace(/[\r\n|]+/g, " ").replace(/\s+/g, " ");
  return cutCodePoints(redact(line).trim(), max).trim() || "-";
};

/** One line for each item that failed in a round of checks. */
export function lessonsFromRound(input: {
  /** A time or a date. */
  readonly at: string;
  readonly checklist: readonly CheckedItem[];
  readonly items: readonly JudgedItem[];
}): readonly string[] {
  const day = input.at.slice(0, 10);
  const date = /^\d{4}-\d{2}-\d{2}$/.test(day) ? day : "-";
  const entries = new Map(input.checklist.map((entry) => [entry.id, entry]));
  return input.items.flatMap(({ id, result, override, reason_vi, kind }) => {
    const entry = entries.get(id);
    if (result !== "fail" || !entry) return [];
    const check = kind === undefined ? entry.check.kind : `${entry.check.kind}:${kind}`;
    const why = kind === undefined || kind === "wrong_work" ? "" : NOT_SEEN;
    const fields = [
      field(check, 30),
      field(entry.text_vi, 120),
      field(why + (override ?? reason_vi), 200),
    ];
    return [`- ${[date, ...fields].join(" | ")}`];
  });
}

const folded = (text: string): string => text.toLowerCase().replace(/\s+/g, " ").trim();

function sameLesson(line: string, kind: string, item: string): RegExpExecArray | null {
  const other = LESSON_LINE.exec(line);
  return other && folded(other[2]!) === folded(kind) && folded(other[3]!) === folded(item)
    ? other
    : null;
}

/** Adds a lesson; one that was learnt before is counted, not repeated. */
function addLesson(lines: readonly string[], added: string): readonly string[] {
  const lesson = LESSON_LINE.exec(added);
  if (!lesson) return [...lines, added];
  const [, date, kind, item, reason, ownCount] = lesson;
  const repeated = lines
    .map((line) => sameLesson(line, kind!, item!))
    .filter((match) => match !== null);
  const total = repeated.reduce((sum, match) => sum + Number(match[5] ?? 1), Number(ownCount ?? 1));
  const count = repeated.length > 0 || ownCount !== undefined ? [`x${total}`] : [];
  return [
    ...lines.filter((line) => !sameLesson(line, kind!, item!)),
    `- ${[date, kind, item, reason, ...count].join(" | ")}`,
  ];
}

/**
 * The new texts of the two lessons files. Write the archive first: a crash in between may double a
 * lesson, but never loses one. No `archive` means that nothing moved there.
 */
export function mergeLessons(input: {
  readonly lessons: string | null;
  readonly archive: string | null;
  /** Texts of lesson lines. */
  readonly added: readonly string[];
}): { readonly lessons: string; readonly archive: string | null } {
  const all = input.added
    .flatMap((text) => filledLines(text))
    .reduce(addLesson, filledLines(input.lessons));
  const kept = all.slice(-LESSONS_MAX);
  const moved = all.slice(0, all.length - kept.length);
  return {
    lessons: asLines(kept),
    archive:
      moved.length === 0
        ? null
        : asLines([...filledLines(input.archive), ...moved].slice(-ARCHIVE_MAX)),
  };
}
