import { createEventSender, isAppEvent } from "@app/shared/ipc/events";
import type { AppEvent, EventSink } from "@app/shared/ipc/events";
import { refusedAt } from "@app/shared/ipc/guard-kit";
import type { Logger } from "@app/shared/log";

export type Emit = (event: AppEvent) => void;
type EventListener = (event: AppEvent) => void;

export interface EventBus {
  /** Tells the page, then everybody in this process who listens. */
  readonly emit: Emit;
  subscribe(listener: EventListener): () => void;
}

export interface EventBusDeps {
  page(): EventSink | undefined;
  log(): Logger | undefined;
  /** A malformed event is an error in development, a warning for the user's program. */
  readonly strict: boolean;
}

export function createEventBus(deps: EventBusDeps): EventBus {
  const send = createEventSender();
  const listeners = new Set<EventListener>();

  /** The page drops what its guards refuse; unsaid, that would leave a chat running for ever. */
  function reportMalformed(event: AppEvent): void {
    const path = refusedAt(isAppEvent, event);
    if (path === null) return;
    deps.log()?.[deps.strict ? "error" : "warn"]("event_invalid", { kind: event.kind, path });
  }

  return {
    emit(event) {
      reportMalformed(event);
      send(deps.page(), event);
      for (const listener of listeners) listener(event);
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}
