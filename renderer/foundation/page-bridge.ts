/*
 * Hands out the bridge found at `window.orra`, and throws `preload_missing` without one.
 */
import type { PageBridge } from "@app/shared/ipc/page-bridge";

export type { PageBridge };

declare global {
  interface Window {
    readonly orra?: PageBridge;
  }
}

export function getBridge(): PageBridge {
  if (window.orra) return window.orra;
  throw new Error("preload_missing");
}
