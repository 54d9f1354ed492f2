/*
 * Checks both bridges between a page and the main process against a fake port. The fake keeps what
 * a bridge sends in `sent`, and `say` plays a message from the other side to whatever listeners
 * the bridge has registered. The tests then compare what went out and what the page's listeners
 * heard with what the bridge should let through.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { IpcChannel } from "@app/shared/ipc/channels";
import { createFileViewBridge } from "./file-view-bridge.ts";
import { createBridge } from "./page-bridge.ts";

function port() {
  const sent: unknown[] = [];
  const listeners: ((channel: string, payload: unknown) => void)[] = [];
  return {
    sent,
    say: (channel: string, payload: unknown) =>
      listeners.forEach((listener) => listener(channel, payload)),
    request: async (channel: string, payload: unknown) => {
      sent.push([channel, payload]);
      return "answered";
    },
    onMessage: (listener: (channel: string, payload: unknown) => void) =>
      void listeners.push(listener),
  };
}

test("only channels that exist leave the page", async () => {
  const main = port();
  const bridge = createBridge(main);
  expect(await bridge.invoke("app.info", {})).toBe("answered");
  // "toString" would pass a careless lookup in a plain object, since every object inherits it; 5
  // isn't even text.
  for (const name of ["app.informant", "toString", 5])
    expect(await bridge.invoke(name as IpcChannel, {})).toEqual({
      ok: false,
      error: { code: "invalid_request" },
    });
  expect(main.sent).toEqual([["app.info", {}]]);
  expect(Object.isFrozen(bridge)).toBe(true);
});

test("each subscription hears sound events in order, until it ends", () => {
  const main = port();
  const bridge = createBridge(main);
  const heard: unknown[] = [];
  const listen = (name: string) => bridge.onEvent(({ seq }) => heard.push(name + seq));
  const stop = listen("a");
  listen("b");
  const at = "2026-12-01T08:00:00.000Z";
  const envelope = (seq: number, event: object = { kind: "quit" }) => ({ v: 1, seq, at, event });
  main.say("events", envelope(1));
  // Events 2 to 4 must be dropped: an unknown kind, a field too many, and a sound event on the
  // wrong channel.
  main.say("events", envelope(2, { kind: "party" }));
  main.say("events", envelope(3, { kind: "quit", why: "extra" }));
  main.say("news", envelope(4));
  stop();
  // Ending twice does no harm and leaves the other subscription alone.
  stop();
  main.say("events", envelope(5));
  expect(heard).toEqual(["a1", "b1", "b5"]);
});

test("a listener that fails, ends or starts others keeps the event from nobody", () => {
  const failures: unknown[] = [];
  vi.stubGlobal("reportError", (error: unknown) => failures.push(error));
  onTestFinished(() => void vi.unstubAllGlobals());
  const main = port();
  const bridge = createBridge(main);
  const heard: string[] = [];
  const failure = new Error("a screen failed");
  // On event 1 this ends the second listener before its turn and adds a late one, which isn't
  // heard yet. On event 2 it adds another, so only the first late one reports, after "last 2".
  bridge.onEvent(() => {
    stop();
    bridge.onEvent(({ seq }) => heard.push(`late ${seq}`));
    throw failure;
  });
  const stop = bridge.onEvent(({ seq }) => heard.push(`ended ${seq}`));
  bridge.onEvent(({ seq }) => heard.push(`last ${seq}`));
  const envelope = { v: 1, at: "2026-12-01T08:00:00.000Z", event: { kind: "quit" } };
  main.say("events", { ...envelope, seq: 1 });
  main.say("events", { ...envelope, seq: 2 });
  expect(heard).toEqual(["last 1", "last 2", "late 2"]);
  expect(failures).toEqual([failure, failure]);
});

test("the viewer gets one file, its own texts, and can only say how it went", () => {
  const main = port();
  const viewer = createFileViewBridge(main);
  const files: unknown[] = [];
  viewer.onFile((file) => files.push(file));
  viewer.onFile(() => files.push("second listener"));
  const bytes = new Uint8Array([1, 2]);
  // Just the first label is kept: the second isn't text, and the third has a foreign prefix.
  const labels = { "ui.files.slide.next": "Sau", "ui.files.n": 1, "errors.unknown": "Lỗi" };
  const file = { ext: "docx", bytes, labels };
  main.say("events", file);
  main.say("file-view:file", file);
  main.say("file-view:file", file);
  // Changing the sender's bytes afterwards must not reach the copy that the viewer got.
  bytes[0] = 9;
  expect(files).toEqual([
    { ext: "docx", bytes: new Uint8Array([1, 2]), labels: { "ui.files.slide.next": "Sau" } },
  ]);
  viewer.ready();
  // Only the exact word "ok" counts as success.
  for (const result of ["ok", "OK", true]) viewer.done(result);
  expect(main.sent).toEqual([
    ["file-view:ready", undefined],
    ["file-view:done", "ok"],
    ["file-view:done", "damaged"],
    ["file-view:done", "damaged"],
  ]);
});
