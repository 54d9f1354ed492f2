import { EventEmitter } from "node:events";
import type { BrowserOptions } from "./browser.ts";
import { evaluate } from "./cdp.ts";
import { Frames } from "./frames.ts";
import type { HostLook } from "./host-document.ts";
import { Page } from "./page.ts";
import type { Off, View, Window, WindowOptions } from "./shell.ts";
import type { Site } from "./site.ts";
import { WindowBrowser, type BrowserListener } from "./window-browser.ts";
import { WindowPages } from "./window-pages.ts";
import { fitScreen, keepMinimum, raise } from "./window-place.ts";
import { WindowServices } from "./window-services.ts";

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
export class ShellWindow implements Window {
  readonly contents: Page;
  readonly pages: WindowPages;
  readonly services: WindowServices;
  /** Drawn, but on no screen. */
  readonly hidden: boolean;
  /** Settles when a destroyed window has left no process behind. */
  readonly ended: Promise<void>;
  readonly #setting: WindowSetting;
  readonly #browser: WindowBrowser;
  readonly #events = new EventEmitter();
  readonly #closeListeners = new Set<() => boolean>();
  #resizing: NodeJS.Timeout | undefined;
  #focused = false;
  #destroyed = false;

  constructor(setting: WindowSetting) {
    const { window, look, site, report } = setting;
    const { width, height, title, background = "#fff" } = window;
    const frames = new Frames();
    this.#setting = setting;
    this.hidden = window.hidden === true;
    this.ended = new Promise((resolve) => this.#events.once("ended", resolve));
    this.#browser = new WindowBrowser({
      browser: { ...setting.browser, width, height, title, background },
      look,
      site,
      frames,
      window: this.#listener,
      report,
    });
    this.services = new WindowServices(this.#browser, report);
    this.pages = new WindowPages(this.#browser, frames, () => void this.#askFocus());
    this.contents = new Page(setting.pageId, window, site, null);
    this.contents.on("painted", () => this.#events.emit("ready"));
    this.pages.adopt(this.contents);
    this.#browser.start();
  }

  pid(): number | undefined {
    return this.#browser.pid;
  }

  contentSize() {
    return this.#browser.size;
  }

  addView(view: View): void {
    const page = view.contents as Page;
    page.shown = true;
    if (page.stage === this.pages) this.pages.place(page);
    else this.pages.adopt(page);
  }

  removeView(view: View): void {
    const page = view.contents as Page;
    page.shown = false;
    if (page.stage === this.pages) this.pages.place(page);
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
    const pid = this.pid();
    if (pid !== undefined) this.#setting.flash(pid, on);
  }

  close(): void {
    if (this.#destroyed) return;
    for (const listener of this.#closeListeners) if (!listener()) return;
    this.destroy();
  }

  destroy(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    void this.#browser.end().then(() => this.#finish());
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

  // ---- what its browser tells

  readonly #listener: BrowserListener = {
    firstFrame: () => this.pages.embed(this.contents),
    ready: () => {
      fitScreen(this.#browser).catch(() => {}); // the window has gone meanwhile
      this.pages.drawOthers();
    },
    resized: () => {
      this.#events.emit("resize");
      clearTimeout(this.#resizing);
      this.#resizing = setTimeout(() => {
        keepMinimum(this.#browser, this.#setting.window).catch(() => {}); // the window has gone meanwhile
      }, RESIZED_MS);
    },
    said: (message) => this.#hear(message),
    closeAsked: () => this.close(),
    ended: (reason) => {
      this.services.cancelBoxes();
      if (reason === "closed") this.#closedUnasked();
      else for (const page of this.pages) page.gone(reason);
    },
  };

  #hear(message: Parameters<BrowserListener["said"]>[0]): void {
    switch (message.kind) {
      case "focus":
        return void this.#askFocus();
      case "box":
        return this.services.answered(message.id, message.button);
      case "noticeClick":
        return this.services.noticeClicked(message.id);
      default:
        message satisfies never;
    }
  }

  /**
   * In its first moments the browser closes a window without asking. The program is asked all the same;
   * if it does not agree, it learns that its page has gone and can bring the window back.
   */
  #closedUnasked(): void {
    for (const page of this.pages) page.markGone();
    this.close();
    setTimeout(() => {
      if (!this.#destroyed) for (const page of this.pages) page.tellGone("closed");
    }, AGREE_MS);
  }

  #finish(): void {
    this.services.cancelBoxes();
    for (const page of this.pages) page.close();
    this.#events.emit("closed");
    this.#setting.ended();
    this.#events.emit("ended");
  }

  async #askFocus(): Promise<void> {
    const { host } = this.#browser;
    if (!host) return;
    const now = await evaluate(host, "document.hasFocus()").catch(() => false);
    const before = this.#focused;
    this.#focused = now === true;
    if (!before && this.#focused) this.#events.emit("focus");
  }

  #toFront(): void {
    raise(this.#browser).catch((error: unknown) => {
      if (!this.#destroyed) this.#setting.report("window_raise_failed", error);
    });
  }
}
