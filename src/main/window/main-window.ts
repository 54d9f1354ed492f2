import path from "node:path";
import type { Shell, Window } from "@app/shell/shell";
import { navigationAllowed } from "./navigation.ts";

/** What the strip at the window's top takes; the panes beside the page leave it free. */
export const TOP_STRIP_PX = 36;

/** The page's own files and nothing else: no inline script, nothing from the network. */
export const MAIN_PAGE_CSP = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self'",
  "font-src 'self'",
  "img-src 'self' data: blob: http://127.0.0.1:*", // and screenshots that a local preview serves
  "media-src 'self' data: blob:",
  "connect-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
].join("; ");

/** Names the page's development server, in runs from the source folder only. */
export const DEV_SERVER_VARIABLE = "WORKBENCH_DEV_SERVER";

const DEV_SERVER = /^http:\/\/(?:localhost|127\.0\.0\.1):\d{1,5}\/?$/;

export type WindowTarget = { readonly url: string } | { readonly file: string };

export function mainWindowTarget(options: {
  readonly packaged: boolean;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly rendererDir: string;
}): WindowTarget {
  const server = options.env[DEV_SERVER_VARIABLE];
  if (!options.packaged && server !== undefined && DEV_SERVER.test(server)) return { url: server };
  return { file: path.join(options.rendererDir, "index.html") };
}

export interface MainWindowOptions {
  readonly title: string;
  readonly icon: string | undefined;
  readonly background: string | undefined;
  readonly bridge: string;
}

/** The one window whose page is the whole user interface; shown once it has something to show. */
export function createMainWindow(shell: Shell, options: MainWindowOptions): Window {
  const window = shell.createWindow({
    title: options.title,
    ...(options.icon !== undefined && { icon: options.icon }),
    ...(options.background !== undefined && { background: options.background }),
    bridge: options.bridge,
    csp: MAIN_PAGE_CSP,
    width: 1280,
    height: 820,
    minWidth: 900,
    minHeight: 600,
    guards: {
      navigate: (url, mainFrame) => navigationAllowed({ kind: "main" }, url, mainFrame),
    },
  });
  showWhenReady(window);
  return window;
}

/** Nobody should see an empty window. */
export function showWhenReady(window: Window): void {
  const stopWaiting = window.on("ready", () => {
    stopWaiting();
    window.show();
  });
}
