import { evaluate } from "./cdp.ts";
import { hostCall, type Box, type HostCalls } from "./host-script.ts";
import { setPermission, type WindowBrowser } from "./window-browser.ts";

/** What the shell does for the program through a window: message boxes, notices, the clipboard. */
export class WindowServices {
  readonly #browser: WindowBrowser;
  readonly #report: (problem: string, error: unknown) => void;
  readonly #boxes = new Map<string, { box: Box; answer: (button: number) => void }>();
  readonly #notices = new Map<string, () => void>();
  #lastNotice = Promise.resolve();
  #count = 0;

  constructor(browser: WindowBrowser, report: (problem: string, error: unknown) => void) {
    this.#browser = browser;
    this.#report = report;
  }

  /** The number of the pressed button; null when the window cannot show a box. */
  ask(question: Omit<Box, "id">): Promise<number> | null {
    if (!this.#browser.ready) return null;
    const box = { ...question, id: `box-${++this.#count}` };
    return new Promise((answer) => {
      this.#boxes.set(box.id, { box, answer });
      this.#browser.call("box", box);
    });
  }

  answered(boxId: string, button: number): void {
    const box = this.#boxes.get(boxId);
    this.#boxes.delete(boxId);
    box?.answer(button);
  }

  /** The boxes have gone with the host document: nobody presses a button any more. */
  cancelBoxes(): void {
    for (const { box, answer } of this.#boxes.values()) answer(box.cancelId);
    this.#boxes.clear();
  }

  /** Whether the window can show it. */
  notify(title: string, body: string, onClick: () => void): boolean {
    if (!this.#browser.ready) return false;
    const id = `notice-${++this.#count}`;
    this.#notices.set(id, onClick);
    this.#lastNotice = this.#lastNotice
      .then(() => this.#showNotice(id, title, body))
      .catch((error: unknown) => this.#report("window_notice_failed", error));
    return true;
  }

  noticeClicked(id: string): void {
    this.#notices.get(id)?.();
  }

  /** The right to it holds for every page in the window, so it is there for this notice alone. */
  async #showNotice(...notice: Parameters<HostCalls["notice"]>): Promise<void> {
    const browser = await this.#browser.running;
    const { host } = this.#browser;
    if (!browser || !host) return;
    await setPermission(browser.client, "notifications", "granted");
    try {
      await evaluate(host, hostCall("notice", ...notice));
    } finally {
      await setPermission(browser.client, "notifications", "denied");
    }
  }

  async copy(text: string): Promise<void> {
    const { host, ready } = this.#browser;
    if (!host || !ready) throw new Error("No window is open");
    await host.send("Emulation.setFocusEmulationEnabled", { enabled: true });
    try {
      await evaluate(host, hostCall("copy", text));
    } finally {
      await host.send("Emulation.setFocusEmulationEnabled", { enabled: false });
    }
  }
}
