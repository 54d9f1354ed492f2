/** What a command line runs, told from its words. */
import type { ShellSegment } from "./reading.ts";

const set = (names: string): ReadonlySet<string> => new Set(names.split(" "));

export const PACKAGE_MANAGERS = set("npm pnpm yarn bun");

export const READ_PROGRAMS = set(
  "cat type head tail less more ls dir find grep rg wc stat file test diff du tree get-content gc get-childitem gci select-string sls test-path get-item gi get-filehash",
);

/** They run another program that stands among their words. */
const WRAPPER_PROGRAMS = set(
  "env command exec nohup time timeout nice sudo runas winpty wsl xargs find forfiles start call start-process saps start-job invoke-command icm npx bunx " +
    "alias arch at batch builtin busybox caffeinate chroot chrt coproc declare doas export flock foreach-object foreach function ionice local nocorrect noglob parallel pkexec readonly script setsid source . stdbuf su systemd-run taskset toybox trap typeset unbuffer watch where-object % ?",
);

/** Words of the shell's own language; a command follows them. */
const KEYWORDS = set("! { then do else elif if while until case in return");

const PREFIX_SUBCOMMAND_PROGRAMS = set(
  "npm pnpm yarn bun npx git node python py pip uv deno dotnet cargo go",
);

const ASSIGNMENT = /^[A-Za-z_]\w*\+?=/;
const PLAIN_WORD = /^[A-Za-z0-9][A-Za-z0-9:._/-]*$/;
const PREFIX_MAX = 300;

