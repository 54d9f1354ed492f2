import { apiFor, driveForm, isUnder, isWindowsPath, placeOf } from "../folders.ts";
import type { Place, PolicyContext } from "../folders.ts";
import type { ShellSegment } from "./reading.ts";

/** Where a path may begin within a word; an option of one letter may have its value glued on. */
const START = String.raw`(?<=^|[\s"'=,]|^-[A-Za-z]|\bfile:/{0,3})`;
const END = String.raw`(?=$|[\s"'|;&<>),])`;

const DRIVE_PATH = new RegExp(String.raw`(?:${START}|(?<=:))[A-Za-z]:[\\/]`, "g");
const NETWORK_SHARE = new RegExp(String.raw`${START}(?:\\\\|//)[^\\/\s]+[\\/][^\\/\s]`, "g");
const GIT_BASH_PATH = new RegExp(`${START}/[A-Za-z](?:/|${END})`, "g");
const POSIX_PATH = new RegExp(`${START}/(?!dev/(?:null|std[a-z]+)${END})`, "g");
const POSIX_TMP = new RegExp(`${START}/tmp(?:/|${END})`, "g");
const HOME_TILDE = new RegExp(String.raw`${START}~(?:[\\/][^]*|${END})`);

const FOLDERS = "HOME|TMPDIR|TMP|TEMP|USERPROFILE|APPDATA|LOCALAPPDATA";
const ENV_REFERENCE = new RegExp(
  String.raw`(?:\$env:([A-Za-z_]\w*)|%([A-Za-z_]\w{2,})%|\$\{?(${FOLDERS})\b\}?)(?:(?=[\\/]([^]*)))?`,
  "gi",
);

const DOT_DOT = new RegExp(String.raw`(?:${START}|(?<=[\\/:]))\.\.(?=[\\/]|${END})`);
/** From the root of the current drive; "\n" and "\.js" belong to a text. */
const ROOT_RELATIVE = new RegExp(
  String.raw`${START}\\(?![\\/]|[bdnrstwBDSW](?!\w)|[.(){}[\]|?*+](?=[\w(\[]))`,
);
/** Within a text, a sign on its own is a sign: "5 / 7", "C: 3". */
const WORD_START = String.raw`(?<=^|[=,]|^-[A-Za-z]|\bfile:/{0,3})`;

