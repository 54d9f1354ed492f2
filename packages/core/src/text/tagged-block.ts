/** A closed fenced block of a Markdown text. */
export interface FencedBlock {
  /** The first word behind the opening fence. */
  readonly info: string;
  readonly body: string;
  /** The numbers of its first and last line. */
  readonly from: number;
  readonly to: number;
}

export interface TaggedBlock<T> {
  readonly value: T | null;
  /** The text without the block. */
  readonly shown: string;
  /** The block as it stood. */
  readonly block: string | null;
}

const OPENING = /^ {0,3}(`{3,}|~{3,})[ \t]*([^\s`]*)/;

const linesOf = (text: string): readonly string[] => text.split(/\r?\n/);

/** Whether a line closes a block that this fence opened. */
function closes(line: string, fence: string): boolean {
  const end = line.trim();
  return end.length >= fence.length && end === fence.charAt(0).repeat(end.length);
}

export function fencedBlocks(lines: readonly string[]): readonly FencedBlock[] {
  const blocks: FencedBlock[] = [];
  for (let from = 0; from < lines.length; from++) {
    const opening = OPENING.exec(lines[from]!);
    if (!opening) continue;
    const [, fence, info] = opening;
    const to = lines.findIndex((line, at) => at > from && closes(line, fence!));
    if (to < 0) break; // everything after it is inside it
    blocks.push({ info: info!, body: lines.slice(from + 1, to).join("\n"), from, to });
    from = to;
  }
  return blocks;
}

/**
 * Takes the last block with this tag out of a reply, when `read` can make something of its body.
 * Otherwise the reply stays whole.
 */
export function splitTagged<T>(
  text: string,
  tag: string,
  read: (body: string) => T | null,
): TaggedBlock<T> {
  const lines = linesOf(text);
  const last = fencedBlocks(lines).findLast(({ info }) => info === tag);
  const value = last ? read(last.body) : null;
  if (!last || value === null) return { value: null, shown: text, block: null };
  const rest = [...lines.slice(0, last.from), ...lines.slice(last.to + 1)];
  return {
    value,
    shown: rest.join("\n").trimEnd(),
    block: lines.slice(last.from, last.to + 1).join("\n"),
  };
}
