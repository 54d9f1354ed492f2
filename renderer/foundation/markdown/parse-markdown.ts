/**
 * Splits Markdown text into a flat sequence of typed blocks and leaves inline marks in their text
 * untouched. parseMarkdown moves one cursor over the lines, and the first block form that fits
 * takes as many lines as belong to it. For a list, listEnd first finds how far it reaches and
 * listOf then builds the tree from that slice. What fits no form becomes a paragraph, which runs
 * until a blank line or the start of another block.
 */
export interface MarkdownList {
  readonly kind: "list";
  readonly ordered: boolean;
  readonly start: number;
  readonly items: readonly MarkdownItem[];
}

/**
 * Has more than one child list only where the kind changes among its indented items.
 */
export interface MarkdownItem {
  readonly text: string;
  readonly children: readonly MarkdownList[];
}

export type MarkdownBlock =
  | { readonly kind: "code"; readonly text: string }
  | { readonly kind: "heading"; readonly level: 1 | 2 | 3; readonly text: string }
  | {
      readonly kind: "table";
      readonly head: readonly string[];
      readonly rows: readonly (readonly string[])[];
    }
  | { readonly kind: "quote"; readonly lines: readonly string[] }
  | MarkdownList
  | { readonly kind: "para"; readonly lines: readonly string[] };

