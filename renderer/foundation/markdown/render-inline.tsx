import { Fragment, type ReactNode } from "react";

/** A file of the project that a link in a text points to. */
export interface FileLink {
  readonly path: string;
  readonly open: () => void;
}

export type FileLinkResolver = (target: string) => FileLink | undefined;

/** Longer lines and deeper nesting are shown as they are written: no text may cost the page its pace. */
const LENGTH_MAX = 2_000;
const DEPTH_MAX = 2;

const CODE = /`([^`]+)`/;
const STRONG = /\*\*(\S|\S.*?\S)\*\*(?!\*)/;
const EMPHASIS = /\*([^*\s]|[^*\s][^*]*[^*\s])\*/;
const LINK = /\[([^\]]*)\]\(([^)\s]+)\)/;
/** With a resolver a target may stand between angle brackets, with spaces in it. */
const FILE_LINK = /\[([^\]]*)\]\((<[^>]+>|[^)\s]+)\)/;

const grammar = (link: RegExp) =>
  new RegExp([CODE, STRONG, EMPHASIS, link].map(({ source }) => source).join("|"), "gs");

const PLAIN_GRAMMAR = grammar(LINK);
const FILE_GRAMMAR = grammar(FILE_LINK);

/** Nothing in the text becomes live, except a link that the caller knows as a file. */
export function renderInline(
  text: string,
  depth = 0,
  fileLink?: FileLinkResolver,
): readonly ReactNode[] {
  if (text.length > LENGTH_MAX || depth > DEPTH_MAX) return [text];
  const parts: ReactNode[] = [];
  let from = 0;
  for (const match of text.matchAll(fileLink ? FILE_GRAMMAR : PLAIN_GRAMMAR)) {
    const [whole, code, strong, emphasis, label = "", target = ""] = match;
    if (match.index > from) parts.push(text.slice(from, match.index));
    from = match.index + whole.length;
    const inside = (part: string) => renderInline(part, depth + 1, fileLink);
    parts.push(
      <Fragment key={match.index}>
        {code !== undefined ? (
          <code>{code}</code>
        ) : strong !== undefined ? (
          <strong>{inside(strong)}</strong>
        ) : emphasis !== undefined ? (
          <em>{inside(emphasis)}</em>
        ) : (
          renderLink(label, target, fileLink?.(target))
        )}
      </Fragment>,
    );
  }
  if (from < text.length) parts.push(text.slice(from));
  return parts;
}

function renderLink(label: string, target: string, file: FileLink | undefined): ReactNode {
  if (!file) return `${label} (${target})`;
  return (
    <button type="button" className="file-link" data-file-link={file.path} onClick={file.open}>
      {label}
    </button>
  );
}
