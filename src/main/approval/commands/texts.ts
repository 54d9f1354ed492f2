/** Texts that a shell works out as it runs, where what they come to can be told without running them. */
import { readsSecretVariable } from "../sensitive.ts";
import type { ShellTool } from "./reading.ts";

export interface ToldText {
  /** How much of the line it takes. */
  readonly length: number;
  readonly text: string;
}

type Form = readonly [RegExp, (...parts: readonly string[]) => string];

/** A digit stands for any number; a variable stays one. */
const FORMS: Readonly<Record<ShellTool, readonly Form[]>> = {
  Bash: [
    [/\$\(\([\w\s+*/%$-]*\)\)/y, () => "0"],
    [/\$\{(?:#\w+|PIPESTATUS\[\d+\])\}/y, () => "0"],
    [/\$\(\s*seq[\s\d]+\)/y, () => "0"],
    [/\$\(\s*ls\b[^$`();&|<>\\]*\|\s*wc -l\s*\)/y, () => "0"],
    [/\$\(\s*printf\s+(["']?)%\d*d\1\s+"?\$\w+"?\s*\)/y, () => "0"],
    [/\$\(\s*(?:pwd|git rev-parse --show-toplevel)\s*\)/y, () => "$PWD"],
    [
      /\$\(\s*date(?:\s+-u)?(?:\s+(?:\+(["']?)|(["'])\+)([\w%:./-]+(?: [\w%:./-]+)*)\1\2)?\s*\)/y,
      (_plus, _quote, format = "") => format.replace(/%\w/g, "0"),
    ],
    [
      /\$\(\s*basename\s+("?)\$(\w+)\1(?:\s+(["']?)[\w.*-]+\3)?\s*\)/y,
      (_quote, name) => `\${${name}}`,
    ],
  ],
  PowerShell: [
    [/\$\(\$(\w+)(?:\.\w+)*\)/y, (name) => `\${${name}}`],
    [/\$\((?:pwd|Get-Location)\)/iy, () => "$PWD"],
    [/\$\(Get-Date(?:\s+-U?Format)?(?:\s+(["']?)[\w%:./-]+\1)?\)/iy, () => "0"],
  ],
};

/** What stands for the "$" at this place; null when only the running shell knows. */
export function toldText(line: string, at: number, tool: ShellTool): ToldText | null {
  if (line[at + 1] !== "(" && line[at + 1] !== "{") return null;
  for (const [form, tell] of FORMS[tool]) {
    form.lastIndex = at;
    const [whole, ...parts] = form.exec(line) ?? [];
    if (whole !== undefined) return { length: whole.length, text: tell(...parts) };
  }
  return tool === "Bash" ? printedText(line, at) : null;
}

/** "$(cat <<'EOF' …)": the usual way to hand on a text of several lines. */
function printedText(line: string, at: number): ToldText | null {
  const start = /^\$\(\s*cat\s+/.exec(line.slice(at, at + 100))?.[0];
  const heredoc = start === undefined ? null : readHeredoc(line, at + start.length);
  if (start === undefined || !heredoc) return null;
  const from = at + start.length + heredoc.length;
  const lineEnd = /^[ \t]*\r?\n/.exec(line.slice(from, from + 100))?.[0];
  if (lineEnd === undefined) return null;
  const body = textOfHeredoc(line, from + lineEnd.length, heredoc);
  if (!body) return null;
  const end = from + lineEnd.length + body.length;
  const close = /^\s*\)/.exec(line.slice(end, end + 100))?.[0];
  return close === undefined ? null : { length: end + close.length - at, text: body.text };
}

export interface Heredoc {
  /** Of the announcement. */
  readonly length: number;
  readonly end: string;
  readonly tabs: boolean;
  /** The shell leaves the text as it is. */
  readonly literal: boolean;
}

const HEREDOC = /^<<(-?)[ \t]*(?:'(\w+)'|"(\w+)"|(\w+))(?=[\s;&|<>)]|$)/;

export function readHeredoc(line: string, at: number): Heredoc | null {
  const [whole, tabs, single, double, bare] = HEREDOC.exec(line.slice(at, at + 200)) ?? [];
  const end = single ?? double ?? bare;
  if (whole === undefined || end === undefined) return null;
  return { length: whole.length, end, tabs: tabs === "-", literal: bare === undefined };
}

/**
 * The text that was announced, with its last line. It ends at the first line that could end it, so that
 * nothing that runs is passed over. Null when the shell would run something to put it together.
 */
export function textOfHeredoc(
  line: string,
  from: number,
  { end, tabs, literal }: Heredoc,
): ToldText | null {
  let at = from;
  while (at < line.length) {
    const stop = line.indexOf("\n", at);
    const row = line.slice(at, stop < 0 ? line.length : stop).replace(/\r$/, "");
    if ((tabs ? row.replace(/^\t+/, "") : row) === end) return told(at, at + row.length);
    at = stop < 0 ? line.length : stop + 1;
  }
  return told(at, at);

  function told(textEnd: number, last: number): ToldText | null {
    const text = line.slice(from, textEnd);
    return literal || isPlain(text) ? { length: last - from, text } : null;
  }
}

/** Whether a shell that puts in values would run nothing, tell no key, and find the same end. */
const isPlain = (text: string): boolean =>
  !/\\\r?\n/.test(text) &&
  !/`|\$\(|\$\{(?!\w+\})/.test(text.replace(/\\[^]/g, "")) &&
  !readsSecretVariable(text);
