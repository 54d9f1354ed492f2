/*
 * Lists the folders of a project and reads single files for the page. A request's path is checked
 * and resolved below the project's real folder before anything is opened. `read` then chooses by
 * extension: text and images go back in the answer, while PDF and office documents are checked by
 * `documentOf` and drawn by the `FileViewer`. Expected failures are thrown as `FileRefusal`, whose
 * reason serves both the message key and the log.
 */
import { open, readdir, realpath } from "node:fs/promises";
import type { FileHandle } from "node:fs/promises";
import { extname } from "node:path";
import type { Handlers, IpcData, IpcRequest } from "@app/shared/ipc/channels";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import { FILE_OPEN_EXTS, relPath } from "@app/shared/ipc/files";
import type { FileEntry, FileRead } from "@app/shared/ipc/files";
import type { Logger } from "@app/shared/log";
import type { ProjectsService } from "../projects/projects.ts";
import { isHiddenSegment } from "../../headless/files/path-segment.ts";
import { resolveBelow } from "./resolve-path.ts";
import type { Place } from "./resolve-path.ts";
import { checkZip } from "./zip-directory.ts";

const MIB = 1024 * 1024;
/**
 * Limits one answer of `list`; `cut` tells the page that there was more.
 */
const ENTRIES_MAX = 2_000;
const TEXT_MAX = MIB;
const IMAGE_MAX = 10 * MIB;
const OFFICE_MAX = 25 * MIB;
const PDF_MAX = 50 * MIB;
/**
 * How many names of a folder are looked up at the same time.
 */
const AT_ONCE = 64;

/** A page of a project is shown as its text: nothing of a project ever runs in the app's window. */
const TEXT_EXTS: ReadonlySet<string> = new Set(["txt", "csv", "json", "html", "htm", "md"]);
const IMAGE_TYPES: Readonly<Record<string, string>> = {
  png: "image/png",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  gif: "image/gif",
  webp: "image/webp",
  svg: "image/svg+xml",
};
const OFFICE_EXTS: ReadonlySet<string> = new Set(["docx", "xlsx", "pptx"]);

/** Draws documents beside the window's page, one at a time. */
export interface FileViewer {
  handles(ext: string): boolean;
  /** Ends what is shown. A later `show` that names an older answer of this comes too late. */
  close(): number;
  show(document: {
    readonly projectId: string;
    readonly ext: string;
    /** The whole document; of a PDF the place, as the window's own reader draws it. */
    readonly content: Buffer | string;
    readonly width?: number;
    readonly sidebarPx?: number;
    /**
     * The number that `close` gave to this reader; a later `close` makes it outdated.
     */
    readonly generation: number;
  }): Promise<"ok" | "damaged">;
}

export interface FilesDeps {
  readonly projects: Pick<ProjectsService, "get">;
  readonly log: Logger;
  /** Opens a file with its own program. */
  readonly openPath: (path: string) => Promise<void>;
  readonly viewer: FileViewer;
}

/** Looks into the folders of projects. It never changes anything there. */
export interface FilesService {
  list(request: IpcRequest<"files.list">): Promise<IpcData<"files.list">>;
  read(request: IpcRequest<"files.read">): Promise<FileRead>;
  openExternal(request: IpcRequest<"files.openExternal">): Promise<IpcData<"files.openExternal">>;
}

/**
 * Each reason is also the last part of a message key, so a new one needs a text under
 * `ui.files.error`.
 */
type Reason = "gone" | "list" | "big" | "damaged" | "noPreview" | "open";

class FileRefusal extends IpcHandlerError {
  readonly why: Reason;

  constructor(why: Reason) {
    super("failed", `ui.files.error.${why}`);
    this.why = why;
  }
}

