/*
 * Feeds short texts to parseMarkdown and compares the whole block tree, so an extra, lost or
 * reordered block fails a case too. The small builders below keep the expected trees readable.
 */
import { expect, test } from "vitest";
import { parseMarkdown } from "./parse-markdown.ts";

const para = (...lines: string[]) => ({ kind: "para", lines });
const item = (text: string, ...children: unknown[]) => ({ text, children });
/**
 * `start` is given for bullet lists as well, since the parser sets it to 1 there.
 */
const list = (ordered: boolean, start: number, ...items: unknown[]) => ({
  kind: "list",
  ordered,
  start,
  items,
});

// Each row is a name, a source text and the expected blocks; `%s` prints the name. In the nesting
// row the tab counts as two columns, so `1. d` lands under `a`, and being numbered it opens a
// second child list beside the bullets `b` and `c`.
test.each([
  [
    "a paragraph ends at a blank line or another block",
    "a\r\nb\n\nc\n# d",
    [para("a", "b"), para("c"), { kind: "heading", level: 1, text: "d" }],
  ],
  ["four signs make no heading", "#### a", [para("#### a")]],
  ["an unclosed fence takes the rest", "```ts\n# a\n- b", [{ kind: "code", text: "# a\n- b" }]],
  ["text goes on after a closed fence", "```\na\n```\nb", [{ kind: "code", text: "a" }, para("b")]],
  [
    "a table keeps escaped bars in its cells",
    "| Bánh | Giá |\n|:--|--:|\n| a\\|b | 3 |\nsau",
    [{ kind: "table", head: ["Bánh", "Giá"], rows: [["a|b", "3"]] }, para("sau")],
  ],
  ["hyphens without a bar start no table", "a|b\n---", [para("a|b", "---")]],
  ["quotes join", "> a\n>b\nc", [{ kind: "quote", lines: ["a", "b"] }, para("c")]],
  ["numbers carry on over blank lines", "1. a\n\n2. b", [list(true, 1, item("a"), item("b"))]],
  ["points do not", "- a\n\n- b", [list(false, 1, item("a")), list(false, 1, item("b"))]],
  [
    "a list starts at its own number, never at 0",
    "3. a\n\nx\n0. b",
    [list(true, 3, item("a")), para("x"), list(true, 1, item("b"))],
  ],
  [
    "points below a number are one list, however far they are indented",
    "1. a\n\n   - b\n   - c\n     - d",
    [list(true, 1, item("a")), list(false, 1, item("b"), item("c", list(false, 1, item("d"))))],
  ],
  [
    "lists nest one level, by kind",
    "- a\n  - b\n      - c\n\t1. d\n- e\n  - f",
    [
      list(
        false,
        1,
        item("a", list(false, 1, item("b"), item("c")), list(true, 1, item("d"))),
        item("e", list(false, 1, item("f"))),
      ),
    ],
  ],
])("%s", (_name, text, blocks) => {
  expect(parseMarkdown(text)).toEqual(blocks);
});
