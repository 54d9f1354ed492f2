/**
 * The lines of a file's change that people can read; a gap parts two passages. Nothing for a file without
 * lines, such as a picture.
 */
export function patchLines(patch: string): readonly string[] | undefined {
  const lines = patch.trimEnd().split("\n");
  const first = lines.findIndex((line) => line.startsWith("@@"));
  if (first < 0) return undefined;
  return lines
    .slice(first + 1)
    .filter((line) => !line.startsWith("\\ No newline"))
    .map((line) => (line.startsWith("@@") ? "" : line));
}
