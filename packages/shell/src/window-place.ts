/*
 * Fits the browser's window to the screen, holds it to a smallest size and brings it to the front.
 * Each of these first asks openWindow for the browser and the host session, and does nothing when
 * either is absent. The size and state are read afresh from the browser before a change, while
 * fitting runs as a script in the host document.
 */
import type { Browser } from "./browser.ts";
import { evaluate, type Session } from "./cdp.ts";
import type { WindowBrowser } from "./window-browser.ts";

interface WindowState {
  readonly windowId: number;
  readonly bounds: {
    readonly windowState: "normal" | "minimized" | "maximized" | "fullscreen";
    readonly width: number;
    readonly height: number;
  };
}

/**
 * A window of 1280 by 900 on a free area of 1366 by 728 moves to the corner and becomes 1280 by
 * 728. One that fits is not moved.
 */
const FIT_SCREEN = `{
  const { availLeft, availTop, availWidth, availHeight } = screen;
  const [width, height] = [Math.min(outerWidth, availWidth), Math.min(outerHeight, availHeight)];
  if (width < outerWidth || height < outerHeight) {
    moveTo(availLeft, availTop);
    resizeTo(width, height);
  }
}`;

/** On a small screen the window's foot, and what can be pressed there, would lie below the edge. */
export async function fitScreen(window: WindowBrowser): Promise<void> {
  const open = await openWindow(window);
  if (open && !open.browser.headless) await evaluate(open.host, FIT_SCREEN);
}

/** The browser knows no smallest size: the window grows back once it is let go. */
export async function keepMinimum(
  window: WindowBrowser,
  { minWidth = 0, minHeight = 0 }: { readonly minWidth?: number; readonly minHeight?: number },
): Promise<void> {
  const open = await openWindow(window);
  // Readiness is checked after the wait, since the window may have been closed meanwhile.
  if (!open || open.browser.headless || !window.ready) return;
  const { windowId, bounds } = await stateOf(open.browser);
  // With a minimum of 800 by 600, a window of 640 by 700 becomes 800 by 700.
  const width = Math.max(bounds.width, minWidth);
  const height = Math.max(bounds.height, minHeight);
  if (bounds.windowState !== "normal") return;
  if (width === bounds.width && height === bounds.height) return;
  await setBounds(open.browser, windowId, { width, height });
}

/** Brings the window before all others, from the task bar if need be. */
export async function raise(window: WindowBrowser): Promise<void> {
  const open = await openWindow(window);
  if (!open) return;
  const { windowId, bounds } = await stateOf(open.browser);
  // Only a minimized window changes its state; a maximized one stays maximized.
  if (bounds.windowState === "minimized")
    await setBounds(open.browser, windowId, { windowState: "normal" });
  await open.host.send("Page.bringToFront");
}

async function openWindow(
  window: WindowBrowser,
): Promise<{ readonly browser: Browser; readonly host: Session } | null> {
  // The host is read after the wait because it is set only once the browser runs and is attached
  // to. A failed start rejects here and reaches the caller.
  const browser = await window.running;
  const { host } = window;
  return browser && host ? { browser, host } : null;
}

function stateOf({ client, pageId }: Browser): Promise<WindowState> {
  return client.send<WindowState>("Browser.getWindowForTarget", { targetId: pageId });
}

/**
 * Bounds that are left out stay as they are.
 */
async function setBounds(
  { client }: Browser,
  windowId: number,
  bounds: Partial<WindowState["bounds"]>,
): Promise<void> {
  await client.send("Browser.setWindowBounds", { windowId, bounds });
}
