/*
 * Turns Markdown text into React elements in two stages. parseMarkdown splits the text into
 * blocks, then renderBlock chooses an element for each block and passes its text on to one shared
 * inline renderer. Code blocks skip that second stage, so marks inside them stay as typed. Lists
 * take their own path, because they can hold further lists.
 */
import { Fragment, useMemo, type ReactNode } from "react";
import { parseMarkdown, type MarkdownBlock, type MarkdownList } from "./parse-markdown.ts";
import { renderInline, type FileLinkResolver } from "./render-inline.tsx";

export interface MarkdownViewProps {
  readonly text: string;
  readonly fileLink?: FileLinkResolver;
}

/** A text that an AI wrote. */
export function MarkdownView({ text, fileLink }: MarkdownViewProps) {
  // Only a new text is parsed again; a new `fileLink` just renders the same blocks anew.
  const blocks = useMemo(() => parseMarkdown(text), [text]);
  // Binds the resolver once, so the helpers below need not know of links. Depth starts at 0 for
  // each piece of text.
  const inline = (line: string) => renderInline(line, 0, fileLink);
  return (
    <div className="markdown" data-markdown>
      {blocks.map((block, place) => (
        // A text only grows at its end, so a block keeps its place.
        // oxlint-disable-next-line react/no-array-index-key
        <Fragment key={place}>{renderBlock(block, inline)}</Fragment>
      ))}
    </div>
  );
}

type Inline = (line: string) => ReactNode;

/**
 * Puts a break before each line but the first: `a`, `b` gives a, break, b.
 */
function withBreaks(lines: readonly string[], inline: Inline): ReactNode {
  return lines.map((line, place) => (
    // oxlint-disable-next-line react/no-array-index-key
    <Fragment key={place}>
      {place > 0 && <br />}
      {inline(line)}
    </Fragment>
  ));
}

/**
 * ReactNode admits undefined, so a new block kind without a case here could render as nothing.
 */
function renderBlock(block: MarkdownBlock, inline: Inline): ReactNode {
  switch (block.kind) {
    case "code":
      return (
        <pre>
          <code>{block.text}</code>
        </pre>
      );
    case "heading": {
      // `as const` keeps the type at `h1`, `h2` or `h3`, which JSX needs to accept it as a tag.
      const Heading = `h${block.level}` as const;
      return <Heading>{inline(block.text)}</Heading>;
    }
    case "table":
      return (
        <div className="markdown-table">
          <table>
            <thead>
              <tr>{renderCells(block.head, "th", inline)}</tr>
            </thead>
            <tbody>
              {block.rows.map((row, place) => (
                // oxlint-disable-next-line react/no-array-index-key
                <tr key={place}>{renderCells(row, "td", inline)}</tr>
              ))}
            </tbody>
          </table>
        </div>
      );
    case "quote":
      return <blockquote>{withBreaks(block.lines, inline)}</blockquote>;
    case "list":
      return renderList(block, inline);
    case "para":
      return <p>{withBreaks(block.lines, inline)}</p>;
  }
}

function renderCells(cells: readonly string[], Cell: "th" | "td", inline: Inline): ReactNode {
  // oxlint-disable-next-line react/no-array-index-key
  return cells.map((cell, place) => <Cell key={place}>{inline(cell)}</Cell>);
}

function renderList(list: MarkdownList, inline: Inline): ReactNode {
  // Child lists are rendered inside their item's `li`, by calling renderList again.
  const items = list.items.map((item, place) => (
    // oxlint-disable-next-line react/no-array-index-key
    <li key={place}>
      {inline(item.text)}
      {item.children.map((child, at) => (
        // oxlint-disable-next-line react/no-array-index-key
        <Fragment key={at}>{renderList(child, inline)}</Fragment>
      ))}
    </li>
  ));
  if (!list.ordered) return <ul>{items}</ul>;
  // A list that begins at 3 gets `start={3}`; for 1 the attribute is left out, as browsers count
  // from 1 anyway.
  return <ol start={list.start === 1 ? undefined : list.start}>{items}</ol>;
}
