import type { IpcAnswer } from "@app/shared/ipc/errors";

/** The one way from the page to the main process. It is there before the page's first script. */
export interface PageBridge {
  readonly contractVersion: 1;
  invoke<T = unknown>(channel: string, request: object): Promise<IpcAnswer<T>>;
  onEvent(listener: (envelope: EventEnvelope) => void): () => void;
}

export interface EventEnvelope {
  readonly v: 1;
  readonly seq: number;
  readonly at: string;
  readonly event: { readonly kind: string } & Readonly<Record<string, unknown>>;
}

declare global {
  interface Window {
    readonly orra?: PageBridge;
  }
}

export function getBridge(): PageBridge {
  if (window.orra) return window.orra;
  throw new Error("preload_missing");
}
