/** One command of a shell line. */
export interface ShellSegment {
  /** As written, without comments. */
  readonly text: string;
  /** Its words, without quotes and with the variables that the line itself has set. */
  readonly tokens: readonly string[];
  /** Writes its output, or errors, to a file. */
  readonly redirect: boolean;
  /** PowerShell was told to run whatever its first word turns out to be. */
  readonly called: boolean;
}

export type ShellTool = "Bash" | "PowerShell";

/** Marks that PowerShell takes for the plain ones. */
const LOOKALIKES: readonly (readonly [RegExp, string])[] = [
  [/[\u201c-\u201e]/g, '"'],
  [/[\u2018-\u201b]/g, "'"],
  [/[\u2013-\u2015]/g, "-"],
  [/\u0085/g, " "],
];

/** What a backslash takes its meaning from in Bash; before anything else it may be part of a path. */
const ESCAPABLE = /[\s'"()[\]{};&|<>*?#~!$]/;

const HEREDOC = /^<<(-?)[ \t]*(?:'(\w+)'|"(\w+)"|(\w+))(?=[\s;&|<>)]|$)/;

/** Values that repeat themselves could fill the memory. */
const PUT_MAX = 1_000_000;

/**
 * Splits a command line into its commands, as the shell would. Null when what runs can't be told from
 * the text: then nobody may act as if it could.
 */
