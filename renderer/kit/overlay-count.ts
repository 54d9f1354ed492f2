import { useLayoutEffect } from "react";

type Listener = (count: number) => void;

let count = 0;
const listeners = new Set<Listener>();

function change(by: 1 | -1): void {
  count += by;
  for (const listener of Array.from(listeners)) listener(count);
}

/** How many dialogs are open. What the system draws over the page hides while there are any. */
export const overlayCount = {
  get: (): number => count,
  subscribe(listener: Listener): () => void {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  },
};

/** Counts one open dialog, before it is painted. */
export function useOverlay(open: boolean): void {
  useLayoutEffect(() => {
    if (!open) return;
    change(1);
    return () => change(-1);
  }, [open]);
}