export function createFiles({ projects, log, openPath, viewer }: FilesDeps): FilesService {
  // The path's form is checked before the project is looked up. An unknown project and a folder
  // that has vanished from the disk are refused alike, as "gone".
  async function rootOf(projectId: string, path: string): Promise<string> {
    if (!relPath(path)) throw new IpcHandlerError("invalid_request", "errors.unknown");
    const project = await projects.get(projectId);
    const root = project && (await realpath(project.path).catch(() => null));
    if (!root) throw new FileRefusal("gone");
    return root;
  }

  async function fileAt(projectId: string, path: string): Promise<Place> {
    const root = await rootOf(projectId, path);
    // Unlike `list`, this does not let the last part of the path be a link.
    const place = await resolveBelow(root, segmentsOf(path), { lastMayBeLink: false });
    if (!place || place.isFolder) throw new FileRefusal("gone");
    return place;
  }

  const note = (projectId: string, ext: string, size: number, outcome: string) =>
    log.info("files_read", {
      projectId,
      ext: FILE_OPEN_EXTS.has(ext) ? ext : "other", // what follows a dot may be a person's words
      size: sizeClass(size),
      outcome,
    });

  // Logs the outcome of the work and passes its answer or error on unchanged. Only a `FileRefusal`
  // is noted here, since other errors carry no reason to write down.
  async function noted<T>(projectId: string, ext: string, size: number, work: () => Promise<T>) {
    try {
      const answer = await work();
      note(projectId, ext, size, "ok");
      return answer;
    } catch (error) {
      if (error instanceof FileRefusal) note(projectId, ext, size, error.why);
      throw error;
    }
  }

  return {
    async list({ projectId, path }) {
      const root = await rootOf(projectId, path);
      const above = segmentsOf(path);
      const folder = await resolveBelow(root, above, { lastMayBeLink: true });
      if (!folder?.isFolder) throw new FileRefusal("gone");
      const names = await readdir(folder.file).catch(() => null);
      if (!names) throw new FileRefusal("list");
      const entries = await entriesOf(root, above, names);
      log.info("files_read", { projectId, ext: "dir", size: "small", outcome: "listed" });
      // The entries are already sorted, so the folders at the front are the last to be lost.
      // Exactly 2,000 entries give `cut` false, 2,001 give true.
      return { entries: entries.slice(0, ENTRIES_MAX), cut: entries.length > ENTRIES_MAX };
    },

    async read({ projectId, path, width, sidebarPx }) {
      // Must come first: the old document goes away even if this read is refused, and a slower
      // earlier read now holds an outdated number and can't draw over this one.
      const generation = viewer.close();
      const { file } = await fileAt(projectId, path);
      const ext = extOf(file);
      const handle = await open(file).catch(() => null);
      if (!handle) throw new FileRefusal("gone");
      try {
        // Size and content come from the same open handle, so a file swapped at that path in the
        // meantime can't slip past the limits below.
        const { size } = await handle.stat();
        // The `await` matters: without it `finally` would close the handle while the work still
        // reads from it.
        return await noted(projectId, ext, size, async () => {
          // Text has no size refusal, because `readText` stops at its limit and reports the cut.
          if (TEXT_EXTS.has(ext))
            return { kind: ext === "md" ? "markdown" : "text", ...(await readText(handle)) };
          const type = IMAGE_TYPES[ext];
          if (type !== undefined) {
            // Checked before reading, so an oversized image is not loaded into memory. Exactly 10
            // MiB still passes.
            if (size > IMAGE_MAX) throw new FileRefusal("big");
            const image = await handle.readFile("base64");
            return { kind: "image", dataUrl: `data:${type};base64,${image}` };
          }
          // Runs before the viewer is asked, so a damaged or oversized document is named as such
          // even where the viewer can't show its type.
          const content = await documentOf(handle, file, ext, size);
          if (!viewer.handles(ext)) throw new FileRefusal("noPreview");
          const place = {
            ...(width !== undefined && { width }),
            ...(sidebarPx !== undefined && { sidebarPx }),
          };
          const shown = await viewer.show({ projectId, ext, content, ...place, generation });
          if (shown !== "ok") throw new FileRefusal("damaged");
          return { kind: "viewer", ext, size };
        });
      } finally {
        await handle.close();
      }
    },

    async openExternal({ projectId, path }) {
      const { file, size } = await fileAt(projectId, path);
      const ext = extOf(file);
      try {
        // Thrown inside the `try` on purpose: a type that may not be opened and a program that
        // fails to start share one log line and one refusal.
        if (!FILE_OPEN_EXTS.has(ext)) throw new FileRefusal("open");
        await openPath(file);
      } catch {
        note(projectId, ext, size, "open_failed");
        throw new FileRefusal("open");
      }
      note(projectId, ext, size, "opened");
      return { opened: true };
    },
  };
}

export function createFileHandlers(files: FilesService): Handlers<"files"> {
  return {
    "files.list": (request) => files.list(request),
    "files.read": (request) => files.read(request),
    "files.openExternal": (request) => files.openExternal(request),
  };
}

/**
 * The empty path means the project's folder itself. A plain split would give one empty segment
 * instead of none.
 */
const segmentsOf = (path: string): readonly string[] => (path === "" ? [] : path.split("/"));
/**
 * "Menu.PDF" gives "pdf"; a name without an extension gives the empty string, which is in none of
 * the lists.
 */
