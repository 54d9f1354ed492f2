import { readHeredoc, textOfHeredoc, toldText } from "./texts.ts";
import type { Heredoc, ToldText } from "./texts.ts";

/** One command of a shell line. */
export interface ShellSegment {
  /** As written, without comments. */
  readonly text: string;
  /** Its words, without quotes and with the variables that the line itself has set. */
  readonly tokens: readonly string[];
  /** What the shell lets it read. */
  readonly inputs: readonly string[];
  /** The files to which the shell writes its output, or errors. */
  readonly outputs: readonly string[];
  /** PowerShell was told to run whatever its first word turns out to be. */
  readonly called: boolean;
  /** In PowerShell: a text on its own, not a command. */
  readonly isText: boolean;
  /** It takes the output of the command before, or runs only after its success, or its failure. */
  readonly after: "|" | "&&" | "||" | null;
  readonly inBrackets: boolean;
}

export type ShellTool = "Bash" | "PowerShell";

/** Marks that PowerShell takes for the plain ones. */
const LOOKALIKES: readonly (readonly [RegExp, string])[] = [
  [/[\u201c-\u201e]/g, '"'],
  [/[\u2018-\u201b]/g, "'"],
  [/[\u2013-\u2015]/g, "-"],
  [/\u0085/g, " "],
  // Two texts put together are one.
  [/(["'])\s*\+\s*\1/g, ""],
];

/** What PowerShell puts in for a letter behind its escape sign; any other sign stands for itself. */
const PS_ESCAPES = /[0abefnrtv]/;

/** What a backslash takes its meaning from in Bash; before anything else it may be part of a path. */
const ESCAPABLE = /[\s'"()[\]{};&|<>*?#~!$`]/;

/** "2>&1" and "2>&-" name no file, and these files keep nothing. */
const NO_FILE = /^(?:\/dev\/(?:null|std[a-z]+)|\$null|nul)$/i;
const STREAM = /^[\d-]+$/;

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
  const heredocs: Heredoc[] = [];
  let text = "";
  let tokens: string[] = [];
  let inputs: string[] = [];
  let outputs: string[] = [];
  let token: string | null = null;
  /** The sign that says where the next word belongs. */
  let redirection = "";
  let called = false;
  let after: ShellSegment["after"] = null;
  let brackets = 0;
  let quote = "";

  const add = (part: string): void => {
    token = (token ?? "") + part;
  };
  const endToken = (): void => {
    if (token === null) return;
    if (redirection === "") tokens.push(token);
    else if (redirection.startsWith("<")) inputs.push(token);
    else if (!NO_FILE.test(token) && !(redirection.endsWith("&") && STREAM.test(token)))
      outputs.push(token);
    token = null;
    redirection = "";
  };
  const endSegment = (): void => {
    endToken();
    const written = text.trim();
    if (written !== "") {
      const isText = !bash && !called && /^@?["']/.test(written);
      const inBrackets = brackets > 0;
      segments.push({ text: written, tokens, inputs, outputs, called, isText, after, inBrackets });
      after = null;
    }
    text = "";
    tokens = [];
    inputs = [];
    outputs = [];
    redirection = "";
    called = false;
  };

  for (let at = 0; at < line.length; at++) {
    const char = line[at]!;
    const next = line[at + 1] ?? "";
    const take = (length: number): void => {
      text += line.slice(at, at + length);
      at += length - 1;
    };
    if (char === "$" && quote !== "'") {
      const told = toldText(line, at, tool);
      if (told && (quote !== "" || !/\s/.test(told.text))) {
        add(told.text);
        take(told.length);
        continue;
      }
      if (isHidden(line, at, quote !== "")) return null;
    }
    if (char === "`" && quote !== "'") {
      if (bash) return null;
      const lineEnd = quote === "" ? /^\r?\n/.exec(line.slice(at + 1, at + 3))?.[0] : undefined;
      if (next === "u" || (lineEnd !== undefined && token !== null)) return null;
      if (lineEnd === undefined) add(PS_ESCAPES.test(next) ? " " : next);
      take(1 + (lineEnd ?? next).length);
      continue;
    }

    if (quote !== "") {
      const escapes = char === "\\" && quote === '"';
      if (escapes && !bash && next === '"') return null; // one shell ends the text here, another does not
      if (escapes && bash && /["\\$`\n]/.test(next)) {
        if (next !== "\n") add(next);
        take(2);
        continue;
      }
      if (char === quote) quote = "";
      else add(char);
      take(1);
    } else if (char === "\\") {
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
      if (!bash && token === "@") {
        const lines = textOfLines(line, at);
        if (lines === null) return null;
        token = lines.text;
        take(lines.length);
        continue;
      }
      quote = char;
      add("");
      take(1);
    } else if (char === "#" && token === null) {
      const end = line.slice(at).search(/[\r\n]/);
      at = end < 0 ? line.length : at + end - 1;
    } else if (char === "<" && next === "#") return null;
    else if (char === "<" && next === "<" && line[at + 2] !== "<") {
      const heredoc = bash ? readHeredoc(line, at) : null;
      if (!heredoc) return null;
      heredocs.push(heredoc);
      endToken();
      take(heredoc.length);
    } else if (/[<>]/.test(char) || (char === "&" && next === ">")) {
      // What stands right before it is a word of its own, unless it says which output is meant.
      if (/^(?:\d+|\*)$/.test(token ?? "")) token = null;
      endToken();
      redirection = /^&?[<>]+[&|]?/.exec(line.slice(at, at + 5))![0];
      take(redirection.length);
      redirection = redirection.replace(/^&/, "");
    } else if (char === "\n" || char === "\r") {
      endSegment();
      // The texts that were announced in a line are what its commands read, not what runs.
      for (const heredoc of char === "\n" ? heredocs.splice(0) : []) {
        const body = textOfHeredoc(line, at + 1, heredoc);
        if (!body) return null;
        at += body.length + 1;
      }
    } else if (";&|()".includes(char) || (!bash && "{}".includes(char))) {
      // PowerShell runs whatever the brackets work out.
      if (char === "(" && text.trim() === (called ? "" : ".")) return null;
      const takesOutput = char === "(" && redirection.startsWith(">");
      endSegment();
      if (takesOutput) after = "|";
      if (char === "(") brackets++;
      if (char === ")") brackets--;
      if (char === "|") after = next === "|" ? "||" : "|";
      if (char === "&" && next === "&") after = "&&";
      if (next === char && /[&|]/.test(char)) at++;
      else called = !bash && char === "&";
    } else if (/\s/.test(char)) {
      endToken();
      take(1);
    } else {
      add(char);
      take(1);
    }
  }
  if (quote !== "") return null;
  endSegment();
  return bash ? withVariables(segments) : segments;
}

/** A variable, also without its beginning or its end; the shell's own ones would lead to other folders. */
const KNOWN_BRACES = /^\{(?:\w+|[a-z_]\w*(?:%%?|##?)[\w./-]*\*?[\w./-]*)\}/;

/** Whether a "$" stands for something that only the running shell knows. */
function isHidden(line: string, at: number, quoted: boolean): boolean {
  const rest = line.slice(at + 1, at + 102);
  if (rest.startsWith("{")) return !KNOWN_BRACES.test(rest);
  return rest.startsWith("(") || (!quoted && /^["']/.test(rest));
}

/** PowerShell's texts of several lines: only a mark at the beginning of a line ends them. */
function textOfLines(line: string, at: number): ToldText | null {
  const mark = line[at]!;
  const start = /^.[ \t]*\r?\n/.exec(line.slice(at, at + 100))?.[0];
  const end = start === undefined ? -1 : line.indexOf(`\n${mark}@`, at + start.length - 1);
  if (start === undefined || end < 0) return null;
  const text = line.slice(at + start.length, end);
  if (mark === '"' && /[`$]/.test(text)) return null;
  return { length: end + 3 - at, text };
}

const ASSIGNMENT = /^([A-Za-z_]\w*)(\+?)=([^]*)$/;
const VARIABLE = /\$(?:\{(\w+)(?:(%%?|##?)([^{}]*))?\}|(\w+))/g;

/** "${file%.jpg}" is the value without that end, "${file##*\/}" without the longest such beginning. */
function withoutPart(value: string, sign: string, pattern: string): string {
  const any = sign.length > 1 ? "[^]*" : "[^]*?";
  const part = pattern.replace(/[.\\]/g, "\\$&").replace("*", any);
  if (sign.startsWith("#")) return value.replace(new RegExp(`^${part}`), "");
  const rest = sign.length > 1 ? "[^]*?" : "[^]*";
  return new RegExp(`^(${rest})${part}$`).exec(value)?.[1] ?? value;
}

/** Puts in what the line itself has set: two harmless halves can make a name that is not. */
function withVariables(segments: readonly ShellSegment[]): readonly ShellSegment[] | null {
  const values = new Map<string, string>();
  let put = 0;
  const expand = (token: string): readonly string[] => {
    const whole = token.replace(
      VARIABLE,
      (match, braced?: string, sign?: string, pattern?: string, bare?: string) => {
        const value = values.get(braced ?? bare ?? "");
        put += value?.length ?? 0;
        if (put > PUT_MAX) return "";
        if (sign === undefined) return value ?? match;
        return value === undefined ? `\${${braced}}` : withoutPart(value, sign, pattern ?? "");
      },
    );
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
    const [inputs, outputs] = [segment.inputs, segment.outputs].map((files) =>
      files.flatMap(expand),
    );
    return { ...segment, tokens, inputs: inputs!, outputs: outputs! };
  });
  return put > PUT_MAX ? null : known;
}
