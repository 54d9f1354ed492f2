import { EventEmitter } from "node:events";
import { startBrowser, type Browser, type BrowserOptions } from "./browser.ts";
import type { Session } from "./cdp.ts";
import {
  guardScript,
  HOST,
  hostDocument,
  hostFiles,
  hostScript,
  type Box,
  type FrameState,
  type HostCalls,
  type HostLook,
  type HostMessage,
} from "./host-page.ts";
import { Frames } from "./frames.ts";
import { Page, type Stage } from "./page.ts";
import { answerRequests, requestPatterns } from "./requests.ts";
import type { Off, View, Window, WindowOptions } from "./shell.ts";
import type { Site } from "./site.ts";

export interface WindowSetting {
  readonly window: WindowOptions;
  readonly browser: Omit<BrowserOptions, "width" | "height" | "title" | "background">;
  readonly look: HostLook;
  readonly site: Site;
  readonly pageId: string;
  flash(pid: number, on: boolean): void;
  report(problem: string, error: unknown): void;
  /** Called when the window's browser has ended for good. */
  ended(): void;
}

/** Without a new size for so long, the user has let the window go. */
const RESIZED_MS = 200;

/** How long the program has to agree to a close that has already happened. */
const AGREE_MS = 1_000;

/** One window: a browser of its own whose single page holds the program's page and the views. */
export class ShellWindow implements Window, Stage {
  readonly contents: Page;
  /** Drawn, but on no screen. */
  readonly hidden: boolean;
  /** Settles when a destroyed window has left no process behind. */
  readonly gone: Promise<void>;
  readonly #setting: WindowSetting;
  readonly #events = new EventEmitter();
  readonly #closeListeners = new Set<() => boolean>();
  readonly #pages = new Set<Page>();
  readonly #frames = new Frames();
  readonly #boxes = new Map<string, { box: Box; answer: (button: number) => void }>();
  readonly #notices = new Map<string, () => void>();
  #showing = Promise.resolve();
  #browser: Promise<Browser> | null = null;
  #pid: number | undefined;
  #host: Session | null = null;
  /** Whether the host document can take calls. */
  #ready = false;
  /** The page that came with the host document. */
  #embedded: Page | null = null;
  #size: { readonly width: number; readonly height: number };
  #resizing: NodeJS.Timeout | undefined;
  #focused = false;
  #destroyed = false;
  #count = 0;

