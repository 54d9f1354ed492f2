/** Opens files of the project that a chat names, where the screen around it can. */
export interface FileLinks {
  /** Takes a path from the project's folder on. */
  readonly show: (path: string) => void;
  /** The project's folder. */
  readonly root: string;
}
