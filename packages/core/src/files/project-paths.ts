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
