import { escapeHtml } from "./escape-html.ts";
import type { Rect } from "./shell.ts";

/**
 * The document that a window is made of: the program's page and the views lie in it as frames side by
 * side, and the shell's own message boxes above them. It shows nothing of its own.
 *
 * Its address is on the loopback name, where nothing listens and nothing is ever asked: the previews
 * of local servers then count as the same site and keep their cookies.
 */
export const HOST = "http://127.0.0.1:1";

export interface FrameState {
  readonly id: string;
  readonly src: string;
  /** What the page is allowed; null for no limits. */
  readonly sandbox: string | null;
  /** Absent for the page that fills the window; null while a view is not shown. */
  readonly bounds?: Rect | null;
  readonly background: string;
}

export interface Box {
  readonly id: string;
  readonly kind: "warning" | "error";
  readonly title: string;
  readonly message: string;
  readonly detail: string;
  readonly buttons: readonly string[];
  readonly defaultId: number;
  readonly cancelId: number;
}

export type HostMessage =
  | { readonly kind: "size"; readonly width: number; readonly height: number }
  | { readonly kind: "focus" }
  | { readonly kind: "box"; readonly id: string; readonly button: number }
  | { readonly kind: "noticeClick"; readonly id: string };

/** What the main process calls in the host document, under the name `host`. */
export interface HostCalls {
  frame(state: FrameState): void;
  place(id: string, bounds: Rect | null): void;
  remove(id: string): void;
  box(box: Box): void;
  /** Settles when the notice is on the screen, or can't come there. */
  notice(id: string, title: string, body: string): Promise<void>;
  copy(text: string): Promise<void>;
}

export interface HostLook {
  readonly title: string;
  readonly locale: string;
  readonly icon: string | undefined;
  readonly fonts: readonly string[];
  readonly background: string;
  readonly colors: { readonly background: string; readonly text: string; readonly accent: string };
}

export const HOST_POLICY =
  "default-src 'none'; style-src 'unsafe-inline'; img-src 'self'; font-src 'self'; frame-src http: https:";

/** The files that the host document loads, by their paths. */
export function hostFiles({ icon, fonts }: HostLook): ReadonlyMap<string, string> {
  const files = new Map(fonts.map((font, index) => [`/font-${index}`, font]));
  return icon === undefined ? files : files.set("/icon", icon);
}

export function hostDocument(look: HostLook, page: FrameState | null): string {
  const { background, text, accent } = look.colors;
  // Each file has letters of its own; what one lacks, the next may have.
  const faces = look.fonts.map(
    (_, index) =>
      `@font-face { font-family: box-${index}; src: url(/font-${index}); font-weight: 200 900 }`,
  );
  const families = look.fonts.map((_, index) => `box-${index}, `).join("");
  return `<!doctype html><html lang="${escapeHtml(look.locale)}"><meta charset="utf-8">
<title>${escapeHtml(look.title)}</title>${look.icon === undefined ? "" : '<link rel="icon" href="/icon">'}
<style>
${faces.join("\n")}
:root { --paper: ${background}; --ink: ${text}; --accent: ${accent}; color-scheme: light }
html, body { margin: 0; height: 100%; overflow: hidden; background: ${look.background} }
iframe { position: fixed; inset: 0; width: 100%; height: 100%; border: 0 }
dialog { box-sizing: border-box; width: min(460px, calc(100vw - 48px)); max-height: calc(100vh - 48px); padding: 24px;
  overflow: auto; border: 1px solid color-mix(in srgb, var(--ink) 14%, var(--paper)); border-radius: 12px;
  background: var(--paper); color: var(--ink); box-shadow: 0 16px 48px rgb(0 0 0 / .22);
  font: 15px/1.5 ${families}"Segoe UI", system-ui, sans-serif }
dialog::backdrop { background: rgb(0 0 0 / .32) }
h1 { margin: 0; font-size: 18px; line-height: 1.35; font-weight: 600; text-wrap: balance }
p { margin: 10px 0 0; white-space: pre-line; overflow-wrap: anywhere }
.detail { opacity: .78 }
footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 22px }
button { min-height: 36px; padding: 6px 16px; border: 1px solid color-mix(in srgb, var(--ink) 34%, var(--paper));
  border-radius: 8px; background: transparent; color: inherit; font: inherit; font-weight: 600; cursor: pointer }
button:hover { background: color-mix(in srgb, var(--ink) 6%, transparent) }
button.default { border-color: var(--accent); background: var(--accent); color: #fff }
button.default:hover { background: color-mix(in srgb, #000 14%, var(--accent)) }
button:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px }
</style><body>${page ? frameOf(page) : ""}`;
}

