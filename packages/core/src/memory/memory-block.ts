/*
 * Builds one text of at most 8,000 UTF-16 units from three files in the app folder: the memory,
 * the last 15 lessons and the last 20 handoff lines. When it is too long, handoff lines go first,
 * then lessons, and at last the memory itself is cut.
 */
import { cutUnits } from "@app/shared/text-length";
import type { FileStore } from "../files/file-store.ts";
import { HANDOFF_FILE, LESSONS_FILE, MEMORY_FILE, filledLines } from "./memory-location.ts";
import type { MemoryLocation } from "./memory-location.ts";

const HEADING = "Project memory (kept by the app, read-only for you):";
const LESSONS_HEADING = "Lessons from earlier checks in this project (do not repeat them):";
const BLOCK_MAX = 8_000;
const HANDOFF_LINES = 20;
const LESSON_LINES = 15;

/** What earlier runs left behind, as a part of the prompt; empty when there is nothing to tell. */
export async function buildMemoryBlock(
  { root, appFolder }: MemoryLocation,
  { files }: { readonly files: FileStore },
): Promise<string> {
  // A failed read counts as an absent file, so the other parts are still told.
  const read = (name: string) =>
    files.readText(files.join(root, appFolder, name)).catch(() => null);
  const [memory, handoff, lessons] = await Promise.all(
    [MEMORY_FILE, HANDOFF_FILE, LESSONS_FILE].map(read),
  );
  return blockOf(
    (memory ?? "").trim(),
    filledLines(lessons ?? null).slice(-LESSON_LINES),
    filledLines(handoff ?? null).slice(-HANDOFF_LINES),
  );
}

function blockOf(memory: string, lessons: readonly string[], handoff: readonly string[]): string {
  const newest = handoff.at(-1) ?? lessons.at(-1);
  if (memory === "" && newest === undefined) return "";
  const textOf = (lessonsFrom: number, handoffFrom: number): string => {
    const told = lessons.slice(lessonsFrom);
    const lines = [
      HEADING,
      ...(memory === "" ? [] : [memory]),
      ...(told.length > 0 ? [LESSONS_HEADING, ...told] : []),
      ...handoff.slice(handoffFrom),
    ];
    return `${lines.join("\n")}\n`;
  };
  // The oldest go first: what happened long ago helps the next run least.
  for (let from = 0; from < handoff.length; from++)
    if (textOf(0, from).length <= BLOCK_MAX) return textOf(0, from);
  // Reached when not even the newest handoff line fits beside all lessons; from here on no handoff
  // line is included.
  for (let from = 0; from < lessons.length; from++)
    if (textOf(from, handoff.length).length <= BLOCK_MAX) return textOf(from, handoff.length);
  // The 2 stands for the line breaks after the heading and at the end.
  const room = BLOCK_MAX - HEADING.length - 2;
  // Memory that stands alone also comes this way. Without memory, `newest` is set, because the
  // empty case returned above.
  const rest = memory === "" ? endOf(newest!, room) : cutUnits(memory, room);
  return `${HEADING}\n${rest}\n`;
}

/** The last `max` UTF-16 units, with no character cut through. */
const endOf = (text: string, max: number): string =>
  text.slice(-max).replace(/^[\udc00-\udfff]/, "");