/** The name under which a program is known, however it was called. */
export const programName = (token: string | undefined): string =>
  (token ?? "")
    .replace(/^["']/, "")
    .replace(/["']$/, "")
    .replace(/^&/, "")
    .replace(/^.*[\\/]/s, "")
    .toLowerCase()
    .replace(/\.(?:exe|cmd|bat|com|ps1)$/, "")
    .replace(/(?<=.)@[^@]*$/, ""); // "vercel@latest" is vercel

/** The words without the brackets that hold them together. */
export function cleanTokens(tokens: readonly string[]): readonly string[] {
  const clean = [...tokens];
  if (clean.length === 0) return clean;
  clean[0] = clean[0]!.replace(/^[({]+/, "");
  clean[clean.length - 1] = clean.at(-1)!.replace(/[)}]+$/, "");
  return clean.filter((token) => token !== "");
}

/** Words as a program within the command may read them: quoted commands fall apart into their words. */
export const readableTokens = (tokens: readonly string[]): readonly string[] =>
  tokens
    .flatMap((token) => token.split(/[,\s]+/))
    .map((piece) => piece.replace(/^["'({]+/, "").replace(/["')}]+$/, ""))
    .filter((piece) => piece !== "");

/** The words of a text in whatever language; every sign that could end one does. */
export const wordsOf = (text: string): readonly string[] =>
  text.split(/[\s,;&|!()[\]{}<>"'`$=]+/).filter((word) => word !== "");

/** Whether the program that really runs may stand further back in the command. */
export function isWrapped(tokens: readonly string[], raw: readonly string[] = tokens): boolean {
  const [first, second = ""] = tokens;
  if (first === undefined) return false;
  const program = programName(first);
  const next = second.toLowerCase();
  if (program === "command" && next === "-v") return false; // asks where a program lies
  return (
    ASSIGNMENT.test(first) ||
    /^\$[\w:]+(?:=|$)/.test(first) ||
    WRAPPER_PROGRAMS.has(program) ||
    KEYWORDS.has(program) ||
    ((program === "pnpm" || program === "yarn") && (next === "dlx" || next === "exec")) ||
    (program === "npm" && (next === "exec" || next === "x")) ||
    (program === "git" && /^(?:submodule|bisect)$/.test(next)) ||
    raw.some((token) => /^\{[^"]*$/.test(token)) // with quotes in it, it is a text
  );
}

/** Options behind which an interpreter takes a program from the command line. */
const CODE_OPTIONS: Readonly<Record<string, RegExp>> = {
  shell: /^-[a-z]*c/i,
  node: /^-(?:[a-z]*[ep]|-eval|-print)/,
  bun: /^-(?:[a-z]*[ep]|-eval|-print)/,
  deno: /^eval$/,
  python: /^-[a-z]*c/i,
  perl: /^-[a-z]*e/i,
  ruby: /^-[a-z]*e/,
  php: /^-[a-z]*r/,
  lua: /^-[a-z]*e/,
  osascript: /^-[a-z]*e/,
};
const SHELLS = set("bash sh zsh dash ksh ash fish");
/** With these they read no program from their input; shells mean other things by the short ones. */
const TELLS_ONLY = /^--(?:version|help|test)$/;
const TELLS_ONLY_SHORT = /^-[Vhv]$/;

const interpreterOf = (program: string): string =>
  SHELLS.has(program)
    ? "shell"
    : program
        .replace(/^(?:py|pythonw?[\d.]*|pypy3?|ipython3?)$/, "python")
        .replace(/^(?:nodejs|tsx|ts-node)$/, "node");

/** Settings by which git starts a program. */
const GIT_PROGRAM_SETTING =
  /^(?:alias\.|core\.(?:pager|editor|sshcommand|fsmonitor|hookspath|askpass|gitproxy)|credential\.|[a-z]+\.[\w.-]*(?:command|cmd|textconv)\b)/i;

/** Whether the command runs a program text that nobody can judge by its words. */
export function isInlineEval(tokens: readonly string[]): boolean {
  const program = programName(tokens[0]);
  const later = tokens.slice(1);
  const isEvaluator = (token: string | undefined): boolean =>
    /^(?:iex|invoke-expression)$/i.test(token ?? "") || /\binvokescript\b/i.test(token ?? "");
  if (program === "cmd" || program === "eval" || isEvaluator(program) || later.some(isEvaluator))
    return true;
  if (/^(?:set-alias|new-alias|sal|nal)$/.test(program)) return true;
  if (program === "powershell" || program === "pwsh") {
    const file = later.findIndex((token) => /^[-/]f/i.test(token));
    return (
      file < 0 || later.slice(0, file).some((token) => /^[-/](?:c|e)(?!xec|x$|p$)/i.test(token))
    );
  }
  if (program === "git") return later.some((token) => GIT_PROGRAM_SETTING.test(token));
  if (/^[gmn]?awk$/.test(program))
    return later.some((token) => /\bsystem\s*\(|getline|\|\s*"/.test(token));
  if (program === "xargs" || program === "parallel") return isOpenEnded(later);

  const interpreter = interpreterOf(program);
  const code = CODE_OPTIONS[interpreter];
  if (!code) return false;
  if (later.some((token) => code.test(token))) return true;
  const script = later.find((token) => !/^-./.test(token));
  const readsInput = script === undefined || script === "-";
  const tellsOnly = (token: string): boolean =>
    TELLS_ONLY.test(token) ||
    (TELLS_ONLY_SHORT.test(token) && interpreter !== "shell" && token !== "-v") ||
    (token === "-v" && /^(?:node|bun|php|ruby|perl|lua)$/.test(interpreter));
  return readsInput && !later.some(tellsOnly);
}

/** Whether the word that decides what a program does is still to come from the input. */
function isOpenEnded(tokens: readonly string[]): boolean {
  return tokens.some((token, at) => {
    const program = programName(token);
    if (!PREFIX_SUBCOMMAND_PROGRAMS.has(program) && !SHELLS.has(program)) return false;
    const next = tokens.slice(at + 1).find((word) => !word.startsWith("-"));
    return next === undefined || !PLAIN_WORD.test(next);
  });
}

/** PowerShell's types that only work out a value, or read and write the file that is named beside them. */
const PLAIN_TYPE =
  /^\[(?:system\.)?(?:array|bool|char|console|datetime|decimal|double|float|guid|hashtable|int\d*|io\.path|io\.file\]::(?:exists|(?:read|write|append)all\w+)|long|math|object|ordered|pscustomobject|regex|string|text\.\w+|timespan|uri|version|void|xml)\b/i;

/** Signs that a program's name never holds: the shell puts the real one in only when it runs. */
const UNKNOWN_PROGRAM = /[$*?[\]^]|^=/;

/** Whether the program itself, or what git or a package manager is to do, comes from a variable. */
export function hidesProgram({ tokens, called }: ShellSegment, tool: string): boolean {
  const clean = cleanTokens(tokens);
  const at = clean.findIndex(
    (token) => !ASSIGNMENT.test(token) && !KEYWORDS.has(token) && token !== "(",
  );
  const program = clean[at];
  if (program === undefined) return false;
  if (tool === "PowerShell") {
    const target = program === "." ? clean[at + 1] : program;
    if (called || program === ".") return /[$+]/.test(target ?? "$");
    if (program.startsWith("[")) return !PLAIN_TYPE.test(program);
  } else {
    if (/^\[\[?$/.test(program) || clean[0] === "for" || clean[0] === "case") return false;
    if (UNKNOWN_PROGRAM.test(program)) return true;
    if (program === "source" || program === ".") return clean[at + 1] === undefined; // "source <(…)"
  }
  const word = clean.slice(at + 1).find((token) => !token.startsWith("-"));
  return (
    (PACKAGE_MANAGERS.has(programName(program)) || /^(?:git|gh)$/.test(programName(program))) &&
    /^@|[$*?[]/.test(word ?? "")
  );
}

/** The beginning of a command that stands for others of its kind. */
export function prefixOf(tokens: readonly string[]): string | null {
  const program = programName(tokens[0]);
  if (program === "") return null;
  const words = [program];
  const [, second, third] = tokens;
  if (PREFIX_SUBCOMMAND_PROGRAMS.has(program) && second !== undefined && PLAIN_WORD.test(second)) {
    words.push(second);
    if (second === "run" && third !== undefined && PLAIN_WORD.test(third)) words.push(third);
  }
  const prefix = words.join(" ");
  return prefix.length <= PREFIX_MAX ? prefix : null;
}

/** Whether a command begins like that. */
export function startsWithPrefix(tokens: readonly string[], prefix: string): boolean {
  const words = prefix.split(/\s+/).filter((word) => word !== "");
  return (
    words.length > 0 &&
    tokens.length >= words.length &&
    programName(words[0]) === programName(tokens[0]) &&
    words.slice(1).every((word, at) => word === tokens[at + 1])
  );
}
