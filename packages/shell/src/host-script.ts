/*
 * Carries the traffic between the main process and the document that holds a window's frames and
 * message boxes. Calls go in as source text built by `hostCall` and land on the `host` object that
 * `hostScript` puts on the page's globals; reports come back through `say` as JSON of a
 * `HostMessage`. The script keeps no list of its own: frames are found again by element id, so a
 * caller must use the same id for as long as a frame lives. `hostScript` has to run before the
 * first call is evaluated.
 */
import type { FrameState } from "./host-document.ts";
import type { Rect } from "./shell.ts";

export interface Box {
  readonly id: string;
  readonly kind: "warning" | "error";
  readonly title: string;
  readonly message: string;
  readonly detail: string;
  readonly buttons: readonly string[];
  /**
   * Index into `buttons`: that one gets the accent look and the first focus. An index outside the
   * list marks none.
   */
  readonly defaultId: number;
  readonly cancelId: number;
}

/**
 * `focus` comes from the guard script, the other kinds from `hostScript`. `button` is an index
 * into the box's `buttons`.
 */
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

/** The call as the host document is sent it. */
export function hostCall<K extends keyof HostCalls>(
  name: K,
  ...args: Parameters<HostCalls[K]>
): string {
  // JSON doubles as JavaScript source here: `hostCall("place", "a", null)` gives
  // `host.place("a",null)`. An undefined property such as `bounds` is dropped on the way, while
  // null arrives as null; `frame` relies on that difference.
  return `host.${name}(${args.map((arg) => JSON.stringify(arg)).join(",")})`;
}

/** The little of a page's globals that the script touches. */
interface HostNode {
  id: string;
  className: string;
  textContent: string;
  autofocus: boolean;
  src: string;
  readonly style: Record<string, string>;
  append(...nodes: HostNode[]): void;
  remove(): void;
  focus(): void;
  setAttribute(name: string, value: string): void;
  removeAttribute(name: string): void;
  addEventListener(event: string, listener: (event: HostEvent) => void): void;
  showModal(): void;
}
interface HostEvent {
  readonly key: string;
  readonly target: unknown;
  returnValue?: unknown;
  preventDefault(): void;
}
interface HostGlobals {
  readonly document: {
    readonly body: HostNode;
    createElement(name: string): HostNode;
    getElementById(id: string): HostNode | null;
  };
  readonly innerWidth: number;
  readonly innerHeight: number;
  readonly navigator: { readonly clipboard: { writeText(text: string): Promise<void> } };
  readonly Notification: new (
    title: string,
    options: { body: string; icon: string },
  ) => Record<"onclick" | "onshow" | "onerror", (() => void) | null>;
  addEventListener(event: string, listener: (event: HostEvent) => void): void;
  host?: HostCalls;
}

/** Runs in the host document, as its own source text: it may use nothing from outside itself. */
export function hostScript(say: (message: string) => void): void {
  const page = globalThis as unknown as HostGlobals;
  const { document } = page;
  const tell = (message: HostMessage) => say(JSON.stringify(message));
  const size = () => tell({ kind: "size", width: page.innerWidth, height: page.innerHeight });

  page.addEventListener("resize", size);
  page.addEventListener("beforeunload", (event) => {
    event.preventDefault(); // has the browser ask; the main process answers
    event.returnValue = true;
  });

  function place(frame: HostNode, bounds: Rect | null) {
    frame.style["visibility"] = bounds ? "visible" : "hidden"; // a hidden view keeps its page
    // The last position stays in the style while the frame is hidden.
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
      // Undefined leaves the frame to the style sheet, which makes it fill the window; null hides
      // it.
      if (state.bounds !== undefined) place(frame, state.bounds);
      // Set after the sandbox, because a frame's limits take effect only when it next navigates.
      // For a known frame this loads the address again, even an unchanged one.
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
        // The box takes itself away once answered, so no second answer can be clicked.
        dialog.remove();
        tell({ kind: "box", id: box.id, button });
      };
      const buttons = box.buttons.map((label, index) => {
        const button = element("button", label, index === box.defaultId ? "default" : "");
        button.autofocus = index === box.defaultId;
        button.addEventListener("click", () => answer(index));
        return button;
      });
      // Without a title the message moves up into the heading, and the null below keeps it from
      // being shown twice.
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
        // Keeps the browser from closing the dialog itself; `answer` removes it and reports
        // `cancelId`.
        event.preventDefault();
        answer(box.cancelId);
      });
      dialog.addEventListener("keydown", (event) => {
        const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
        const at = buttons.findIndex((button) => button === event.target);
        // Adding the length wraps both ways: of three buttons, left from 0 gives (0 - 1 + 3) % 3 =
        // 2, right from 2 gives 6 % 3 = 0.
        if (step && at >= 0) buttons[(at + step + buttons.length) % buttons.length]?.focus();
      });
      document.body.append(dialog);
      // Throws unless the dialog is already in the document, hence the append first.
      dialog.showModal();
    },
    notice: (id, title, body) =>
      new Promise((resolve) => {
        const notice = new page.Notification(title, { body, icon: "/icon" });
        notice.onclick = () => tell({ kind: "noticeClick", id });
        // A failure settles the promise as well; whichever comes after the first, timer included,
        // changes nothing.
        notice.onshow = notice.onerror = () => resolve();
        setTimeout(resolve, 2_000); // some desktops keep it to themselves
      }),
    copy: (text) => page.navigator.clipboard.writeText(text),
  };
  // `resize` tells only of changes, so the first size is sent by hand, when `host` is already in
  // place.
  size();
}
