/*
 * Sends three events through one bus while a page arrives late and a listener leaves, and collects
 * everything heard in a single list, so that the order between log, page and listener is checked
 * too.
 */
import { expect, test } from "vitest";
import type { AppEvent, EventSink } from "@app/shared/ipc/events";
import type { LogFields } from "@app/shared/log";
import { createEventBus } from "./event-bus.ts";

test("the page and this process hear every event; a malformed one is told to the log", () => {
  const seen: string[] = [];
  const sink: EventSink = {
    destroyed: () => false,
    send: (_channel, { seq, event }) => void seen.push(`page ${seq} ${event.kind}`),
  };
  const line =
    (level: string) =>
    (event: string, { kind, path }: LogFields = {}) =>
      void seen.push([level, event, kind, path].join(" "));
  let page: EventSink | undefined;
  const log = { info: line("info"), warn: line("warn"), error: line("error") };
  const bus = createEventBus({ page: () => page, log: () => log, strict: true });
  const stop = bus.subscribe(({ kind }) => void seen.push(`here ${kind}`));

  bus.emit({ kind: "quit" });
  // The bus asks for the page at each event, so this one is found from now on; numbering begins
  // with the first event it gets.
  page = sink;
  bus.emit({ kind: "usage" });
  stop();
  // The listener has left, but the page is still sent the malformed event, after the log has named
  // the refused field.
  bus.emit({ kind: "app_error", category: "bored" } as unknown as AppEvent);
  expect(seen).toEqual([
    "here quit",
    "page 1 usage",
    "here usage",
    "error event_invalid app_error category",
    "page 2 app_error",
  ]);
});
