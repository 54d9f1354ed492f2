import { FILE_OPEN_EXTS } from "@app/shared/ipc/files";

/** Opens files of the project that a chat names, where the screen around it can. */
export interface FileLinks {
  /** Takes a path from the project's folder on. */
  readonly show: (path: string) => void;
  /** The project's folder. */
  readonly root: string;
}

const LINK_MAX = 1_000;
const LINE_ANCHOR = /#L?\d+(?:-L?\d+)?$/i;
const LINE_NUMBER = /:\d+(?::\d+)?$/;
const SCHEME = /^[a-z][a-z0-9+.-]+:/i;
const DRIVE = /^[a-z]:\//i;
const DEVICE = /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])$/i;

function isPlainPart(part: string): boolean {
  return (
    part !== "" &&
    !part.startsWith(".") &&
    !/[\\:\0]|~\d|[. ]$/.test(part) &&
    part.toLowerCase() !== "node_modules" &&
    !DEVICE.test(part.split(".")[0]!.trim())
  );
}

/** The path in a link with the scheme "file"; nothing when it leads to another computer. */
function pathOfFileUrl(link: string): string | undefined {
  const path = /^file:\/\/(?:localhost)?(\/.*)$/is.exec(link)?.[1];
  try {
    return path && decodeURIComponent(path.replace(/^\/(?=[a-z]:)/i, ""));
  } catch {
    return undefined; // not an address that anybody could have meant
  }
}

function withinRoot(path: string, root: string): string | undefined {
  const base = root.replaceAll("\\", "/").replace(/\/+$/, "");
  if (base === "") return undefined;
  const start = path.slice(0, base.length);
  const anyCase = DRIVE.test(`${base}/`) || base.startsWith("//");
  const isInside = anyCase ? start.toLowerCase() === base.toLowerCase() : start === base;
  if (!isInside || path[base.length] !== "/") return undefined;
  return path.slice(base.length + 1);
}

/**
 * The project's file that a link in an AI's text means, from the project's folder on. Nothing for
 * web addresses, hidden files, files elsewhere and kinds that can't be shown.
 */
export function parseFileLink(text: string, root: string): string | undefined {
  const link = text
    .trim()
    .replace(/^<(.*)>$/s, "$1")
    .replace(LINE_ANCHOR, "")
    .replace(LINE_NUMBER, "");
  if (link === "" || link.length > LINK_MAX) return undefined;
  const isFileUrl = /^file:/i.test(link);
  if (!isFileUrl && SCHEME.test(link)) return undefined;
  const path = (isFileUrl ? pathOfFileUrl(link) : link)?.replaceAll("\\", "/");
  if (path === undefined) return undefined;
  const isAbsolute = path.startsWith("/") || DRIVE.test(path);
  const inProject = isAbsolute ? withinRoot(path, root) : path.replace(/^(?:\.\/)+/, "");
  if (!inProject?.split("/").every(isPlainPart)) return undefined;
  const extension = /\.([^.]*)$/.exec(inProject)?.[1]?.toLowerCase();
  const isShown = extension === "htm" || (extension !== undefined && FILE_OPEN_EXTS.has(extension));
  return isShown ? inProject : undefined;
}
