/** Which words of a command can name a file. */
import { programName } from "./programs.ts";
import type { ShellSegment, ShellTool } from "./reading.ts";
import { gitSubcommand } from "./rules.ts";

const set = (names: string): ReadonlySet<string> => new Set(names.split(" "));

const SAYING_PROGRAMS = set("echo printf write-host write-output");
const SEARCH_PROGRAMS = set("grep egrep fgrep rg findstr jq tr select-string sls");
const CONTENT_PROGRAMS = set("set-content add-content sc ac");
/** What they are given by another command is a text to them, neither names nor commands. */
const TEXT_TAKERS = set(
  "cat tee head tail sort uniq wc grep egrep rg sed tr cut jq less more column clip " +
    "set-content add-content out-file out-string out-null out-host tee-object select-string sls " +
    "select-object select sort-object measure-object convertfrom-json convertfrom-csv set-clipboard",
);

const MESSAGE_OPTION = /^(?:-[a-z]*m|--message)$/;
/** Behind them stands what is passed over, or what a text looks like. */
const PATTERN_OPTION =
  /^(?:--?exclude(?:-dir)?|--ignore|-pattern|-[ci]?(?:not)?(?:match|like)|-[ci]?(?:replace|split))$/i;
const GLUED_PATTERN = /^(?:--(?:exclude(?:-dir)?|ignore)=|!)/;
const FIND_NAME = /^-i?(?:name|path|wholename)$/;

/**
 * Whether a command's output may become names or commands, for each command of a line. A group hands on
 * the output of all that stands in it.
 */
export function feedsOthers(segments: readonly ShellSegment[]): readonly boolean[] {
  const last = segments.findLastIndex(
    ({ after, tokens }) => after === "|" && !TEXT_TAKERS.has(programName(tokens[0])),
  );
  return segments.map(({ inBrackets }, at) => inBrackets || at < last);
}

/**
 * The words without those that a command only says, looks for, or leaves alone: ".env" in a message, or
 * the ".git" that a search passes over, touches no such file.
 */
export function namingWords(
  segment: ShellSegment,
  tool: ShellTool,
  feeds: boolean,
): readonly string[] {
  const { inputs, isText, outputs } = segment;
  const tokens = tool === "PowerShell" ? withoutMarks(segment.tokens) : segment.tokens;
  const program = programName(tokens[0]);
  const from = isText ? 0 : 1;
  const says = !feeds && (isText || SAYING_PROGRAMS.has(program));
  const pattern = SEARCH_PROGRAMS.has(program) ? patternAt(tokens) : -1;
  const content = CONTENT_PROGRAMS.has(program) && !tokens[1]?.startsWith("-") ? 2 : -1;
  const hasMessage = /^(?:commit|merge|notes|stash|tag)$/.test(gitSubcommand(tokens) ?? "");
  const excluded = program === "zip" ? tokens.indexOf("-x") : -1;

  const words = tokens.flatMap((token, at) => {
    const before = tokens[at - 1] ?? "";
    if (at < from || /\$[\w{]|%\w+%/.test(token)) return [token]; // the shell may put in anything
    if (says) return [];
    // What takes the place of a pattern stands behind a comma.
    if (PATTERN_OPTION.test(before)) return token.split(",").slice(1);
    const isNoName =
      at === pattern ||
      at === content ||
      (excluded > 0 && at > excluded) ||
      (hasMessage && MESSAGE_OPTION.test(before)) ||
      (CONTENT_PROGRAMS.has(program) && /^-value$/i.test(before)) ||
      GLUED_PATTERN.test(token) ||
      (FIND_NAME.test(before) &&
        (/^(?:!|-not)$/.test(tokens[at - 2] ?? "") || tokens[at + 1] === "-prune"));
    return isNoName ? [] : [token];
  });
  return [...words, ...inputs, ...outputs];
}

/**
 * PowerShell's words, with what looks like a path or a name but is none made empty: an option of a Windows
 * program ("/s"), a division, the key of a pair, the variable that a command sets.
 */
function withoutMarks(tokens: readonly string[]): readonly string[] {
  const [first = "", second = ""] = tokens;
  const isSum = /^[.$\d]/.test(first);
  const sets = /^\$env:\w+(?=\+?=)/i.exec(first + (second.startsWith("=") ? second : ""))?.[0];
  return tokens.map((token, at) =>
    at === 0 && sets !== undefined
      ? token.slice(sets.length)
      : /^\/[A-Za-z]$|^\$\w+\.Key$/.test(token) || (isSum && token === "/")
        ? ""
        : token,
  );
}

/** Where a search has its pattern; none when its options may hold one, or the names of files. */
function patternAt(tokens: readonly string[]): number {
  const at = tokens.findIndex(
    (token, index) => index > 0 && !/^(?:$|-|\/\/?[A-Za-z]$)/.test(token),
  );
  const hasOther = tokens
    .slice(1, at)
    .some((option) =>
      /^(?:-[A-Za-z]*[efg]|--(?:file|regexp)|--(?:include|i?glob)$|-(?:[Ll]it|[Pp]at))/.test(
        option,
      ),
    );
  return hasOther ? -1 : at;
}