/** What always leads out of the project, whatever follows it. */
const WAYS_OUT = [
  DOT_DOT,
  // The home of another user, or the folder before this one.
  new RegExp(String.raw`${START}~[\w-]`),
  /\$\{?OLDPWD\b/,
  // Any other variable that stands for a folder.
  new RegExp(String.raw`\$\{?(?!(?:PWD|${FOLDERS})\b)[A-Z][A-Z0-9_]*\}?[\\/]`),
];
const WINDOWS_WAYS_OUT = [
  ROOT_RELATIVE,
  // A drive on its own, or a file in the folder where that drive was left.
  new RegExp(String.raw`${WORD_START}[A-Za-z]:(?![\\/])`),
  // Folders that Git's shell brings along; some of them lead to every drive.
  new RegExp(`${WORD_START}/(?:${END}|[*?])`),
  new RegExp(
    String.raw`${START}/(?:bin|cygdrive|dev(?!/(?:null|std[a-z]+)${END})|etc|home|mnt|mingw\d+|opt|proc|root|usr|var)/`,
  ),
  // The commands that PowerShell begins with, every time.
  /\$profile\b/i,
  // PowerShell's places that are no folders, such as the registry.
  new RegExp(String.raw`${START}(?:env|hk[a-z]{2,3}|hkey_\w+|registry|cert|wsman):`, "i"),
];

/** Longer than any path, and more than anybody names in one word. */
const PATH_MAX = 4_096;
const PATHS_MAX = 200;

/** The places that the words of a command name. */
export const shellPlaces = (tokens: readonly string[], context: PolicyContext): readonly Place[] =>
  tokens.flatMap((token) => placesIn(token, context));

/** A word is read to its end from each place where a path may begin: names of folders hold blanks. */
function placesIn(token: string, context: PolicyContext): readonly Place[] {
  const { projectRoot, home } = context;
  const onWindows = isWindowsPath(projectRoot);
  const pathsAt = (pattern: RegExp): readonly string[] =>
    Array.from(token.matchAll(pattern), ({ index }) => index)
      .slice(0, PATHS_MAX)
      .map((index) => token.slice(index, index + PATH_MAX));

  const temp = pathsAt(POSIX_TMP);
  const paths = [
    ...pathsAt(DRIVE_PATH),
    ...pathsAt(NETWORK_SHARE),
    ...(onWindows ? pathsAt(GIT_BASH_PATH).map(driveForm) : pathsAt(POSIX_PATH)),
  ].filter((path) => !temp.includes(path));
  const inHome = (...rest: readonly string[]): Place =>
    placeOf(apiFor(home).join(home, ...rest), context);

  const tilde = HOME_TILDE.exec(token)?.[0];
  const waysOut = onWindows ? [...WAYS_OUT, ...WINDOWS_WAYS_OUT] : WAYS_OUT;
  return [
    ...temp.map((path): Place => (isUnder(path, projectRoot) ? "inside" : "temp")),
    ...paths.map((path) => placeOf(path, context)),
    ...(tilde === undefined ? [] : [inHome(tilde.slice(1))]),
    ...Array.from(token.matchAll(ENV_REFERENCE), ([, ps, cmd, bash, rest = ""]) =>
      variablePlace((ps ?? cmd ?? bash ?? "").toUpperCase(), rest.slice(0, PATH_MAX), inHome),
    ).slice(0, PATHS_MAX),
    ...(paths.length === PATHS_MAX || waysOut.some((way) => way.test(token))
      ? (["outside"] as const)
      : []),
  ];
}

function variablePlace(
  name: string,
  rest: string,
  inHome: (...parts: readonly string[]) => Place,
): Place {
  switch (name) {
    case "TEMP":
    case "TMP":
    case "TMPDIR":
      return "temp";
    case "HOME":
    case "USERPROFILE":
      return inHome(rest);
    case "LOCALAPPDATA":
      return inHome("AppData", "Local", rest);
    case "APPDATA":
      return inHome("AppData", "Roaming", rest);
    default:
      return "outside";
  }
}

/** A path of plain names from here, without anything that a shell would put in. */
const PLAIN_PATH = /^(?!\/|.*\.{3})[^\s$*?~:%|&;<>()'"`\\{}[\]=]+$/;
const CHANGES_FOLDER = /^(?:cd|chdir|pushd|popd|source)$/;

/** Where each command runs, as far as "cd src && …" says it for certain; else it counts as the project. */
export function foldersOf(
  segments: readonly ShellSegment[],
  { projectRoot }: PolicyContext,
): readonly string[] {
  let next = projectRoot;
  return segments.map(({ tokens, after, inBrackets }) => {
    const folder = after === "&&" ? next : projectRoot;
    const [program, target = ""] = tokens;
    const isSure = (after === null || after === "&&") && !inBrackets && folder.length < PATH_MAX;
    const moves = program === "cd" && tokens.length === 2 && PLAIN_PATH.test(target) && isSure;
    const mayMove =
      tokens.some((token) => CHANGES_FOLDER.test(token)) || tokens.slice(0, 2).includes(".");
    next = moves ? apiFor(projectRoot).resolve(folder, target) : mayMove ? projectRoot : folder;
    return folder;
  });
}

/** "../images" from within "src" stays in the project: the same place, as the project's folder names it. */
export function fromProject(word: string, folder: string, { projectRoot }: PolicyContext): string {
  if (!word.includes("..") || !PLAIN_PATH.test(word)) return word;
  const api = apiFor(projectRoot);
  const file = api.resolve(folder, word);
  return isUnder(file, projectRoot) ? api.relative(projectRoot, file) || "." : word;
}
