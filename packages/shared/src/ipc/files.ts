import { id } from "./fields.ts";
import { arrayOf, bool, literal, num, object, oneOf, str, tagged } from "./guard-kit.ts";
import type { Guard, Guarded } from "./guard-kit.ts";
import { paneWidth, sidebarPx } from "./preview.ts";

/** A path inside a project folder; only absolute forms are refused here, the file browser resolves. */
export const relPath: Guard<string> = (value): value is string =>
  typeof value === "string" && value.length <= 1_000 && !/^(?:[A-Za-z]:|[\\/])/.test(value);

/** Files that may be opened with the system's own program. */
export const FILE_OPEN_EXTS: ReadonlySet<string> = new Set([
  "md",
  "txt",
  "docx",
  "xlsx",
  "pptx",
  "pdf",
  "png",
  "jpg",
  "jpeg",
  "gif",
  "webp",
  "svg",
  "html",
  "csv",
  "json",
]);

const place = { projectId: id, path: relPath };

export const filesRequestValidators = {
  "files.list": object(place),
  "files.read": object(place, { width: paneWidth, sidebarPx }),
  "files.openExternal": object(place),
};

const fileEntry = object({ name: str(1, 255), kind: oneOf(["dir", "file"]) }, { size: num });
export type FileEntry = Guarded<typeof fileEntry>;

const content = { text: str(0, 4_194_304), truncated: bool };

/** A file for the page, or word that the file viewer shows it. */
export const isFileRead = tagged("kind", {
  text: object({ kind: literal("text"), ...content }),
  markdown: object({ kind: literal("markdown"), ...content }),
  image: object({ kind: literal("image"), dataUrl: str(0, 15_000_000) }),
  viewer: object({ kind: literal("viewer"), ext: str(1, 10), size: num }),
});
export type FileRead = Guarded<typeof isFileRead>;

export const filesResponses = {
  "files.list": object({ entries: arrayOf(fileEntry, 2_000), cut: bool }),
  "files.read": isFileRead,
  "files.openExternal": object({ opened: bool }),
};
