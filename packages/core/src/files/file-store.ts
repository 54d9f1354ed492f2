/** How the business rules reach the disk. */
export interface FileStore {
  join(...parts: readonly string[]): string;
  /** The whole file as UTF-8, or null when there is none. Every other failure is thrown. */
  readText(file: string): Promise<string | null>;
  /** Replaces the file whole: a reader sees the old text or the new one, never a part. */
  writeText(file: string, text: string): Promise<void>;
  /** Makes the file with its whole text at once. False when it exists already. */
  createExclusive(file: string, text: string): Promise<boolean>;
  /** A missing file is no error. */
  remove(file: string): Promise<void>;
  ensureDir(dir: string): Promise<void>;
  isDirectory(path: string): Promise<boolean>;
}
