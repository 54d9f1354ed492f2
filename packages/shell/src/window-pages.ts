import type { Frames } from "./frames.ts";
import type { FrameState } from "./host-document.ts";
import type { Page, Stage } from "./page.ts";
import type { WindowBrowser } from "./window-browser.ts";

/** The pages that lie in a window, each in its frame of the host document. */
export class WindowPages implements Stage {
  readonly #browser: WindowBrowser;
  readonly #frames: Frames;
  readonly #pages = new Set<Page>();
  /** The page that came with the host document. */
  #embedded: Page | null = null;
  readonly focusMoved: () => void;

  constructor(browser: WindowBrowser, frames: Frames, focusMoved: () => void) {
    this.#browser = browser;
    this.#frames = frames;
    this.focusMoved = focusMoved;
  }

  adopt(page: Page): void {
    page.stage = this;
    this.#pages.add(page);
    if (page.hasAddress()) this.draw(page);
  }

  draw(page: Page): void {
    if (!this.#browser.running) return this.#browser.start(); // the pages are drawn when it is back
    if (this.#embedded === page) this.#embedded = null; // it has another address by now
    if (!this.#browser.ready) return; // drawn when the host document is there
    this.#browser.call("remove", page.id);
    this.#frames.expect(page);
    this.#browser.call("frame", page.newFrame());
  }

  place(page: Page): void {
    this.#browser.call("place", page.id, page.shownBounds());
  }

  remove(page: Page): void {
    this.#pages.delete(page);
    this.#browser.call("remove", page.id);
  }

  async capture(page: Page): Promise<Uint8Array> {
    const { host } = this.#browser;
    if (!host) throw new Error("The window is not open");
    await page.drawn();
    const { x, y, width, height } = page.bounds ?? { x: 0, y: 0, ...this.#browser.size };
    const picture = await host.send<{ data: string }>("Page.captureScreenshot", {
      format: "png",
      clip: { x, y, width, height, scale: 1 },
    });
    return new Uint8Array(Buffer.from(picture.data, "base64"));
  }

  /** The program's page comes with the host document, not after it: that is sooner on the screen. */
  embed(page: Page): FrameState | null {
    this.#embedded = page.hasAddress() ? page : null;
    if (!this.#embedded) return null;
    this.#frames.expect(page);
    return page.newFrame();
  }

  /** Draws what did not come with the host document. */
  drawOthers(): void {
    for (const page of this.#pages)
      if (page !== this.#embedded && page.hasAddress()) this.draw(page);
  }

  [Symbol.iterator]() {
    return this.#pages.values();
  }
}
