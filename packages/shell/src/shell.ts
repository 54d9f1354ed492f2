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
  load(target: { readonly url: string } | { readonly file: string }): Promise<void>;
  reload(): void;
  close(): void;
  /** A picture of the page as PNG bytes. */
  capture(): Promise<Uint8Array>;
  send(channel: string, payload: unknown): void;
  /** Answers the page's requests; only the page itself is heard, never a foreign frame. */
  handle(answer: (channel: string, payload: unknown) => Promise<unknown>): void;
  on(event: "loaded" | "unresponsive", listener: () => void): Off;
  on(event: "loadFailed", listener: (code: number, mainFrame: boolean) => void): Off;
  on(event: "gone", listener: (reason: string) => void): Off;
}

export interface ContentOptions {
  /** The bridge script that runs before the page's own scripts. */
  readonly bridge?: string;
  readonly guards: Guards;
  /** The content security policy of the page. */
  readonly csp?: string;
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
  quit(): void;
  relaunch(): void;
  onBeforeQuit(listener: () => boolean): Off;
}
