import { existsSync, lstatSync, realpathSync, statSync } from "node:fs";

/** What the port's rules ask of the file system. No question fails: what cannot be read is missing. */
export interface FileQueries {
  readonly exists: (path: string) => boolean;
  readonly isFile: (path: string) => boolean;
  readonly isDir: (path: string) => boolean;
  /** Also true for a link whatever it leads to, which is what an app execution alias looks like. */
  readonly isFileOrAlias: (path: string) => boolean;
  /** The path with every link and junction followed. */
  readonly realPath: (path: string) => string | null;
}

export const isFile = (path: string): boolean => answer(() => statSync(path).isFile()) ?? false;
export const isDir = (path: string): boolean => answer(() => statSync(path).isDirectory()) ?? false;
export const realPath = (path: string): string | null => answer(() => realpathSync.native(path));

export const isFileOrAlias = (path: string): boolean =>
  isFile(path) ||
  (answer(() => {
    const entry = lstatSync(path);
    return entry.isSymbolicLink() || entry.isFile();
  }) ??
    false);

export const realFs: FileQueries = { exists: existsSync, isFile, isDir, isFileOrAlias, realPath };

function answer<T>(ask: () => T): T | null {
  try {
    return ask();
  } catch {
    return null;
  }
}
