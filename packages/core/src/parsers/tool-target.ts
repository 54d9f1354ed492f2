import { cutUnits } from "@app/shared/text-length";

const COMMAND_TARGET_MAX = 120;

const slashed = (path: string): string => path.replaceAll("\\", "/");

/** False for a relative path, wherever it leads. */
export const liesIn = (path: string, folder: string): boolean =>
  relativeTarget(path, folder) !== slashed(path);

/** The path as seen from the run's folder; whole when it lies elsewhere. */
export function relativeTarget(path: string, cwd?: string): string {
  const target = slashed(path);
  const folder = slashed(cwd ?? "").replace(/\/+$/, "");
  if (!folder) return target;
  const fold = /^[a-z]:\//i.test(`${folder}/`)
    ? (text: string) => text.toLowerCase()
    : (text: string) => text;
  if (fold(target) === fold(folder)) return ".";
  return fold(target).startsWith(`${fold(folder)}/`) ? target.slice(folder.length + 1) : target;
}

export const commandTarget = (command: string): string => cutUnits(command, COMMAND_TARGET_MAX);

/** The AI's own words on a command, on one line; null when there are none. */
export function commandDescription(value: unknown): string | null {
  if (typeof value !== "string") return null;
  return cutUnits(value.replace(/\s+/g, " ").trim(), COMMAND_TARGET_MAX) || null;
}

export function urlHost(url: string): string {
  try {
    return new URL(url).host;
  } catch {
    return "";
  }
}

const WORD = /(?:'[^']*'|"(?:\\.|[^"\\])*"|\\.|[^\s'"\\]+)+/gs;
const SHELL = /(?:^|[\\/"'])(?:(?:ba|z|da)?sh|powershell|pwsh|cmd)(?:\.exe)?["']?$/i;

/** A word of a command line, as a POSIX shell reads it. */
const unquoted = (word: string): string =>
  word.replace(
    /'([^']*)'|"((?:\\.|[^"\\])*)"|\\(.)/gs,
    (_all, plain?: string, quoted?: string, escaped?: string) =>
      plain ?? quoted?.replace(/\\(["\\$`])/g, "$1") ?? escaped ?? "",
  );

/** The command that the AI meant, without the shell that was started to run it. */
export function withoutShell(command: string): string {
  const words = command.match(WORD) ?? [];
  const [option = "", script = ""] = words.slice(-2);
  const starts = SHELL.test(words[0] ?? "") && /^(?:-l?c|-command|\/c)$/i.test(option);
  return starts ? unquoted(script) : command;
}
