export interface EnvText {
  /** In the order in which the names first appear. */
  readonly values: ReadonlyMap<string, string>;
  /** Lines that could not be read, and names with two values. */
  readonly problems: number;
}

const ASSIGNMENT = /^\s*(?:export\s+)?([A-Za-z_][A-Za-z0-9_.-]*)\s*=[ \t]*(.*)$/s;
const ESCAPES: Readonly<Record<string, string>> = {
  n: "\n",
  r: "\r",
  t: "\t",
  '"': '"',
  "\\": "\\",
};

/** Reads the variables of a `.env` file. */
export function readEnv(text: string): EnvText {
  const lines = text.split(/\r?\n/);
  const values = new Map<string, string>();
  let problems = 0;
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at]!;
    if (line.trim() === "" || line.trim().startsWith("#")) continue;
    const [, name, rest] = ASSIGNMENT.exec(line) ?? [];
    if (name === undefined || rest === undefined) {
      problems++;
      continue;
    }
    let value: string | null = withoutComment(rest);
    if (/^["'`]/.test(rest)) {
      const quoted = readQuoted([rest, ...lines.slice(at + 1)].join("\n"));
      at += quoted.moreLines;
      value = quoted.value;
    }
    if (value === null || (values.has(name) && values.get(name) !== value)) problems++;
    if (value !== null) values.set(name, value);
  }
  return { values, problems };
}

const withoutComment = (rest: string): string => rest.replace(/(?:^|\s)#.*$/s, "").trim();

/** A value in quotes, which may go on over several lines; null when it does not end as it should. */
function readQuoted(text: string): { readonly value: string | null; readonly moreLines: number } {
  const quote = text[0]!;
  let end = 1;
  while (end < text.length && text[end] !== quote)
    end += quote === '"' && text[end] === "\\" ? 2 : 1;
  const moreLines = text.slice(0, end).split("\n").length - 1;
  if (end >= text.length) return { value: null, moreLines };
  const [after = ""] = text.slice(end + 1).split("\n", 1);
  if (!/^\s*(?:#.*)?$/.test(after)) return { value: null, moreLines };
  const inner = text.slice(1, end);
  const value = quote === '"' ? inner.replace(/\\(.)/gs, unescape) : inner;
  return { value, moreLines };
}

const unescape = (pair: string, letter: string): string => ESCAPES[letter] ?? pair;