/** The frame of a page that fills the window. */
function frameOf({ id, src, sandbox, background }: FrameState): string {
  const limits = sandbox === null ? "" : ` sandbox="${sandbox}"`;
  return `<iframe id="${id}" src="${escapeHtml(src)}"${limits} style="background:${escapeHtml(background)}"></iframe>`;
}

/** The little of a page's globals that the scripts below touch. */
interface Node_ {
  id: string;
  className: string;
  textContent: string;
  autofocus: boolean;
  src: string;
  readonly style: Record<string, string>;
  append(...nodes: Node_[]): void;
  remove(): void;
  focus(): void;
  setAttribute(name: string, value: string): void;
  removeAttribute(name: string): void;
  addEventListener(event: string, listener: (event: PageEvent) => void): void;
  showModal(): void;
}
interface PageEvent {
  readonly key: string;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
  readonly target: { closest?(selector: string): unknown } | null;
  readonly destination?: { readonly url: string; readonly sameDocument: boolean };
  returnValue?: unknown;
  preventDefault(): void;
  stopImmediatePropagation(): void;
}
interface Page_ {
  readonly self: unknown;
  readonly top: unknown;
  readonly document: {
    readonly body: Node_;
    createElement(name: string): Node_;
    getElementById(id: string): Node_ | null;
  };
  readonly innerWidth: number;
  readonly innerHeight: number;
  readonly navigator: { readonly clipboard: { writeText(text: string): Promise<void> } };
  readonly navigation?: { addEventListener(event: string, listener: (e: PageEvent) => void): void };
  readonly Notification: new (
    title: string,
    options: { body: string; icon: string },
  ) => Record<"onclick" | "onshow" | "onerror", (() => void) | null>;
  getSelection(): { readonly isCollapsed: boolean } | null;
  addEventListener(event: string, listener: (event: PageEvent) => void, capture?: boolean): void;
  host?: HostCalls;
}

