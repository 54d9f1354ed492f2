import { useInsertionEffect, useRef } from "react";

/** Names, on a popover's content, the element that holds its trigger. */
const OPENED_BY = "data-opened-by";

export const openedBy = (triggerId: string) => ({ [OPENED_BY]: triggerId });

/** The element that holds the trigger of the popover in which this one stands. */
export function triggerHolderOf(element: Element | null): HTMLElement | null {
  const id = element?.closest(`[${OPENED_BY}]`)?.getAttribute(OPENED_BY);
  return id ? document.getElementById(id) : null;
}

/** The control inside the element that holds a popover's trigger. */
export function triggerIn(holder: Element | null): HTMLElement | null | undefined {
  return holder?.querySelector<HTMLElement>("button, [tabindex]");
}

/**
 * Where the focus goes when a dialog closes: back to what had it. When that was an entry of a menu
 * that has closed since, to what opened the menu.
 */
export function useFocusReturn(open: boolean): () => HTMLElement | true {
  const before = useRef<Element | null>(null);
  // Before anything in the dialog takes the focus.
  useInsertionEffect(() => {
    if (open) before.current = document.activeElement;
  }, [open]);
  return () => {
    if (before.current?.checkVisibility()) return true;
    return triggerIn(triggerHolderOf(before.current)) ?? true;
  };
}
