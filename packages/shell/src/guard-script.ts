import type { HostMessage } from "./host-script.ts";

/** The little of a page's globals that the script touches. */
interface GuardedEvent {
  readonly key: string;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
  readonly target: { closest?(selector: string): unknown } | null;
  readonly destination?: { readonly url: string; readonly sameDocument: boolean };
  preventDefault(): void;
  stopImmediatePropagation(): void;
}
type Listen = (event: string, listener: (event: GuardedEvent) => void, capture?: boolean) => void;
interface GuardedPage {
  readonly self: unknown;
  readonly top: unknown;
  readonly navigation?: { readonly addEventListener: Listen };
  getSelection(): { readonly isCollapsed: boolean } | null;
  readonly addEventListener: Listen;
}

/**
 * Runs in every document of the window, in a world of its own that the page cannot see: the browser
 * must not act like a browser here. `say` tells the main process when the focus moves.
 */
export function guardScript(say: ((message: string) => void) | undefined): void {
  const page = globalThis as unknown as GuardedPage;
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
