import { EventEmitter } from "node:events";
import { readFileSync } from "node:fs";
import { openBridge, type Bridge } from "./bridge.ts";
import type { Session } from "./cdp.ts";
import type { FrameState } from "./host-page.ts";
import { guardScript } from "./host-page.ts";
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
/** A page that leaves two of these questions unanswered counts as not responding. */
const PING_MS = 15_000;

/** A page that is covered or hangs draws nothing more. */
const DRAWN_MS = 2_000;

/** No page can leave through the window, open others or save files. */
const SANDBOX = "allow-scripts allow-same-origin allow-forms allow-modals";
const GUARD_WORLD = "shell";
const GUARD_SAY = "say";

/** The content of a window or a view: one frame, which may be replaced when its page has died. */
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
  #session: Session | null = null;
  #bridge: Bridge | null = null;
  #failed = false;
  #crashed = false;
  #closed = false;
  #silent = 0;
  #pings: NodeJS.Timeout | undefined;

  constructor(id: string, options: ContentOptions, site: Site, bounds: Rect | null) {
    this.id = id;
    this.bounds = bounds;
    this.options = options;
    this.#site = site;
    this.#partition = options.partition ?? "app";
    if (options.csp !== undefined) site.setPolicy(this.#partition, options.csp);
    this.#events.setMaxListeners(0);
  }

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
    const session = this.#session;
    if (!session || this.#crashed || this.#failed) {
      this.#crashed = false; // or nobody would hear that it could not come back
      return this.stage?.draw(this);
    }
    if (this.#silent > 0) {
      // A page that hangs would never let its successor in.
      session.send("Page.crash").catch(() => {});
      return this.stage?.draw(this);
    }
    this.#expected = this.#address;
    session
      .send("Runtime.evaluate", { expression: "location.reload()" })
      .catch(() => this.stage?.draw(this));
  }

  close(): void {
    if (this.#closed) return;
    this.#closed = true;
    this.#site.release(this.#address);
    this.stage?.remove(this);
    this.lost();
    this.#events.emit("settled");
  }

  async capture(): Promise<Uint8Array> {
    if (!this.stage) throw new Error("The page lies in no window");
    return this.stage.capture(this);
  }

  send(channel: string, payload: unknown): void {
    this.#bridge?.send(channel, payload);
  }

  handle(answer: (channel: string, payload: unknown) => Promise<unknown>): void {
    this.#answer = answer;
  }

  on(event: string, listener: (...args: never[]) => void): Off {
    const heard = listener as (...args: unknown[]) => void;
    this.#events.on(event, heard);
    return () => void this.#events.off(event, heard);
  }

  /** A fresh frame is being drawn: what it is to show. */
  begin(): FrameState {
    this.lost(); // what the old frame still says is no longer heard
    this.#crashed = false;
    this.#failed = false;
    this.#expected = this.#address;
    return {
      id: this.id,
      src: this.#address,
      // The browser's own viewer refuses to work in a sandbox.
      sandbox: this.#isOwnPdf() ? null : SANDBOX,
      ...(this.bounds && { bounds: this.place() }),
      background: this.options.background ?? "#fff",
    };
  }

  #isOwnPdf(): boolean {
    return /\.pdf$/i.test(this.#address) && this.#site.owns(new URL(this.#address));
  }

  /** Null while a view is not shown. */
  place(): Rect | null {
    return this.shown ? this.bounds : null;
  }

  /** Settles when what the page shows now is on the screen, or after a while if it never gets there. */
  async drawn(): Promise<void> {
    const expression =
      "new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done())))";
    const painted = this.#session?.send("Runtime.evaluate", { expression, awaitPromise: true });
    let timer: NodeJS.Timeout | undefined;
    const limit = new Promise((resolve) => (timer = setTimeout(resolve, DRAWN_MS)));
    await Promise.race([painted?.catch(() => {}), limit]);
    clearTimeout(timer);
  }

  hasAddress(): boolean {
    return this.#address !== "";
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

  /** Takes over a fresh frame. Everything here is sent before the first script of the page runs. */
  attach(session: Session, frameId: string): void {
    const current = () => this.#session === session;
    this.#session = session;
    this.#silent = 0;
    session.on<{ frame: { id: string; url: string; unreachableUrl?: string } }>(
      "Page.frameNavigated",
      ({ frame }) => {
        if (!current()) return;
        const top = frame.id === frameId;
        if (top) this.#failed = frame.unreachableUrl !== undefined;
        if (top && !this.#failed) this.#address = frame.url;
        if (frame.unreachableUrl !== undefined) {
          this.#events.emit("loadFailed", LOAD_FAILED, top);
          if (top) this.#events.emit("settled");
        }
      },
    );
    session.on("Page.loadEventFired", () => {
      if (!current() || this.#failed) return;
      this.#events.emit("loaded");
      this.#events.emit("settled");
    });
    session.on<{ name: string; frameId: string }>("Page.lifecycleEvent", (event) => {
      if (current() && event.name === "firstPaint" && event.frameId === frameId)
        this.#events.emit("painted");
    });
    session.on("Inspector.targetCrashed", () => {
      if (current()) this.gone("crashed");
    });
    session.on<{ name: string }>("Runtime.bindingCalled", ({ name }) => {
      if (name === GUARD_SAY) this.stage?.focusMoved();
    });

    const setUp = [
      session.send("Page.enable"),
      session.send("Inspector.enable"),
      session.send("Page.setLifecycleEventsEnabled", { enabled: true }),
      session.send("Runtime.addBinding", { name: GUARD_SAY, executionContextName: GUARD_WORLD }),
      session.send("Page.addScriptToEvaluateOnNewDocument", {
        source: `(${guardScript.toString()})(globalThis.${GUARD_SAY})`,
        worldName: GUARD_WORLD,
      }),
    ];
    if (this.options.bridge !== undefined) {
      this.#bridge = openBridge({
        session,
        frameId,
        origin: new URL(this.#address).origin,
        script: readFileSync(this.options.bridge, "utf8"),
        answer: async (channel, payload) => {
          if (!this.#answer || !current()) throw new Error("Nobody answers this page");
          return this.#answer(channel, payload);
        },
      });
      setUp.push(...this.#bridge.setUp);
    }
    void Promise.all(setUp).catch(() => {}); // the frame has gone again: there is nothing to set up
    this.#watch(session);
  }

  /** The frame has ended, with or without its page's doing. */
  lost(): void {
    this.#session = null;
    this.#bridge = null;
    clearInterval(this.#pings);
  }

  gone(reason: string): void {
    if (this.#crashed) return;
    this.die();
    this.mourn(reason);
  }

  /** The page has gone, but nobody is told yet. */
  die(): void {
    this.#crashed = true;
    this.lost();
  }

  /** Tells that the page has gone, unless it is back or was closed meanwhile. */
  mourn(reason: string): void {
    if (!this.#crashed || this.#closed) return;
    this.#events.emit("gone", reason);
    this.#events.emit("settled");
  }

  /** Counts questions, not time: after a night's sleep of the computer nothing is overdue. */
  #watch(session: Session): void {
    clearInterval(this.#pings);
    this.#pings = setInterval(() => {
      if (++this.#silent === 3) this.#events.emit("unresponsive");
      if (this.#silent > 1) return; // one question is still open
      session.send("Runtime.evaluate", { expression: "0" }).then(
        () => (this.#silent = 0),
        () => {}, // the frame has gone; that is told elsewhere
      );
    }, PING_MS);
    this.#pings.unref();
  }
}

function withoutHash(url: string): string {
  return url.split("#", 1)[0] ?? url;
}
