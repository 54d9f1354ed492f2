/*
 * Works out an application's folders on Windows and judges whether a folder the user picked may
 * hold projects or be one. Both judgements compare the folder as written and as it really lies on
 * disk, so a junction does not hide its target. The project rule builds on the workspace rule and
 * adds the refused places. Variables are read at the time of each call, and a rule whose variable
 * is missing is left out.
 */
import path from "node:path";
import { workspaceFolderName } from "../brand.ts";
import { getEnv } from "../environment.ts";
import { realFs } from "../files.ts";
import type { FileQueries } from "../files.ts";
import { folderForms, isInside, isSame, trimSep, WIN_RULES } from "../folder-forms.ts";
import type { FolderForms } from "../folder-forms.ts";
import type { Brand, Env, PlatformPaths } from "../port.ts";
import { isFullyQualified, valueOf } from "./environment.ts";

const COLLECTIONS = ["Desktop", "Documents", "Downloads", "Pictures", "Music", "Videos"];
const ONEDRIVE = ["OneDrive", "OneDriveConsumer", "OneDriveCommercial"];
const ONEDRIVE_COLLECTIONS = ["Desktop", "Documents", "Pictures"];
const SYSTEM_FOLDERS = [
  "SystemRoot",
  "windir",
  "ProgramFiles",
  "ProgramFiles(x86)",
  "ProgramW6432",
  "ProgramData",
  "APPDATA",
];

export function createWinPaths(brand: Brand, env: Env, files: FileQueries = realFs): PlatformPaths {
  const appDataDir = (): string => {
    const local = valueOf(env, "LOCALAPPDATA");
    if (local === null) throw new Error("env_missing:LOCALAPPDATA");
    return path.win32.join(local, brand.appId);
  };
  const forms = (folder: string): FolderForms => folderForms(folder, WIN_RULES, files);
  // A list of one or none, so that callers can flatMap over names and missing or relative values
  // simply vanish.
  const named = (name: string): string[] => {
    const value = getEnv(env, name);
    return value !== null && path.win32.isAbsolute(value) ? [value] : [];
  };

  const isSafeWorkspace = (folder: string): boolean => {
    // Has to come first: a relative path would be judged against a current folder that may change
    // later.
    if (!isFullyQualified(folder)) return false;
    const asked = forms(folder);
    return !["TEMP", "TMP"]
      .flatMap(named)
      .some((temporary) => isInside(asked, forms(temporary), WIN_RULES));
  };

  const isRefusedFolder = (folder: string): boolean => {
    const asked = forms(folder);
    const home = named("USERPROFILE");
    const clouds = ONEDRIVE.flatMap(named);
    // Refused themselves, but not what lies in them: Documents is no project, Documents\Shop may
    // be one.
    const exactly = [
      ...home.flatMap((own) =>
        [...COLLECTIONS, "AppData"].map((name) => path.win32.join(own, name)),
      ),
      ...clouds,
      ...clouds.flatMap((own) => ONEDRIVE_COLLECTIONS.map((name) => path.win32.join(own, name))),
      ...named("LOCALAPPDATA"),
    ];
    // Refused with all they contain. appDataDir throws without LOCALAPPDATA, so the variable is
    // asked for first.
    const within = [
      ...SYSTEM_FOLDERS.flatMap(named),
      ...(valueOf(env, "LOCALAPPDATA") === null ? [] : [appDataDir()]),
    ];
    // For the home folder the arguments of isInside are swapped: it asks whether home lies in the
    // folder, which refuses C:\Users and home itself but not home\work.
    return (
      isRoot(asked.lexical) ||
      isRoot(asked.real) ||
      exactly.some((own) => isSame(asked, forms(own))) ||
      within.some((own) => isInside(asked, forms(own), WIN_RULES)) ||
      home.map(forms).some((own) => isInside(own, asked, WIN_RULES) || isHiddenBelow(asked, own))
    );
  };

  return {
    appDataDir,
    profilesDir: () => path.win32.join(appDataDir(), "profiles"),
    defaultWorkspace: () =>
      path.win32.join(
        `${valueOf(env, "SystemDrive") ?? "C:"}\\`,
        workspaceFolderName(brand.productName),
      ),
    isSafeWorkspace,
    // isRefusedFolder does not look for relative paths or temporary folders itself; the workspace
    // rule before it does.
    isSafeProjectRoot: (folder) => isSafeWorkspace(folder) && !isRefusedFolder(folder),
  };
}

/** The root of a drive or of a network share. */
const isRoot = (form: string): boolean => form === trimSep(path.win32.parse(form).root, WIN_RULES);

/** Inside a folder that tools keep for themselves in the user's home, such as ".config". */
const isHiddenBelow = (folder: FolderForms, home: FolderForms): boolean =>
  folder.lexical.startsWith(`${home.lexical}\\.`) || folder.real.startsWith(`${home.real}\\.`);
