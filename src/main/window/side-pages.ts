import type { ContentOptions, Shell, View, Window } from "@app/shell/shell";
import { showWhenReady } from "./main-window.ts";
import { isPreviewOrigin, navigationAllowed } from "./navigation.ts";

/** The file viewer's own storage; nothing else uses it. */
export const VIEWER_PARTITION = "file-view";

/** The viewer draws files that strangers have written: its page runs its own script and reaches nothing. */
export const VIEWER_CSP = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src blob: data:",
  "font-src data:",
  "connect-src 'none'",
  "frame-src 'none'",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
].join("; ");

const WHITE = "#FFFFFF";

/** A project's preview keeps to its own local server. */
function previewContent(origin: string): ContentOptions {
  if (!isPreviewOrigin(origin)) throw new Error("preview origin must be http://127.0.0.1:<port>");
  return {
    guards: {
      navigate: (url, mainFrame) => navigationAllowed({ kind: "preview", origin }, url, mainFrame),
    },
  };
}

export function createPreviewWindow(
  windows: Pick<Shell, "createWindow">,
  options: { readonly origin: string; readonly title: string; readonly show: boolean },
): Window {
  const { origin, title, show } = options;
  const window = windows.createWindow({
    ...previewContent(origin),
    title,
    width: 1100,
    height: 760,
    hidden: !show,
  });
  if (show) showWhenReady(window);
  void window.contents.load({ url: `${origin}/` });
  return window;
}

export function createPreviewView(
  views: Pick<Shell, "createView">,
  { origin }: { readonly origin: string },
): View {
  const view = views.createView({ ...previewContent(origin), background: WHITE });
  void view.contents.load({ url: `${origin}/` });
  return view;
}

/** Draws one file beside the main page: with the program's viewer page, or a PDF with the browser's own. */
export function createViewerView(
  views: Pick<Shell, "createView">,
  options: { readonly bridge: string; readonly page: string; readonly pdf?: string },
): View {
  const { bridge, page, pdf } = options;
  const view = views.createView({
    bridge,
    guards: {
      navigate: (url, mainFrame) => navigationAllowed({ kind: "viewer" }, url, mainFrame),
    },
    csp: VIEWER_CSP,
    partition: VIEWER_PARTITION,
    background: WHITE,
  });
  void view.contents.load({ file: pdf ?? page });
  return view;
}
