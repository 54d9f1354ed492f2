/*
 * Derives the app's folders from HOME and judges which folders may hold work. Both judgements
 * compare folders as written and as resolved through links. A project root must pass the workspace
 * check first, which also turns away relative paths before they could be resolved against the
 * current directory.
 */
import path from "node:path";
import { workspaceFolderName } from "../brand.ts";
import { realFs } from "../files.ts";
import { folderForms, isInside, isSame, POSIX_RULES } from "../folder-forms.ts";
import type { FolderForms } from "../folder-forms.ts";
import type { Brand, Env, PlatformPaths } from "../port.ts";

const COLLECTIONS = ["Desktop", "Documents", "Downloads", "Pictures", "Music", "Videos"];
const SYSTEM_FOLDERS = [
  "/bin",
  "/boot",
  "/dev",
  "/etc",
  "/lib",
  "/lib64",
  "/opt",
  "/proc",
  "/run",
  "/sbin",
  "/sys",
  "/usr",
  "/var",
];

export function createPosixPaths(brand: Brand, env: Env): PlatformPaths {
  // Called on use, so a missing HOME fails the path that needs it and not the construction.
  const home = (): string => {
    if (!env.HOME || !path.posix.isAbsolute(env.HOME)) throw new Error("env_missing:HOME");
    return env.HOME;
  };
  const appDataDir = (): string => path.posix.join(home(), ".local/share", brand.appId);
  const forms = (folder: string): FolderForms => folderForms(folder, POSIX_RULES, realFs);

  const isSafeWorkspace = (folder: string): boolean => {
    if (!path.posix.isAbsolute(folder)) return false;
    const asked = forms(folder);
    const named = [env.TMPDIR, env.TEMP, env.TMP].flatMap((value) => value || []);
    // The system empties its temporary folder, which is /tmp unless the user has named another.
    return !(named.length > 0 ? named : ["/tmp"])
      .filter((temporary) => path.posix.isAbsolute(temporary))
      .some((temporary) => isInside(asked, forms(temporary), POSIX_RULES));
  };

  const isRefusedFolder = (folder: string): boolean => {
    const asked = forms(folder);
    // The root needs an exact match: everything lies inside "/", so a test with `within` would
    // refuse all folders.
    if (isSame(asked, forms("/"))) return true;
    const within = (parent: string): boolean => isInside(asked, forms(parent), POSIX_RULES);
    if (SYSTEM_FOLDERS.some(within)) return true;
    // Also keeps `appDataDir` and `home` below from throwing.
    if (!env.HOME || !path.posix.isAbsolute(env.HOME)) return false;
    const own = forms(env.HOME);
    // The second test has its arguments turned round: with HOME "/home/an" it refuses "/home/an"
    // and "/home". Hidden folders directly in home are refused with their contents, the
    // collections only themselves, so "Desktop/shop" passes.
    return (
      within(appDataDir()) ||
      isInside(own, asked, POSIX_RULES) ||
      asked.lexical.startsWith(`${own.lexical}/.`) ||
      asked.real.startsWith(`${own.real}/.`) ||
      COLLECTIONS.some((name) => isSame(asked, forms(path.posix.join(home(), name))))
    );
  };

  return {
    appDataDir,
    profilesDir: () => path.posix.join(appDataDir(), "profiles"),
    defaultWorkspace: () => path.posix.join(home(), workspaceFolderName(brand.productName)),
    isSafeWorkspace,
    isSafeProjectRoot: (folder) => isSafeWorkspace(folder) && !isRefusedFolder(folder),
  };
}
