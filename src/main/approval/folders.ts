import { lstatSync, realpathSync } from "node:fs";
import path from "node:path";
import { isMissing } from "../log/error-code.ts";

/** The folders against which a tool call is judged. */
export interface PolicyContext {
  /** The run's working folder. */
  readonly projectRoot: string;
  readonly home: string;
  /** The scratch folders of the AI tools. */
  readonly tempDirs: readonly string[];
}

export type Place = "inside" | "temp" | "outside";

const WINDOWS_PATH = /^(?:[A-Za-z]:[\\/]|\\\\)/;
const HOST_IS_WINDOWS = process.platform === "win32";

export const isWindowsPath = (file: string): boolean => WINDOWS_PATH.test(file);

/** The path rules of the system that a folder lies on. */
export const apiFor = (folder: string): path.PlatformPath =>
  isWindowsPath(folder) ? path.win32 : path.posix;

/** A name of dots and blanks that Windows may read as the folder above. */
const DOTTED_NAME = /(?:^|[\\/])(?!\.{1,2}(?:[\\/]|$))\.[. ]+(?:[\\/]|$)/;

/** Whether a path can mean a place of that folder's system at all. */
function hasStyleOf(target: string, folder: string): boolean {
  return isWindowsPath(folder)
    ? !/^\/(?!\/)/.test(target) && !DOTTED_NAME.test(target)
    : !isWindowsPath(target) && !target.startsWith("\\");
}

/** Whether the target is the folder or lies below it, by what is written. */
export function isUnder(target: string, folder: string): boolean {
  if (!hasStyleOf(target, folder)) return false;
  const api = apiFor(folder);
  const root = api.resolve(folder);
  const below = api.relative(root, api.resolve(root, target));
  return !below.startsWith("..") && !api.isAbsolute(below);
}

/** Git's shell on Windows writes a drive as a folder: "/c/Users" is "c:/Users". */
export const driveForm = (file: string): string =>
  file.replace(/^\/([A-Za-z])(?:\/|$)/, (_match, drive: string) => `${drive}:/`);

/** Where an absolute path leads once links are followed; null when nobody can tell. */
function realOf(file: string): string | null {
  if (isWindowsPath(file) !== HOST_IS_WINDOWS) return file;
  for (let known = file; ; known = path.dirname(known)) {
    try {
      return path.join(realpathSync.native(known), path.relative(known, file));
    } catch {
      if (entryExists(known)) return null;
    }
    if (path.dirname(known) === known) return file;
  }
}

function entryExists(file: string): boolean {
  try {
    lstatSync(file);
    return true;
  } catch (error) {
    // A path that leads through a file ends there too.
    if (isMissing(error) || (error as NodeJS.ErrnoException).code === "ENOTDIR") return false;
    throw error;
  }
}

const isRoot = (folder: string): boolean => apiFor(folder).dirname(folder) === folder;

/** A scratch folder that holds the project, the home folder or a whole drive would open them all. */
function usableTemp(folder: string, { home, projectRoot }: PolicyContext): boolean {
  const written = apiFor(folder).resolve(folder);
  const real = realOf(written);
  const forms = real === null ? [written] : [written, real];
  if (forms.some(isRoot)) return false;
  const precious = [home, projectRoot].flatMap((each) => {
    const resolved = apiFor(each).resolve(each);
    return [resolved, realOf(resolved) ?? resolved];
  });
  return !precious.some((each) => forms.some((form) => isUnder(each, form)));
}

/** By what is written; a command is not run to see where its links lead. */
export function placeOf(target: string, context: PolicyContext): Place {
  if (isUnder(target, context.projectRoot)) return "inside";
  const inTemp = context.tempDirs.some(
    (folder) => isUnder(target, folder) && usableTemp(folder, context),
  );
  return inTemp ? "temp" : "outside";
}

/** Whoever writes there could tell the AI tools to ask for nothing. */
export function isToolSettings(file: string, { home }: PolicyContext): boolean {
  const settings = apiFor(home).resolve(home, ".claude");
  return isUnder(file, settings) || isUnder(file, realOf(settings) ?? settings);
}

/** Whether writing there only touches scratch files; the AI tools' own settings are none. */
export function isWriteTemp(target: string, context: PolicyContext): boolean {
  const { projectRoot, tempDirs } = context;
  const file = driveForm(target);
  if (!hasStyleOf(file, projectRoot)) return false;
  const real = realOf(apiFor(projectRoot).resolve(projectRoot, file));
  if (real === null) return false;
  if (isToolSettings(real, context)) return false;
  return tempDirs.some((folder) => {
    const realFolder = realOf(apiFor(folder).resolve(folder));
    return (
      realFolder !== null &&
      !isToolSettings(folder, context) &&
      usableTemp(folder, context) &&
      isUnder(real, realFolder)
    );
  });
}
