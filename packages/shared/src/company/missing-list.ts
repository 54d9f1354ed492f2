/** What an assessment found missing, as items of a list: without the sentence marks the AI ends them with. */
export function missingList(found: readonly string[]): readonly string[] {
  return found
    .map((item) => item.trim())
    .map((item) => (/[.;]$/.test(item) ? item.slice(0, -1).trimEnd() : item))
    .filter((item) => item !== "");
}
