import type { IpcChannel, IpcData, IpcRequest } from "./channels.ts";
import type { IpcAnswer } from "./errors.ts";
import type { EventEnvelope } from "./events.ts";

/** The one way from the page to the main process. It is there before the page's first script. */
export interface PageBridge {
  readonly contractVersion: 1;
  /** A refusal is an answer too; this never rejects for one. */
  invoke<C extends IpcChannel>(channel: C, request: IpcRequest<C>): Promise<IpcAnswer<IpcData<C>>>;
  /** Answers how to stop listening. */
  onEvent(listener: (envelope: EventEnvelope) => void): () => void;
}
