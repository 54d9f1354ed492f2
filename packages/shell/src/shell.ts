/**
 * The desktop: windows, embedded views, boxes, protected storage. What draws the windows and how it
 * is reached stays behind this interface, so that another shell can take its place.
 */
export type Off = () => void;

export interface Rect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** How this start of the program is set up. Nothing runs before the first window is created. */
export interface ShellOptions {
  /** The name shown where the system names the program. */
  readonly name: string;
  /** The language of the boxes and menus that the shell draws itself, for instance "vi". */
  readonly locale: string;
  /** The data folder: the shell keeps its own files in it, below names that begin with "shell". */
  readonly folder: string;
  /** The folder of the built pages; what lies outside it is shown one file at a time. */
  readonly pages: string;
  /** Colours of the message boxes, as in a style sheet. */
  readonly colors?: { readonly background: string; readonly text: string; readonly accent: string };
  /** The typeface of the message boxes: its files, the one for most letters first. */
  readonly fonts?: readonly string[];
  /** The browser that draws the windows; looked for when it is not given. */
  readonly browser?: string | null;
  /**
   * The exit code by which whoever started this program knows that it wants to be started again.
   * Without it, the program starts its successor itself.
   */
  readonly restartCode?: number;
  /** Hears of errors that the shell passes over, for the log. */
  readonly report?: (problem: string, error: unknown) => void;
  /** Draws every window in memory only, for tests. */
  readonly headless?: boolean;
}

/**
 * What a bridge script finds under the name `shellPort`: its way to the main process. The page's own
 * scripts cannot reach it. A payload is plain data, keys without a value and `Uint8Array` included.
 */
export interface ShellPort {
  /** Answers what the page's handler answers; rejects with an `Error` that carries its message. */
  request(channel: string, payload: unknown): Promise<unknown>;
  /** The listener hears everything that `Contents.send` sends, in order within one channel. */
  onMessage(listener: (channel: string, payload: unknown) => void): void;
}

export interface Guards {
  /** Whether a page or view may go to this address. */
  navigate(url: string, mainFrame: boolean): boolean;
}

/** One page, in a window or in a view. */
export interface Contents {
  readonly id: string;
  url(): string;
  destroyed(): boolean;
  crashed(): boolean;
  /** Settles when the page has loaded; a failed load is told by "loadFailed" and settles too. */
  load(target: { readonly url: string } | { readonly file: string }): Promise<void>;
  reload(): void;
  close(): void;
  /** A picture of the page as PNG bytes. */
  capture(): Promise<Uint8Array>;
  /** Reaches the page's bridge; lost while no page is there to hear it. */
  send(channel: string, payload: unknown): void;
  /** Answers the page's requests; only the page itself is heard, never a foreign frame. */
  handle(answer: (channel: string, payload: unknown) => Promise<unknown>): void;
  on(event: "loaded" | "unresponsive", listener: () => void): Off;
  on(event: "loadFailed", listener: (code: number, mainFrame: boolean) => void): Off;
  on(event: "gone", listener: (reason: string) => void): Off;
}

export interface ContentOptions {
  /** The built bridge script; it runs before the page's own scripts and finds a `ShellPort`. */
  readonly bridge?: string;
  readonly guards: Guards;
  /** The content security policy of a page that is loaded from a file. */
  readonly csp?: string;
  /** Pages of one partition share their storage, and with no other. */
  readonly partition?: string;
  readonly background?: string;
}

export interface View {
  readonly contents: Contents;
  setBounds(bounds: Rect): void;
}

export interface Window {
  readonly contents: Contents;
  contentSize(): { readonly width: number; readonly height: number };
  addView(view: View): void;
  removeView(view: View): void;
  show(): void;
  focus(): void;
  restore(): void;
  isFocused(): boolean;
  flash(on: boolean): void;
  close(): void;
  destroy(): void;
  destroyed(): boolean;
  /** A listener that answers false keeps the window open. */
  onClose(listener: () => boolean): Off;
  on(event: "ready" | "resize" | "focus" | "closed", listener: () => void): Off;
}

export interface WindowOptions extends ContentOptions {
  readonly title: string;
  readonly icon?: string;
  readonly width: number;
  readonly height: number;
  readonly minWidth?: number;
  readonly minHeight?: number;
  /** Drawn, but on no screen: for pictures of pages. */
  readonly hidden?: boolean;
}

export interface BoxOptions {
  readonly kind: "warning" | "error";
  readonly title?: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly string[];
  readonly defaultId: number;
  readonly cancelId: number;
  readonly parent?: Window;
}

export interface ProtectedStorage {
  available(): boolean;
  encrypt(text: string): Uint8Array;
  decrypt(bytes: Uint8Array): string;
}

/** Made by `createShell` of `create-shell.ts`. */
export interface Shell {
  createWindow(options: WindowOptions): Window;
  createView(options: ContentOptions): View;
  pickFolder(parent?: Window): Promise<string | null>;
  pickFile(
    filter: { readonly name: string; readonly extensions: readonly string[] },
    parent?: Window,
  ): Promise<string | null>;
  /** The number of the pressed button. */
  messageBox(options: BoxOptions): Promise<number>;
  /** Works before any window exists. */
  errorBox(title: string, text: string): Promise<void>;
  writeClipboard(text: string): Promise<void>;
  notify(options: { readonly title: string; readonly body: string; onClick(): void }): boolean;
  openExternal(url: string): Promise<void>;
  /** An empty text, or why the path could not be opened. */
  openPath(path: string): Promise<string>;
  showInFolder(path: string): void;
  trash(path: string): Promise<void>;
  readonly secrets: ProtectedStorage;
  /** False when another process holds the key; that one hears of this start. */
  claimInstance(key: string, onSecond: (argv: readonly string[]) => void): Promise<boolean>;
  /** Asks the quit listeners, then ends every window and the process. */
  quit(): void;
  /** Has the program started again once it has ended; ends nothing itself. */
  relaunch(): void;
  /** A listener that answers false holds the quit back. */
  onBeforeQuit(listener: () => boolean): Off;
}
