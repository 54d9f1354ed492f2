/*
 * Keeps a short history of finished runs in one text file, a line for each. A note is flattened
 * into six parts joined by " | ", then added to the lines already there, and the file is written
 * anew. Reading and writing are separate steps, so two overlapping calls could lose a line; hence
 * the queue that callers must keep.
 */
import { cutUnits } from "@app/shared/text-length";
import type { EventLog } from "@app/shared/log";
import type { RunRole } from "@app/shared/runs/adapter";
import type { ProviderId } from "@app/shared/runs/run-events";
import type { FileStore } from "../files/file-store.ts";
import { HANDOFF_FILE, asLines, filledLines } from "./memory-location.ts";
import type { MemoryLocation } from "./memory-location.ts";

/** What one run leaves to the next. */
export interface HandoffNote {
  readonly provider: ProviderId;
  readonly role: RunRole;
  readonly profileId?: string;
  readonly lastStep: string;
  readonly nextStep: string;
}

export interface HandoffPorts {
  readonly files: FileStore;
  readonly clock: { readonly now: () => number };
  readonly log: EventLog;
}

/**
 * Only the free text after "last:" and "next:" may hold line breaks here; no part may hold a "|".
 */
export const HANDOFF_LINE =
  /^- \d{4}-\d{2}-\d{2}T[^|]* \| [a-z]+ \| [a-z]+ \| [^|\r\n]* \| last: [^|]* \| next: [^|]*$/;

const KEPT_LINES = 50;
const FIELD_MAX = 200;

/**
 * "a|b\n" becomes "a b", so text can't add a column or a line. The second trim removes a space
 * left at the cut, and blank text becomes "-".
 */
const field = (text: string): string =>
  cutUnits(text.replace(/[\r\n|]/g, " ").trim(), FIELD_MAX).trim() || "-";

/** Adds lines to the handoff file. Callers keep one queue for the file. */
export async function appendHandoffLines(
  { root, appFolder }: MemoryLocation,
  lines: readonly string[],
  files: FileStore,
): Promise<{ readonly created: boolean; readonly text: string; readonly file: string }> {
  const file = files.join(root, appFolder, HANDOFF_FILE);
  const old = await files.readText(file);
  // Cuts from the front: with 50 old lines and one new, the oldest goes.
  const text = asLines([...filledLines(old), ...lines].slice(-KEPT_LINES));
  await files.ensureDir(files.join(root, appFolder));
  await files.writeText(file, text);
  return { created: old === null, text, file };
}

/** Adds the line of one finished run. Callers keep one queue for the file. */
export async function appendHandoffLine(
  location: MemoryLocation,
  note: HandoffNote,
  { files, clock, log }: HandoffPorts,
): Promise<void> {
  const { provider, role } = note;
  const line = [
    `- ${new Date(clock.now()).toISOString()}`,
    provider,
    role,
    field(note.profileId ?? ""),
    `last: ${field(note.lastStep)}`,
    `next: ${field(note.nextStep)}`,
  ].join(" | ");
  const { created } = await appendHandoffLines(location, [line], files);
  log.info("memory.handoff_appended", { provider, role, created });
}
