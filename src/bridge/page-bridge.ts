import { isIpcChannel } from "@app/shared/ipc/channels";
import type { IpcChannel, IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { IpcAnswer } from "@app/shared/ipc/errors";
import { EVENTS_CHANNEL, isEventEnvelope } from "@app/shared/ipc/events";
import type { EventEnvelope } from "@app/shared/ipc/events";
import type { PageBridge } from "@app/shared/ipc/page-bridge";
import type { ShellPort } from "@app/shell/shell";

interface Subscription {
  readonly listener: (envelope: EventEnvelope) => void;
}

/** Refuses channels that don't exist and events that aren't sound; all else is the main process's. */
export function createBridge(port: ShellPort): PageBridge {
  const subscriptions = new Set<Subscription>();
  port.onMessage((channel, payload) => {
    if (channel !== EVENTS_CHANNEL || !isEventEnvelope(payload)) return;
    // Who subscribes because of an event hears from the next one on; who ends then hears no more.
    for (const subscription of Array.from(subscriptions))
      if (subscriptions.has(subscription)) tell(subscription, payload);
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

/** One part of the page that fails must not keep the event from the others. */
function tell({ listener }: Subscription, envelope: EventEnvelope): void {
  try {
    listener(envelope);
  } catch (error) {
    reportError(error);
  }
}
