import type { IpcChannel, IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { IpcAnswer } from "@app/shared/ipc/errors";
import type { EventEnvelope } from "@app/shared/ipc/events";

/** The one way from the page to the main process. It is there before the page's first script. */
export interface PageBridge {
  readonly contractVersion: 1;
  /** A refusal is an answer too; this never rejects for one. */
  invoke<C extends IpcChannel>(channel: C, request: IpcRequest<C>): Promise<IpcAnswer<IpcData<C>>>;
  /** Answers how to stop listening. */
  onEvent(listener: (envelope: EventEnvelope) => void): () => void;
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
