import { isIpcChannel } from "@app/shared/ipc/channels";
import type { IpcChannel, IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { IpcAnswer } from "@app/shared/ipc/errors";
import { EVENTS_CHANNEL, isEventEnvelope } from "@app/shared/ipc/events";
import type { EventEnvelope } from "@app/shared/ipc/events";
import type { ShellPort } from "./shell-port.ts";

/** All that the page knows of the main process. */
export interface PageBridge {
  readonly contractVersion: 1;
  invoke<C extends IpcChannel>(channel: C, request: IpcRequest<C>): Promise<IpcAnswer<IpcData<C>>>;
  /** Answers how to end this subscription. */
  onEvent(listener: (envelope: EventEnvelope) => void): () => void;
}

interface Subscription {
  readonly listener: (envelope: EventEnvelope) => void;
}

/** Refuses channels that don't exist and events that aren't sound; all else is the main process's. */
export function createBridge(port: ShellPort): PageBridge {
  const subscriptions = new Set<Subscription>();
  port.onMessage((channel, payload) => {
    if (channel !== EVENTS_CHANNEL || !isEventEnvelope(payload)) return;
    for (const { listener } of subscriptions) listener(payload);
  });
  return Object.freeze<PageBridge>({
    contractVersion: 1,
    invoke: <C extends IpcChannel>(channel: C, request: IpcRequest<C>) =>
      isIpcChannel(channel)
        ? (port.request(channel, request) as Promise<IpcAnswer<IpcData<C>>>)
        : Promise.resolve({ ok: false, error: { code: "invalid_request" } } as const),
    onEvent(listener) {
      const subscription = { listener };
      subscriptions.add(subscription);
      return () => void subscriptions.delete(subscription);
    },
  });
}
