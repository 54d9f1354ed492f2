/** What the operating system does for a window, each system in its own way. */
export interface Native {
  /** Shown by the system itself: works without any window. */
  errorBox(title: string, text: string): Promise<void>;
  /** The number of the pressed button. */
  messageBox(box: NativeBox): Promise<number>;
  /** The dialog belongs to the window of the process `pid`, if there is one. */
  pickFolder(pid?: number): Promise<string | null>;
  pickFile(filter: FileFilter, pid?: number): Promise<string | null>;
  openExternal(url: string): Promise<void>;
  /** An empty text, or why it could not be opened. */
  openPath(path: string): Promise<string>;
  showInFolder(path: string): void;
  trash(path: string): Promise<void>;
  /** Draws the user's eye to the window of the process `pid`. */
  flash(pid: number, on: boolean): void;
  protect(bytes: Uint8Array): Uint8Array;
  unprotect(bytes: Uint8Array): Uint8Array;
}

export interface NativeBox {
  readonly kind: "warning" | "error";
  readonly title: string;
  readonly text: string;
  readonly buttons: readonly string[];
  readonly defaultId: number;
  readonly cancelId: number;
}

export interface FileFilter {
  readonly name: string;
  readonly extensions: readonly string[];
}
