/*
 * Drives registerIpc through a map that stands in for the shell's channel registry, and checks
 * what the page is answered on home.get together with what the log says. Every ask registers the
 * channels afresh, so handlers, options and log lines don't carry over between cases. It returns
 * the answer followed by one string a log call, so a single toEqual also proves that nothing else
 * was logged.
 */
import { expect, test } from "vitest";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import type { LogFields } from "@app/shared/log";
import { registerIpc } from "./frame.ts";
import type { FrameOptions, IpcHandlers } from "./frame.ts";

type Answer = (sender: string, request: unknown) => Promise<unknown>;

/** Asks as a page would; answers also what the log says, without its details. */
async function ask(
  request: unknown,
  handler: (() => unknown) | undefined,
  options: Partial<FrameOptions<string>> & { readonly sender?: string } = {},
) {
  const lines: string[] = [];
  const line =
    (level: string) =>
    (event: string, { path }: LogFields = {}) =>
      void lines.push([level, event, path].filter(Boolean).join(" "));
  const answers = new Map<string, Answer>();
  // Without a handler the spread adds no key, which is how dispatch comes to answer
  // not_implemented. The options come last so that a case can replace observe.
  registerIpc<string>(
    { handle: (channel, answer) => void answers.set(channel, answer) },
    { ...(handler && { "home.get": handler }) } as IpcHandlers,
    {
      log: { info: line("info"), warn: line("warn"), error: line("error") },
      isTrustedSender: (sender) => sender === "page",
      observe: () => {},
      ...options,
    },
  );
  // The frame registers each channel whether or not it has a handler, so this lookup finds an
  // answer even when handler is undefined.
  const answer = await answers.get("home.get")!(options.sender ?? "page", request);
  return [answer, ...lines];
}

const refused = (code: string, more = {}) => ({ ok: false, error: { code, ...more } });
const unknown = refused("failed", { key: "errors.unknown" });
const home = { previousStartAt: "2026-12-01T08:00:00Z" };
const refuse =
  (...error: ConstructorParameters<typeof IpcHandlerError>) =>
  () => {
    throw new IpcHandlerError(...error);
  };

// The request 5 without a handler gives invalid_request, not not_implemented: validation comes
// before the handler is looked up. The refusal without a key loses its blockedBy, because errorOf
// then returns the code alone.
test.each([
  ["an answer", {}, () => home, [{ ok: true, data: home }]],
  ["a malformed request", { a: 1 }, () => home, [refused("invalid_request"), "warn ipc_invalid"]],
  ["a malformed request to nobody", 5, undefined, [refused("invalid_request"), "warn ipc_invalid"]],
  ["a service that isn't there", {}, undefined, [refused("not_implemented")]],
  ["a refusal", {}, refuse("failed", "errors.stale"), [refused("failed", { key: "errors.stale" })]],
  [
    "a refusal with its reason",
    {},
    refuse("failed", "tasks.error.notFound", { blockedBy: "a:b" }),
    [refused("failed", { key: "tasks.error.notFound", blockedBy: "a:b" })],
  ],
  [
    "a refusal without a text",
    {},
    refuse("cancelled", undefined, { blockedBy: "a:b" }),
    [refused("cancelled")],
  ],
  [
    "a failure",
    {},
    () => Promise.reject(new Error("/home/an")),
    [unknown, "error ipc_handler_failed"],
  ],
])("%s", async (_, request, handler, expected) => {
  expect(await ask(request, handler)).toEqual(expected);
});

test("a wrong answer reaches the user's page, but no developer's", async () => {
  const wrong = { previousStartAt: "yesterday" };
  expect(await ask({}, () => wrong)).toEqual([
    { ok: true, data: wrong },
    "warn ipc_response_invalid previousStartAt",
  ]);
  // In strict mode the same failed check withholds the data and logs at error level; null fails as
  // a whole, hence the path "(root)".
  expect(await ask({}, () => null, { strictResponses: true })).toEqual([
    unknown,
    "error ipc_response_invalid (root)",
  ]);
});

test("strangers are not heard, and a failing observer changes nothing", async () => {
  const seen: unknown[] = [];
  const observe = (...all: readonly unknown[]) => {
    seen.push(all);
    throw new Error("counted wrong");
  };
  expect(await ask({}, () => home, { observe, sender: "frame" })).toEqual([
    refused("forbidden"),
    "warn ipc_forbidden",
  ]);
  // The sender is checked before dispatch and observe, so a refused sender's request never gets to
  // the observer.
  expect(seen).toEqual([]);
  const answer = { ok: true, data: home };
  expect(await ask({}, () => home, { observe })).toEqual([answer, "warn ipc_observe_failed"]);
  expect(seen).toEqual([["home.get", {}, answer]]);
});
