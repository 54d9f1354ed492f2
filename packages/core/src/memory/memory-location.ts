/** Where a project's memory lives: the app's own folder below the root. */
export interface MemoryLocation {
  readonly root: string;
  readonly appFolder: string;
}

export const HANDOFF_FILE = "handoff.md";
export const LESSONS_FILE = "lessons.md";
export const LESSONS_ARCHIVE_FILE = "lessons-archive.md";
export const MEMORY_FILE = "memory.md";

export const filledLines = (text: string | null): readonly string[] =>
  (text ?? "").split(/\r?\n/).filter((line) => line.trim() !== "");

export const asLines = (lines: readonly string[]): string =>
  lines.length === 0 ? "" : `${lines.join("\n")}\n`;
