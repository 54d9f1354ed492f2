import { EventEmitter } from "node:events";
import type { Session } from "./cdp.ts";
import type { FrameState } from "./host-document.ts";
import { LiveFrame, type FrameListener } from "./live-frame.ts";
import type { ContentOptions, Contents, Off, Rect } from "./shell.ts";
import type { Site } from "./site.ts";

/** The window that a page lies in. */
export interface Stage {
  /** Gives the page a fresh frame at its address. */
  draw(page: Page): void;
  /** Moves, shows or hides the frame of a view. */
  place(page: Page): void;
  remove(page: Page): void;
  capture(page: Page): Promise<Uint8Array>;
  /** Something in the window gained or lost the focus. */
  focusMoved(): void;
}

/** The one code of a failed load: the browser tells no numbers, and aborted loads raise no event. */
const LOAD_FAILED = -2;

/** No page can leave through the window, open others or save files. */
const SANDBOX = "allow-scripts allow-same-origin allow-forms allow-modals";

/** The content of a window or a view: one frame, which is replaced when its page has crashed. */
export class Page implements Contents {
  readonly id: string;
  readonly options: ContentOptions;
  stage: Stage | null = null;
  /** Where a view lies; the page of a window has no bounds, for it fills the window. */
  bounds: Rect | null;
  shown = false;

  readonly #site: Site;
  readonly #partition: string;
  readonly #events = new EventEmitter();
  #answer: ((channel: string, payload: unknown) => Promise<unknown>) | null = null;
  #address = "";
  /** The address that the program itself has called up: it needs no leave from the guards. */
  #expected: string | null = null;
  #frame: LiveFrame | null = null;
  #failed = false;
  #crashed = false;
  #closed = false;

  constructor(id: string, options: ContentOptions, site: Site, bounds: Rect | null) {
    this.id = id;
    this.bounds = bounds;
    this.options = options;
    this.#site = site;
    this.#partition = options.partition ?? "app";
    if (options.csp !== undefined) site.setPolicy(this.#partition, options.csp);
    this.#events.setMaxListeners(0);
  }

  // ---- the page, as the program sees it

  url(): string {
    return this.#address;
  }

  destroyed(): boolean {
    return this.#closed;
  }

  crashed(): boolean {
    return this.#crashed;
  }

  load(target: { readonly url: string } | { readonly file: string }): Promise<void> {
    this.#site.release(this.#address);
    this.#address =
      "url" in target
        ? new URL(target.url).href
        : this.#site.addressOf(target.file, this.#partition);
    const settled = new Promise<void>((resolve) => this.#events.once("settled", resolve));
    this.stage?.draw(this);
    return settled;
  }

  reload(): void {
    if (this.#closed || this.#address === "") return;
    const frame = this.#frame;
    if (!frame || this.#crashed || this.#failed) {
      this.#crashed = false; // or nobody would hear that it could not come back
      return this.stage?.draw(this);
    }
    if (frame.silent) {
      // A page that hangs would never let its successor in.
      frame.session.send("Page.crash").catch(() => {});
      return this.stage?.draw(this);
    }
    this.#expected = this.#address;
    frame.session
      .send("Runtime.evaluate", { expression: "location.reload()" })
      .catch(() => this.stage?.draw(this));
  }

  close(): void {
    if (this.#closed) return;
    this.#closed = true;
    this.#site.release(this.#address);
    this.stage?.remove(this);
    this.#dropFrame();
    this.#events.emit("settled");
  }

  async capture(): Promise<Uint8Array> {
    if (!this.stage) throw new Error("The page lies in no window");
    return this.stage.capture(this);
  }

  send(channel: string, payload: unknown): void {
    this.#frame?.send(channel, payload);
  }

  handle(answer: (channel: string, payload: unknown) => Promise<unknown>): void {
    this.#answer = answer;
  }

  on(event: string, listener: (...args: never[]) => void): Off {
    const heard = listener as (...args: unknown[]) => void;
    this.#events.on(event, heard);
    return () => void this.#events.off(event, heard);
  }

  // ---- the page, as its window sees it

  hasAddress(): boolean {
    return this.#address !== "";
  }

  /** A fresh frame is being drawn: what it is to show. */
  newFrame(): FrameState {
    this.#dropFrame();
    this.#crashed = false;
    this.#failed = false;
    this.#expected = this.#address;
    return {
      id: this.id,
      src: this.#address,
      // The browser's own viewer refuses to work in a sandbox.
      sandbox: this.#isOwnPdf() ? null : SANDBOX,
      ...(this.bounds && { bounds: this.shownBounds() }),
      background: this.options.background ?? "#fff",
    };
  }

  /** Null while a view is not shown. */
  shownBounds(): Rect | null {
    return this.shown ? this.bounds : null;
  }

  /** The fresh frame is there; nothing has run in it yet. */
  attach(session: Session, frameId: string): void {
    this.#frame?.close();
    this.#frame = new LiveFrame({
      session,
      frameId,
      origin: new URL(this.#address).origin,
      bridge: this.options.bridge,
      answer: async (channel, payload) => {
        if (!this.#answer) throw new Error("Nobody answers this page");
        return this.#answer(channel, payload);
      },
      page: this.#listener,
    });
  }

  /** Settles when what the page shows now is on the screen, or after a while if it never gets there. */
  async drawn(): Promise<void> {
    await this.#frame?.drawn();
  }

  /** Whether the frame, or one within it, may go there. */
  mayGo(url: string, top: boolean): boolean {
    if (top && this.#expected !== null && withoutHash(url) === withoutHash(this.#expected)) {
      this.#expected = null;
      return true;
    }
    const allowed = this.options.guards.navigate(url, top);
    if (!allowed && top) this.#events.emit("settled"); // nothing more comes of a refused redirect
    return allowed;
  }

  /** The page has gone, by a crash of its own or with its browser. */
  gone(reason: string): void {
    if (this.#crashed) return;
    this.markGone();
    this.tellGone(reason);
  }

  /** The page has gone, but nobody is told yet. */
  markGone(): void {
    this.#crashed = true;
    this.#dropFrame();
  }

  /** Tells that the page has gone, unless it is back or was closed meanwhile. */
  tellGone(reason: string): void {
    if (!this.#crashed || this.#closed) return;
    this.#events.emit("gone", reason);
    this.#events.emit("settled");
  }

  // ---- what its frame tells

  readonly #listener: FrameListener = {
    navigated: (url, top, failed) => {
      if (top) this.#failed = failed;
      if (top && !failed) this.#address = url;
      if (!failed) return;
      this.#events.emit("loadFailed", LOAD_FAILED, top);
      if (top) this.#events.emit("settled");
    },
    loaded: () => {
      if (this.#failed) return;
      this.#events.emit("loaded");
      this.#events.emit("settled");
    },
    painted: () => this.#events.emit("painted"),
    crashed: () => this.gone("crashed"),
    unresponsive: () => this.#events.emit("unresponsive"),
    focusMoved: () => this.stage?.focusMoved(),
  };

  #dropFrame(): void {
    this.#frame?.close();
    this.#frame = null;
  }

  #isOwnPdf(): boolean {
    return /\.pdf$/i.test(this.#address) && this.#site.owns(new URL(this.#address));
  }
}

function withoutHash(url: string): string {
  return url.split("#", 1)[0] ?? url;
}
