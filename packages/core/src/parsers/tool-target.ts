import { cutUnits } from "@app/shared/cut-text";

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

/** The words of a command line, as a POSIX shell reads them. */
function shellWords(line: string): readonly string[] {
  const words: string[] = [];
  const word = /(?:'[^']*'|"(?:\\.|[^"\\])*"|\\.|[^\s'"\\])+/gs;
  for (const [found] of line.matchAll(word))
    words.push(
      found.replace(
        /'([^']*)'|"((?:\\.|[^"\\])*)"|\\(.)/gs,
        (_all, plain?: string, quoted?: string, escaped?: string) =>
          plain ?? quoted?.replace(/\\(["\\$`])/g, "$1") ?? escaped ?? "",
      ),
    );
  return words;
}

const SHELL = /(?:^|[\\/])(?:(?:ba|z|da)?sh|powershell|pwsh|cmd)(?:\.exe)?$/i;

/** The command that the AI meant, without the shell that was started to run it. */
export function withoutShell(command: string): string {
  const first = /^(?:'[^']*'|"[^"]*"|\S+)/.exec(command)?.[0].replace(/^['"]|['"]$/g, "") ?? "";
  if (!SHELL.test(first)) return command;
  const words = shellWords(command);
  const inner = words.at(-1);
  return inner !== undefined && /^(?:-l?c|-command|\/c)$/i.test(words.at(-2) ?? "")
    ? inner
    : command;
}