  constructor(setting: WindowSetting) {
    const { window } = setting;
    this.#setting = setting;
    this.hidden = window.hidden === true;
    this.gone = new Promise((resolve) => this.#events.once("gone", resolve));
    this.#size = { width: window.width, height: window.height };
    this.contents = new Page(setting.pageId, window, setting.site, null);
    this.contents.on("painted", () => this.#events.emit("ready"));
    this.adopt(this.contents);
    this.#start();
  }

  // ---- the window, as its owner sees it

  contentSize() {
    return this.#size;
  }

  addView(view: View): void {
    const page = view.contents as Page;
    page.shown = true;
    if (page.stage === this) this.place(page);
    else this.adopt(page);
  }

  removeView(view: View): void {
    const page = view.contents as Page;
    page.shown = false;
    if (page.stage === this) this.place(page);
  }

  show(): void {
    this.#toFront();
  }

  focus(): void {
    this.#toFront();
  }

  restore(): void {
    this.#toFront();
  }

  isFocused(): boolean {
    return this.#focused;
  }

  flash(on: boolean): void {
    if (this.#pid !== undefined) this.#setting.flash(this.#pid, on);
  }

  close(): void {
    if (this.#destroyed) return;
    for (const listener of this.#closeListeners) if (!listener()) return;
    this.destroy();
  }

  destroy(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    const ended = this.#browser?.then((browser) => browser.end()) ?? Promise.resolve();
    void ended.catch(() => {}).then(() => this.#finish()); // it may never have started
  }

  destroyed(): boolean {
    return this.#destroyed;
  }

  onClose(listener: () => boolean): Off {
    this.#closeListeners.add(listener);
    return () => void this.#closeListeners.delete(listener);
  }

  on(event: string, listener: () => void): Off {
    this.#events.on(event, listener);
    return () => void this.#events.off(event, listener);
  }

  // ---- the window, as its pages see it

  adopt(page: Page): void {
    page.stage = this;
    this.#pages.add(page);
    if (page.hasAddress()) this.draw(page);
  }

  draw(page: Page): void {
    if (!this.#browser) return this.#start(); // it had ended: the pages are drawn when it is back
    if (this.#embedded === page) this.#embedded = null; // it has another address by now
    if (!this.#ready) return; // drawn when the host document is there
    this.#call("remove", page.id);
    this.#addFrame(page);
  }

  place(page: Page): void {
    this.#call("place", page.id, page.place());
  }

  remove(page: Page): void {
    this.#pages.delete(page);
    this.#call("remove", page.id);
  }

  async capture(page: Page): Promise<Uint8Array> {
    if (!this.#host) throw new Error("The window is not open");
    await page.drawn();
    const { x, y, width, height } = page.bounds ?? { x: 0, y: 0, ...this.#size };
    const picture = await this.#host.send<{ data: string }>("Page.captureScreenshot", {
      format: "png",
      clip: { x, y, width, height, scale: 1 },
    });
    return new Uint8Array(Buffer.from(picture.data, "base64"));
  }

  focusMoved(): void {
    void this.#askFocus();
  }

  // ---- what the shell does through the window

  pid(): number | undefined {
    return this.#pid;
  }

  /** Null when the window cannot show a box. */
  ask(box: Omit<Box, "id">): Promise<number> | null {
    if (this.#destroyed || !this.#ready) return null;
    const id = `box-${++this.#count}`;
    return new Promise((answer) => {
      this.#boxes.set(id, { box: { ...box, id }, answer });
      this.#call("box", { ...box, id });
    });
  }

  notify(title: string, body: string, onClick: () => void): boolean {
    if (this.#destroyed || !this.#ready) return false;
    const id = `notice-${++this.#count}`;
    this.#notices.set(id, onClick);
    this.#showing = this.#showing
      .then(() => this.#showNotice(id, title, body))
      .catch((error: unknown) => this.#setting.report("window_notice_failed", error));
    return true;
  }

  /** The right to it holds for every page in the window, so it is there for this notice alone. */
  async #showNotice(...notice: Parameters<HostCalls["notice"]>): Promise<void> {
    const browser = await this.#browser;
    if (!browser || !this.#host) return;
    const permit = (setting: "granted" | "denied") =>
      setPermission(browser.client, "notifications", setting);
    await permit("granted");
    try {
      await evaluate(this.#host, callOf("notice", notice));
    } finally {
      await permit("denied");
    }
  }

  async copy(text: string): Promise<void> {
    const host = this.#host;
    if (!host || !this.#ready) throw new Error("No window is open");
    await host.send("Emulation.setFocusEmulationEnabled", { enabled: true });
    try {
      await evaluate(host, callOf("copy", [text]));
    } finally {
      await host.send("Emulation.setFocusEmulationEnabled", { enabled: false });
    }
  }

  // ---- the browser behind it

  #start(): void {
    const { window, browser } = this.#setting;
    const { width, height, title, background = "#fff" } = window;
    const started = startBrowser({ ...browser, width, height, title, background });
    this.#browser = started;
    const problem = (error: unknown) => this.#setting.report("window_start_failed", error);
    started.then(
      (running) => {
        void running.ended.then((inOrder) => {
          if (this.#destroyed || this.#browser !== started) return;
          if (inOrder) this.#closedUnasked();
          else this.#lost("ended");
        });
        this.#open(running).catch((error: unknown) => {
          problem(error);
          running.kill(); // its end is told above
        });
      },
      (error: unknown) => {
        problem(error);
        if (!this.#destroyed) this.#lost("launch-failed");
      },
    );
  }

  async #open(browser: Browser): Promise<void> {
    const { client, pageId, pid } = browser;
    this.#pid = pid;
    const host = await this.#attach(browser);
    this.#host = host;
    const { look, site } = this.#setting;
    const frames = this.#frames;
    frames.clear();
    answerRequests({
      client,
      hostId: pageId,
      hostDocument: () => hostDocument(look, this.#embed()),
      hostFiles: hostFiles(look),
      frames,
      site,
    });
    client.on<{ targetInfo: { type: string; targetId: string } }>(
      "Target.targetCreated",
      ({ targetInfo }) => {
        if (targetInfo.type === "page" && targetInfo.targetId !== pageId)
          client.send("Target.closeTarget", { targetId: targetInfo.targetId }).catch(() => {});
      },
    );
    host.on<{ sessionId: string; targetInfo: { targetId: string } }>(
      "Target.attachedToTarget",
      ({ sessionId, targetInfo }) => {
        const session = client.session(sessionId);
        const page = this.#frames.known(targetInfo.targetId)?.page;
        if (page) {
          this.#frames.follow(session);
          page.attach(session, targetInfo.targetId);
        }
        session.send("Runtime.runIfWaitingForDebugger").catch(() => {});
      },
    );
    host.on<{ type: string }>("Page.javascriptDialogOpening", ({ type }) => {
      const question = type === "beforeunload";
      if (!question && !browser.headless) return; // a page's own dialog: the user answers
      const closing = question && !this.#destroyed;
      host.send("Page.handleJavaScriptDialog", { accept: !closing }).catch(() => {});
      if (closing) this.close(); // the browser has its "no"; now the program is asked
    });
    host.on("Inspector.targetCrashed", () => browser.kill()); // nothing is left to draw in
    host.on<{ payload: string }>("Runtime.bindingCalled", ({ payload }) =>
      this.#hear(JSON.parse(payload) as HostMessage),
    );
    host.on<{ context: { origin: string; auxData: { frameId: string; isDefault: boolean } } }>(
      "Runtime.executionContextCreated",
      ({ context: { origin, auxData } }) => {
        if (origin === HOST && auxData.isDefault && auxData.frameId === pageId) furnish(host);
      },
    );
    this.#frames.follow(host);
    await Promise.all([setUp(client, host), browser.headless && this.#setSize(host)]);
    await host.send("Page.navigate", { url: `${HOST}/` });
  }

  async #attach({ client, pageId }: Browser): Promise<Session> {
    const { sessionId } = await client.send<{ sessionId: string }>("Target.attachToTarget", {
      targetId: pageId,
      flatten: true,
    });
    return client.session(sessionId);
  }

  /** In memory the size would include the frame of a browser window. */
  async #setSize(host: Session): Promise<void> {
    const { width, height } = this.#setting.window;
    const metrics = { width, height, deviceScaleFactor: 1, mobile: false };
    await host.send("Emulation.setDeviceMetricsOverride", metrics);
  }

  #lost(reason: string): void {
    this.#forgetBrowser();
    for (const page of this.#pages) page.gone(reason);
  }

  /**
   * In its first moments the browser closes a window without asking. The program is asked all the same;
   * if it does not agree, it learns that its page has gone and can bring the window back.
   */
  #closedUnasked(): void {
    this.#forgetBrowser();
    for (const page of this.#pages) page.die();
    this.close();
    setTimeout(() => {
      if (!this.#destroyed) for (const page of this.#pages) page.mourn("closed");
    }, AGREE_MS);
  }

  #forgetBrowser(): void {
    this.#ready = false;
    this.#host = null;
    this.#browser = null;
    this.#dropBoxes();
  }

  #dropBoxes(): void {
    for (const { box, answer } of this.#boxes.values()) answer(box.cancelId);
    this.#boxes.clear();
  }

  #finish(): void {
    this.#dropBoxes();
    for (const page of this.#pages) page.close();
    this.#events.emit("closed");
    this.#setting.ended();
    this.#events.emit("gone");
  }

  #call<K extends keyof HostCalls>(name: K, ...args: Parameters<HostCalls[K]>): void {
    if (!this.#ready || !this.#host) return;
    evaluate(this.#host, callOf(name, args)).catch((error: unknown) => {
      if (this.#ready && !this.#destroyed) this.#setting.report(`window_${name}_failed`, error);
    });
  }

  /** The program's page comes with the host document, not after it: that is sooner on the screen. */
  #embed(): FrameState | null {
    this.#embedded = this.contents.hasAddress() ? this.contents : null;
    if (!this.#embedded) return null;
    this.#frames.expect(this.#embedded);
    return this.#embedded.begin();
  }

  #addFrame(page: Page): void {
    this.#frames.expect(page);
    this.#call("frame", page.begin());
  }

  #hear(message: HostMessage): void {
    switch (message.kind) {
      case "size":
        this.#size = { width: message.width, height: message.height };
        if (!this.#ready) return this.#hostReady();
        this.#events.emit("resize");
        clearTimeout(this.#resizing);
        this.#resizing = setTimeout(() => {
          this.#keepMinimum().catch(() => {}); // the window has gone meanwhile
        }, RESIZED_MS);
        return;
      case "focus":
        return this.focusMoved();
      case "box": {
        const box = this.#boxes.get(message.id);
        this.#boxes.delete(message.id);
        return box?.answer(message.button);
      }
      case "noticeClick":
        return this.#notices.get(message.id)?.();
      default:
        message satisfies never;
    }
  }

  #hostReady(): void {
    this.#ready = true;
    // Without a gesture in its life the document would be closed unasked.
    this.#host?.send("Runtime.evaluate", { expression: "0", userGesture: true }).catch(() => {});
    this.#fitScreen().catch(() => {}); // the window has gone meanwhile
    for (const page of this.#pages)
      if (page !== this.#embedded && page.hasAddress()) this.draw(page);
  }

  /** On a small screen the window's foot, and what can be pressed there, would lie below the edge. */
  async #fitScreen(): Promise<void> {
    const browser = await this.#browser;
    if (!browser || browser.headless || !this.#host) return;
    await evaluate(this.#host, FIT_SCREEN);
  }

  /** The browser knows no smallest size: the window grows back once it is let go. */
  async #keepMinimum(): Promise<void> {
    const browser = await this.#browser?.catch(() => null);
    if (!browser || browser.headless || this.#destroyed) return;
    const { minWidth = 0, minHeight = 0 } = this.#setting.window;
    const { windowId, bounds } = await windowOf(browser);
    const width = Math.max(bounds.width, minWidth);
    const height = Math.max(bounds.height, minHeight);
    if (bounds.windowState !== "normal") return;
    if (width === bounds.width && height === bounds.height) return;
    await browser.client.send("Browser.setWindowBounds", { windowId, bounds: { width, height } });
  }

  async #askFocus(): Promise<void> {
    if (!this.#host) return;
    const now = await evaluate(this.#host, "document.hasFocus()").catch(() => false);
    const before = this.#focused;
    this.#focused = now === true;
    if (!before && this.#focused) this.#events.emit("focus");
  }

  #toFront(): void {
    this.#raise().catch((error: unknown) => {
      if (!this.#destroyed) this.#setting.report("window_raise_failed", error);
    });
  }

  async #raise(): Promise<void> {
    const browser = await this.#browser;
    if (!browser || !this.#host) return;
    const { windowId, bounds } = await windowOf(browser);
    if (bounds.windowState === "minimized")
      await browser.client.send("Browser.setWindowBounds", {
        windowId,
        bounds: { windowState: "normal" },
      });
    await this.#host.send("Page.bringToFront");
  }
}

const FIT_SCREEN = `{
  const { availLeft, availTop, availWidth, availHeight } = screen;
  const [width, height] = [Math.min(outerWidth, availWidth), Math.min(outerHeight, availHeight)];
  if (width < outerWidth || height < outerHeight) {
    moveTo(availLeft, availTop);
    resizeTo(width, height);
  }
}`;

interface WindowState {
  readonly windowId: number;
  readonly bounds: {
    readonly windowState: "normal" | "minimized" | "maximized" | "fullscreen";
    readonly width: number;
    readonly height: number;
  };
}

function windowOf({ client, pageId }: Browser): Promise<WindowState> {
  return client.send<WindowState>("Browser.getWindowForTarget", { targetId: pageId });
}

function setPermission(client: Session, name: string, setting: "granted" | "denied") {
  const permission = { name };
  return client.send("Browser.setPermission", { permission, setting, origin: HOST });
}

async function setUp(client: Session, host: Session): Promise<void> {
  await Promise.all([
    client.send("Fetch.enable", { patterns: requestPatterns() }),
    client.send("Target.setDiscoverTargets", { discover: true }),
    client.send("Browser.setDownloadBehavior", { behavior: "deny" }),
    setPermission(client, "loopback-network", "granted"), // or the user is asked before a preview loads
    host.send("Page.enable"),
    host.send("Runtime.enable"),
    host.send("Inspector.enable"),
    host.send("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
    }),
  ]);
}

/**
 * Gives the host document its scripts. They come when it is there: what is left for a coming document is
 * lost when the browser has not yet got over its first, empty page.
 */
function furnish(host: Session): void {
  const expression = `(${hostScript.toString()})(say); (${guardScript.toString()})(say);`;
  for (const sent of [
    host.send("Runtime.addBinding", { name: "say" }),
    host.send("Runtime.evaluate", { expression }),
  ])
    sent.catch(() => {}); // the document has gone again
}

function callOf<K extends keyof HostCalls>(name: K, args: Parameters<HostCalls[K]>): string {
  return `host.${name}(${args.map((arg) => JSON.stringify(arg)).join(",")})`;
}

async function evaluate(session: Session, expression: string): Promise<unknown> {
  const { result, exceptionDetails } = await session.send<{
    result: { value?: unknown };
    exceptionDetails?: { text: string; exception?: { description?: string } };
  }>("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true });
  if (exceptionDetails)
    throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value;
}