const extOf = (file: string): string => extname(file).slice(1).toLowerCase();

/**
 * The log gets a rough class instead of the exact size. The borders belong to the upper class: 1
 * MiB is "mid", 10 MiB is "big".
 */
function sizeClass(bytes: number): "small" | "mid" | "big" {
  if (bytes < MIB) return "small";
  return bytes < 10 * MIB ? "mid" : "big";
}

/** Folders first, then by name; what the user can't open is left out. */
async function entriesOf(
  root: string,
  above: readonly string[],
  names: readonly string[],
): Promise<readonly FileEntry[]> {
  // Hidden names go before any lookup, so they cost no disk access and don't count towards `cut`.
  const visible = names.filter((name) => !isHiddenSegment(name));
  const entries: FileEntry[] = [];
  // Works in batches, so a huge folder does not start thousands of lookups at once: 150 names run
  // as 64, 64 and 22.
  for (let at = 0; at < visible.length; at += AT_ONCE) {
    const some = visible.slice(at, at + AT_ONCE);
    const places = await Promise.all(
      some.map((name) => resolveBelow(root, [...above, name], { lastMayBeLink: true })),
    );
    for (const [index, place] of places.entries()) {
      // `Promise.all` keeps the order of its input, so the index leads back to the name.
      const name = some[index]!;
      if (place?.isFolder) entries.push({ name, kind: "dir" });
      else if (place) entries.push({ name, kind: "file", size: place.size });
    }
  }
  // The leading digit puts folders first: the folder "Zeta" becomes "0zeta" and sorts before the
  // file "alpha" with "1alpha". Case plays no part.
  const key = ({ kind, name }: FileEntry) => `${kind === "dir" ? 0 : 1}${name.toLowerCase()}`;
  const keyed = entries.map((entry) => ({ entry, key: key(entry) }));
  // Keys are built once per entry, not at each comparison, and the list that came in stays
  // untouched.
  return keyed.toSorted((a, b) => (a.key < b.key ? -1 : Number(a.key > b.key))).map((e) => e.entry);
}

async function readText(handle: FileHandle): Promise<{ text: string; truncated: boolean }> {
  // Asks for one byte more than is shown; if that byte arrives, the file goes on. A file of
  // exactly 1 MiB is therefore not marked as truncated.
  const bytes = await readStart(handle, TEXT_MAX + 1);
  const truncated = bytes.length > TEXT_MAX;
  // A stream may go on, so the decoder keeps back a character that the end cuts through.
  const text = new TextDecoder().decode(bytes.subarray(0, TEXT_MAX), { stream: truncated });
  return { text, truncated };
}

/**
 * Answers up to `length` bytes from the beginning of the file, fewer when the file is shorter.
 */
async function readStart(handle: FileHandle, length: number): Promise<Buffer> {
  const bytes = Buffer.alloc(length);
  let filled = 0;
  while (filled < length) {
    // One read may bring less than was asked for, so the loop goes on from `filled` until the
    // buffer is full or a read brings nothing.
    const { bytesRead } = await handle.read(bytes, filled, length - filled, filled);
    if (bytesRead === 0) break;
    filled += bytesRead;
  }
  // Cuts off the unfilled rest, which would otherwise show up as zero bytes at the end of a short
  // file.
  return bytes.subarray(0, filled);
}

/** A document that is safe to hand to the viewer. */
async function documentOf(
  handle: FileHandle,
  file: string,
  ext: string,
  size: number,
): Promise<Buffer | string> {
  if (ext === "pdf") {
    if (size > PDF_MAX) throw new FileRefusal("big");
    // Only the first five bytes are looked at. A file shorter than that fails the comparison too
    // and counts as damaged.
    if ((await readStart(handle, 5)).toString("latin1") !== "%PDF-")
      throw new FileRefusal("damaged");
    // The path goes to the viewer, not the bytes, so a PDF of up to 50 MiB is not loaded here.
    return file;
  }
  if (!OFFICE_EXTS.has(ext)) throw new FileRefusal("noPreview");
  if (size > OFFICE_MAX) throw new FileRefusal("big");
  // A read that fails is reported as damaged, the same as content that does not hold up.
  const bytes = await handle.readFile().catch(() => null);
  if (!bytes) throw new FileRefusal("damaged");
  const fault = checkZip(bytes);
  // `checkZip` answers the reason itself, or nothing when it finds no fault.
  if (fault) throw new FileRefusal(fault);
  return bytes;
}