const FENCE = /^\s*```/;
const HEADING = /^(#{1,3})\s+(.*)$/;
const QUOTE = /^\s*>\s?(.*)$/;
/**
 * Captures indent, marker and text. The space after the marker is required, so a line that opens
 * with `**bold**` is no item.
 */
const ITEM = /^(\s*)([-*]|\d+\.)\s+(.*)$/;
const ORDERED_ITEM = /^\d+\.\s/;
/**
 * Also matches a bare `---`, which is why isTableStart asks for a bar in this line separately.
 */
const SEPARATOR = /^\s*\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?\s*$/;

const isBlank = (line: string) => line.trim() === "";

/**
 * Needs two lines: a header with a bar and a separator below it. On the last line `next` is
 * undefined and the answer is false.
 */
function isTableStart(lines: readonly string[], at: number): boolean {
  const next = lines[at + 1];
  return (
    !!lines[at]?.includes("|") &&
    !!next?.includes("|") &&
    next.includes("-") &&
    SEPARATOR.test(next)
  );
}

function startsBlock(lines: readonly string[], at: number): boolean {
  const line = lines[at]!;
  return (
    FENCE.test(line) ||
    HEADING.test(line) ||
    ITEM.test(line) ||
    QUOTE.test(line) ||
    isTableStart(lines, at)
  );
}

/**
 * Only bars without a backslash before them divide cells: `| a\|b | 3 |` loses its outer bars,
 * splits in two and yields `a|b` and `3`.
 */
function cellsOf(line: string): string[] {
  const inner = line
    .trim()
    .replace(/^\|/, "")
    .replace(/(?<!\\)\|$/, "");
  return inner.split(/(?<!\\)\|/).map((cell) => cell.replaceAll("\\|", "|").trim());
}

/** The small Markdown that AI tools write. What it does not know stays text. */
export function parseMarkdown(text: string): readonly MarkdownBlock[] {
  const lines = text.split(/\r\n|\r|\n/);
  const blocks: MarkdownBlock[] = [];
  let at = 0;

  /** Takes lines from here for as long as they belong. */
  const takeWhile = (belongs: (line: string) => boolean): string[] => {
    const from = at;
    while (at < lines.length && belongs(lines[at]!)) at += 1;
    return lines.slice(from, at);
  };

  // Each branch has to move `at` forward, or the loop would not end. The order decides between
  // forms: `- a | b` above a separator line is a table, not a list.
  while (at < lines.length) {
    const line = lines[at]!;
    const heading = HEADING.exec(line);
    if (isBlank(line)) at += 1;
    else if (FENCE.test(line)) {
      at += 1;
      blocks.push({ kind: "code", text: takeWhile((next) => !FENCE.test(next)).join("\n") });
      // Steps over the closing fence. Without one, `at` is already past the last line and the loop
      // just ends.
      at += 1;
    } else if (heading) {
      blocks.push({
        kind: "heading",
        level: heading[1]!.length as 1 | 2 | 3,
        text: heading[2]!,
      });
      at += 1;
    } else if (isTableStart(lines, at)) {
      // Skips header and separator; `line` still holds the header for cellsOf.
      at += 2;
      const rows = takeWhile((next) => !isBlank(next) && next.includes("|")).map(cellsOf);
      blocks.push({ kind: "table", head: cellsOf(line), rows });
    } else if (QUOTE.test(line)) {
      const quoted = takeWhile((next) => QUOTE.test(next));
      blocks.push({ kind: "quote", lines: quoted.map((next) => QUOTE.exec(next)![1]!) });
    } else if (ITEM.test(line)) {
      const end = listEnd(lines, at);
      blocks.push(listOf(lines.slice(at, end)));
      at = end;
    } else {
      const from = at;
      // Takes the first line unchecked, since the branches above have refused it; this also
      // guarantees progress.
      do at += 1;
      while (at < lines.length && !isBlank(lines[at]!) && !startsBlock(lines, at));
      blocks.push({ kind: "para", lines: lines.slice(from, at) });
    }
  }
  return blocks;
}

/** Where the list that begins here ends. Only numbers carry on over blank lines. */
function listEnd(lines: readonly string[], from: number): number {
  const ordered = /^\s*\d/.test(lines[from]!);
  let at = from;
  for (;;) {
    while (at < lines.length && ITEM.test(lines[at]!)) at += 1;
    let next = at;
    while (next < lines.length && isBlank(lines[next]!)) next += 1;
    // For `1. a`, blank, `2. b` the scan stops at 1, finds the number at 2 and goes on to return
    // 3. Otherwise it returns the place before the blank lines. An indented number after a blank
    // line does not carry on.
    if (!ordered || next === at || next === lines.length || !ORDERED_ITEM.test(lines[next]!))
      return at;
    at = next;
  }
}

/**
 * The same list with children that can still be added to while listOf builds it.
 */
interface OpenList extends MarkdownList {
  readonly items: { readonly text: string; readonly children: OpenList[] }[];
}

function newList(marker: string): OpenList {
  const ordered = /^\d/.test(marker);
  // Bullets and the number 0 both fall through to 1.
  return { kind: "list", ordered, start: (ordered && parseInt(marker, 10)) || 1, items: [] };
}

/**
 * A tab counts as two columns, just enough to nest an item.
 */
const widthOf = (indent: string): number => indent.replaceAll("\t", "  ").length;

/** Lists nest one level deep; deeper indentation counts the same. A list may be indented as a whole. */
function listOf(lines: readonly string[]): MarkdownList {
  let list: OpenList | undefined;
  let nested: OpenList | undefined;
  // Indentation is measured from the first item: with an edge of 3, an item at 5 is nested and one
  // at 4 is not.
  const edge = widthOf(ITEM.exec(lines[0]!)![1]!);
  for (const line of lines) {
    const match = ITEM.exec(line);
    if (!match) continue; // a blank line between numbers
    const [, indent = "", marker = "", text = ""] = match;
    const item = { text, children: [] };
    list ??= newList(marker);
    const parent = list.items.at(-1);
    if (parent && widthOf(indent) - edge >= 2) {
      const fresh = newList(marker);
      // Opens a child list when none is open or the kind changes; otherwise `fresh` is dropped and
      // the open one goes on.
      if (nested?.ordered !== fresh.ordered) parent.children.push((nested = fresh));
      nested.items.push(item);
    } else {
      // Closes the child list, so the next indented item starts one under its own parent.
      nested = undefined;
      list.items.push(item);
    }
  }
  return list!;
}