export function splitCommand(command: string, tool: ShellTool): readonly ShellSegment[] | null {
  const bash = tool === "Bash";
  const line = bash
    ? command
    : LOOKALIKES.reduce((text, [marks, mark]) => text.replace(marks, mark), command);
  const segments: ShellSegment[] = [];
  const heredocs: { readonly end: string; readonly tabs: boolean }[] = [];
  let text = "";
  let tokens: string[] = [];
  let token: string | null = null;
  let redirect = false;
  let called = false;
  let quote = "";

  const add = (part: string): void => {
    token = (token ?? "") + part;
  };
  const endToken = (): void => {
    if (token !== null) tokens.push(token);
    token = null;
  };
  const endSegment = (): void => {
    endToken();
    if (text.trim() !== "") segments.push({ text: text.trim(), tokens, redirect, called });
    text = "";
    tokens = [];
    redirect = false;
    called = false;
  };

  for (let at = 0; at < line.length; at++) {
    const char = line[at]!;
    const next = line[at + 1] ?? "";
    const take = (length: number): void => {
      text += line.slice(at, at + length);
      at += length - 1;
    };
    if (char === "`") return null;
    if (char === "$" && quote !== "'" && isHidden(line, at, quote !== "")) return null;

    if (quote !== "") {
      if (char === quote) quote = "";
      else if (char === "\\" && quote === '"') {
        if (!bash && next === '"') return null; // one shell ends the text here, another does not
        if (bash && next === "\n") {
          take(2);
          continue;
        }
        if (bash && /["\\$]/.test(next)) {
          add(next);
          take(2);
          continue;
        }
        add(char);
      } else add(char);
      take(1);
      continue;
    }

    if (char === "\\") {
      const lineEnd = /^\r?\n/.exec(line.slice(at + 1, at + 3))?.[0];
      if (bash && lineEnd !== undefined) take(1 + lineEnd.length);
      else if (bash && next === "\\") {
        add("\\\\");
        take(2);
      } else if (bash && ESCAPABLE.test(next)) {
        add(next);
        take(2);
      } else if (!bash && /["']/.test(next)) return null;
      else {
        add(char);
        take(1);
      }
    } else if (char === '"' || char === "'") {
      if (!bash && token === "@") return null; // a text that ends by rules of its own
      quote = char;
      add("");
      take(1);
    } else if (char === "#" && token === null) {
      const end = line.slice(at).search(/[\r\n]/);
      at = end < 0 ? line.length : at + end - 1;
    } else if (char === "<" && next === "#") return null;
    else if (char === "<" && next === "<" && line[at + 2] !== "<") {
      const heredoc = bash ? HEREDOC.exec(line.slice(at, at + 200)) : null;
      if (!heredoc) return null;
      const [whole, tabs, ...names] = heredoc;
      heredocs.push({ end: names.find((name) => name !== undefined)!, tabs: tabs === "-" });
      endToken();
      take(whole.length);
    } else if (char === "<" && next === "<") {
      endToken();
      add("<<<");
      endToken();
      take(3);
    } else if (char === "\n" || char === "\r") {
      endSegment();
      if (char === "\n") at = afterHeredocs(line, at + 1, heredocs.splice(0)) - 1;
    } else if (isSeparator(line, at, bash)) {
      // PowerShell runs whatever the brackets work out.
      if (char === "(" && /^\.?$/.test(text.trim()) && (called || text !== "")) return null;
      endSegment();
      if (next === char && /[&|]/.test(char)) at++;
      else called = !bash && char === "&";
    } else if (/\s/.test(char)) {
      endToken();
      take(1);
    } else {
      if (char === ">") redirect = true;
      add(char);
      take(1);
    }
  }
  if (quote !== "") return null;
  endSegment();
  return bash ? withVariables(segments) : segments;
}

/** Whether a "$" stands for something that only the running shell knows. */
function isHidden(line: string, at: number, quoted: boolean): boolean {
  const rest = line.slice(at + 1, at + 102);
  if (rest.startsWith("{")) return !/^\{\w+\}/.test(rest);
  return rest.startsWith("(") || (!quoted && /^["']/.test(rest));
}

function isSeparator(line: string, at: number, bash: boolean): boolean {
  const char = line[at]!;
  if (char === "&") return !/[<>]/.test(line[at - 1] ?? "") && line[at + 1] !== ">";
  return ";|()".includes(char) || (!bash && "{}".includes(char));
}

/**
 * Where the line goes on behind the texts that were announced in it. They are what a command reads, not
 * what runs. Each ends at the first line that could end it, so that nothing that runs is passed over.
 */
function afterHeredocs(
  line: string,
  from: number,
  heredocs: readonly { readonly end: string; readonly tabs: boolean }[],
): number {
  let at = from;
  for (const { end, tabs } of heredocs)
    while (at < line.length) {
      const stop = line.indexOf("\n", at);
      const row = line.slice(at, stop < 0 ? line.length : stop).replace(/\r$/, "");
      at = stop < 0 ? line.length : stop + 1;
      if ((tabs ? row.replace(/^\t+/, "") : row) === end) break;
    }
  return at;
}

const ASSIGNMENT = /^([A-Za-z_]\w*)(\+?)=([^]*)$/;
const VARIABLE = /\$(?:\{(\w+)\}|(\w+))/g;

/** Puts in what the line itself has set: two harmless halves can make a name that is not. */
function withVariables(segments: readonly ShellSegment[]): readonly ShellSegment[] | null {
  const values = new Map<string, string>();
  let put = 0;
  const expand = (token: string): readonly string[] => {
    const whole = token.replace(VARIABLE, (match, braced?: string, bare?: string) => {
      const value = values.get(braced ?? bare ?? "");
      put += value?.length ?? 0;
      return put > PUT_MAX ? "" : (value ?? match);
    });
    return whole === token ? [token] : whole.split(/\s+/).filter((word) => word !== "");
  };
  const known = segments.map((segment) => {
    const tokens = segment.tokens.flatMap(expand);
    for (const token of tokens) {
      const [, name, more, value] = ASSIGNMENT.exec(token) ?? [];
      if (name !== undefined) values.set(name, (more ? (values.get(name) ?? "") : "") + value!);
    }
    // A loop over one word is an assignment; over several, its variable stays unknown.
    const [keyword, name, of, word, ...others] = tokens;
    if (keyword === "for" && of === "in" && word !== undefined && others.length === 0)
      values.set(name!, word);
    return { ...segment, tokens };
  });
  return put > PUT_MAX ? null : known;
}
