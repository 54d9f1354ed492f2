const slashed = (path: string): string => path.replaceAll("\\", "/");

/** A relative path that stays inside its project, whichever way its slashes lean. */
export function insideRelative(path: string): boolean {
  const text = slashed(path);
  // A colon would name another drive, or a hidden stream of a file.
  if (text === "" || text.startsWith("/") || text.includes(":")) return false;
  return !text.split("/").includes("..");
}

const SHAREABLE = new Set([".env.example", ".env.sample", ".env.template"]);

/**
 * A file of secrets that must never be read, shown, committed or used as evidence. Links and short
 * names are not followed: whoever opens a file asks about its real path too.
 */
export function isEnvFile(path: string): boolean {
  const segments = slashed(path)
    .toLowerCase()
    .split("/")
    .map((segment) => segment.replace(/[. ]+$/, "")) // Windows opens ".env" for ".env. " as well
    .filter((segment) => segment !== "");
  const name = segments.at(-1) ?? "";
  return name === ".env" || (/^\.env\../s.test(name) && !SHAREABLE.has(name));
}

const WINDOWS_ROOT = /^(?:[A-Za-z]:|[\\/]{2})/;
/** What may stand in the name of a file or folder, right behind what is known of its path. */
const NAME = String.raw`[\p{L}\p{M}\p{N}_.\-]`;
/** How a name may begin. */
const NAME_START = /^[\p{L}\p{M}\p{N}_.\-([{@#$&+~!%=]/u;

/**
 * Takes the project's folder off every path in a text: the AI tools ask for permission to reach
 * outside as soon as they read an absolute path.
 */
export function relativeToProject(text: string, root: string): string {
  const folder = root.replace(/[\\/]+$/, "");
  if (folder === "") return text;
  const pieces = folder
    .split(/[\\/]+/)
    .map((piece) => piece.replace(/[\\^$.*+?()[\]{}|/-]/g, "\\$&"));
  const pattern = new RegExp(
    `(?<!${NAME})${pieces.join(String.raw`[\\/]+`)}(?:[\\\\/]+|(?!${NAME}))`,
    WINDOWS_ROOT.test(root) ? "giu" : "gu",
  );
  return text.replace(pattern, (match, at: number) => {
    const below = /[\\/]$/.test(match) && NAME_START.test(text.slice(at + match.length));
    return below ? "" : ".";
  });
}
