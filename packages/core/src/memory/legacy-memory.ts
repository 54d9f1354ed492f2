/*
 * Cuts a marked section out of three Markdown files in the project root, then moves the handoff
 * lines of a root-level `PROJECT.md` into the app folder. A file that does not exist gives no
 * result; the others end with a status, and those statuses feed both the log and the returned
 * list. Sections are cut straight through the file store, while the move appends inside the
 * caller's queue for the target file. `PROJECT.md` is removed after the target has been read back
 * and matches what was written.
 */
import type { EventLog } from "@app/shared/log";
import type { FileStore } from "../files/file-store.ts";
import { HANDOFF_LINE, appendHandoffLines } from "./handoff.ts";
import { HANDOFF_FILE, filledLines } from "./memory-location.ts";
import type { MemoryLocation } from "./memory-location.ts";

export interface CleanedFile {
  readonly file: string;
  readonly status: "untouched" | "skipped" | "cleaned" | "deleted" | "moved";
}

export interface CleanupPorts {
  readonly files: FileStore;
  readonly log: EventLog;
  /** The queue in which all writers of a file wait for each other. */
  readonly serialized: <T>(file: string, task: () => Promise<T>) => Promise<T>;
}

const MARKED_FILES = ["CLAUDE.md", "AGENTS.md", "GEMINI.md"];
const PROJECT_FILE = "PROJECT.md";
const START = "<!-- project-memory:start -->";
const END = "<!-- project-memory:end -->";

/** Removes what older versions kept in the user's own files; anything doubtful stays as it is. */
export async function cleanupLegacyMemory(
  location: MemoryLocation,
  ports: CleanupPorts,
): Promise<readonly CleanedFile[]> {
  const results: CleanedFile[] = [];
  for (const file of MARKED_FILES) {
    const status = await cleanMarked(ports.files.join(location.root, file), ports.files);
    if (status) results.push({ file, status });
  }
  const status = await moveProjectFile(location, ports);
  if (status) results.push({ file: PROJECT_FILE, status });
  for (const result of results)
    if (result.status === "skipped")
      ports.log.warn("memory.cleanup_skipped", { file: result.file });
  const count = (wanted: CleanedFile["status"]) =>
    results.filter((result) => result.status === wanted).length;
  ports.log.info("memory.cleanup_done", {
    cleaned: count("cleaned"),
    deleted: count("deleted"),
    moved: count("moved"),
    skipped: count("skipped"),
  });
  return results;
}

async function cleanMarked(path: string, files: FileStore): Promise<CleanedFile["status"] | null> {
  const text = await files.readText(path);
  if (text === null) return null;
  // Splitting gives one piece more than the marker occurs: length 1 means absent, 2 means exactly
  // once.
  const starts = text.split(START);
  const ends = text.split(END);
  if (starts.length === 1 && ends.length === 1) return "untouched";
  const before = starts[0]!;
  const end = text.indexOf(END);
  // Two sections, a lone marker or an end before its start leave unclear what belongs to the user,
  // so nothing is written.
  if (starts.length !== 2 || ends.length !== 2 || end < before.length + START.length)
    return "skipped";
  // One line break behind the end marker goes with the section: `Mine\n`, section, `\r\nAlso mine`
  // becomes `Mine\nAlso mine`.
  const rest = before + text.slice(end + END.length).replace(/^\r?\n/, "");
  if (rest.trim() === "") {
    await files.remove(path);
    return "deleted";
  }
  await files.writeText(path, rest);
  return "cleaned";
}

/** A PROJECT.md that holds handoff lines alone was ours; its lines move to where they are kept now. */
async function moveProjectFile(
  location: MemoryLocation,
  { files, serialized }: CleanupPorts,
): Promise<CleanedFile["status"] | null> {
  const path = files.join(location.root, PROJECT_FILE);
  const text = await files.readText(path);
  if (text === null) return null;
  // Trailing blanks would make the exact comparison with the heading below fail.
  const lines = filledLines(text).map((line) => line.trimEnd());
  const handoff = lines.filter((line) => HANDOFF_LINE.test(line));
  if (
    handoff.length === 0 ||
    !lines.every((line) => HANDOFF_LINE.test(line) || line === "## Handoff")
  )
    return "untouched";
  const target = files.join(location.root, location.appFolder, HANDOFF_FILE);
  // The read-back belongs to the same queued task, so no other writer in this queue can change the
  // file before the comparison.
  const kept = await serialized(target, async () => {
    const written = await appendHandoffLines(location, handoff, files);
    return (await files.readText(written.file)) === written.text;
  });
  if (!kept) return "skipped";
  await files.remove(path);
  return "moved";
}