/** Runs in the host document, as its own source text: it may use nothing from outside itself. */
export function hostScript(say: (message: string) => void): void {
  const page = globalThis as unknown as Page_;
  const { document } = page;
  const tell = (message: HostMessage) => say(JSON.stringify(message));
  const size = () => tell({ kind: "size", width: page.innerWidth, height: page.innerHeight });

  page.addEventListener("resize", size);
  page.addEventListener("beforeunload", (event) => {
    event.preventDefault(); // has the browser ask; the main process answers
    event.returnValue = true;
  });

  function place(frame: Node_, bounds: Rect | null) {
    frame.style["visibility"] = bounds ? "visible" : "hidden"; // a hidden view keeps its page
    if (!bounds) return;
    for (const [name, value] of Object.entries({ left: bounds.x, top: bounds.y }))
      frame.style[name] = `${value}px`;
    frame.style["width"] = `${bounds.width}px`;
    frame.style["height"] = `${bounds.height}px`;
  }

  function element(name: string, text: string, className = "") {
    const made = document.createElement(name);
    made.textContent = text;
    made.className = className;
    return made;
  }

  page.host = {
    frame(state) {
      const known = document.getElementById(state.id);
      const frame = known ?? document.createElement("iframe");
      frame.id = state.id;
      frame.style["background"] = state.background;
      if (state.sandbox === null) frame.removeAttribute("sandbox");
      else frame.setAttribute("sandbox", state.sandbox);
      if (state.bounds !== undefined) place(frame, state.bounds);
      frame.src = state.src;
      if (!known) document.body.append(frame);
    },
    place(id, bounds) {
      const frame = document.getElementById(id);
      if (frame) place(frame, bounds);
    },
    remove: (id) => document.getElementById(id)?.remove(),
    box(box) {
      const dialog = document.createElement("dialog");
      const answer = (button: number) => {
        dialog.remove();
        tell({ kind: "box", id: box.id, button });
      };
      const buttons = box.buttons.map((label, index) => {
        const button = element("button", label, index === box.defaultId ? "default" : "");
        button.autofocus = index === box.defaultId;
        button.addEventListener("click", () => answer(index));
        return button;
      });
      const heading = element("h1", box.title || box.message);
      const texts = [box.title ? element("p", box.message) : null];
      if (box.detail) texts.push(element("p", box.detail, "detail"));
      const footer = element("footer", "");
      footer.append(...buttons);
      heading.id = `${box.id}-title`;
      dialog.setAttribute("role", "alertdialog");
      dialog.setAttribute("aria-labelledby", heading.id);
      dialog.append(heading, ...texts.filter((text) => text !== null), footer);
      dialog.addEventListener("cancel", (event) => {
        event.preventDefault();
        answer(box.cancelId);
      });
      dialog.addEventListener("keydown", (event) => {
        const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
        const at = buttons.findIndex((button) => button === event.target);
        if (step && at >= 0) buttons[(at + step + buttons.length) % buttons.length]?.focus();
      });
      document.body.append(dialog);
      dialog.showModal();
    },
    notice: (id, title, body) =>
      new Promise((resolve) => {
        const notice = new page.Notification(title, { body, icon: "/icon" });
        notice.onclick = () => tell({ kind: "noticeClick", id });
        notice.onshow = notice.onerror = () => resolve();
        setTimeout(resolve, 2_000); // some desktops keep it to themselves
      }),
    copy: (text) => page.navigator.clipboard.writeText(text),
  };
  size();
}

/**
 * Runs in every document of the window, in a world of its own that the page cannot see: the browser
 * must not act like a browser here. `say` tells the main process when the focus moves.
 */
export function guardScript(say: ((message: string) => void) | undefined): void {
  const page = globalThis as unknown as Page_;
  page.addEventListener(
    "keydown",
    (event) => {
      const key = event.key.toLowerCase();
      const command = event.ctrlKey || event.metaKey;
      const browserKey =
        /^f([1357]|12)$/.test(key) ||
        (command && /^[dghjnoprstuw]$/.test(key)) ||
        (command && event.shiftKey && /^([abcim]|delete)$/.test(key)) ||
        (event.altKey && /^arrow(left|right)$|^home$/.test(key));
      if (browserKey) event.preventDefault();
    },
    true,
  );
  page.addEventListener("contextmenu", (event) => {
    const editable = event.target?.closest?.("input, textarea, [contenteditable]");
    if (!editable && page.getSelection()?.isCollapsed !== false) event.preventDefault();
  });
  // Only the host document may ask before it is left: its question is the window's close button.
  if (page.top !== page.self)
    page.addEventListener("beforeunload", (event) => event.stopImmediatePropagation(), true);
  // Addresses that never reach the network cannot be refused there.
  page.navigation?.addEventListener("navigate", (event) => {
    const to = event.destination;
    if (to && !to.sameDocument && !/^https?:/.test(to.url)) event.preventDefault();
  });
  const focus = () => say?.(JSON.stringify({ kind: "focus" } satisfies HostMessage));
  page.addEventListener("focus", focus);
  page.addEventListener("blur", focus);
}
