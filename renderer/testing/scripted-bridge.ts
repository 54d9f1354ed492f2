/*
 * Plays the page's side of the bridge from a table: requests are answered out of the script, and
 * events go out when a test calls emit. A request is recorded before its answer is looked up, so
 * calls also shows the ones that were refused or whose handler threw. Listeners, calls and the
 * event counter are made anew for each bridge.
 */
import type { IpcChannel, IpcData, IpcHandler, IpcRequest } from "@app/shared/ipc/channels";
import type { IpcAnswer } from "@app/shared/ipc/errors";
import type { AppEvent } from "@app/shared/ipc/events";
import brand from "../../brand/brand.json";
import messages from "../../brand/locales/vi.json";
import type { PageBridge } from "../foundation/page-bridge.ts";

/**
 * A function is run for each request and its result wrapped as a success; a ready answer goes back
 * untouched, which is how a test scripts a failure.
 */
type Scripted = { readonly [C in IpcChannel]?: IpcHandler<C> | IpcAnswer<IpcData<C>> };

export interface ScriptedBridge extends PageBridge {
  readonly calls: { readonly channel: IpcChannel; readonly request: unknown }[];
  readonly emit: (event: AppEvent) => void;
}

export const testBrand: IpcData<"app.brand"> = {
  id: brand.id,
  productName: brand.productName,
  companyName: brand.companyName,
  colors: brand.colors,
  urls: brand.urls,
  support: brand.support,
  defaultLocale: brand.defaultLocale,
  locales: brand.locales,
  logoDataUrl: null,
};

export const testMessages: Readonly<Record<string, string>> = messages;

/** A bridge that answers as told, with the real brand and texts, and refuses every other request. */
export function createScriptedBridge(script: Scripted = {}): ScriptedBridge {
  const listeners = new Set<Parameters<PageBridge["onEvent"]>[0]>();
  const calls: ScriptedBridge["calls"] = [];
  // The script is spread last, so it can replace these three defaults.
  const answers: Scripted = {
    "app.brand": () => testBrand,
    "app.locale": () => ({ locale: "vi", messages: testMessages }),
    "app.reportMissingKey": () => ({}),
    ...script,
  };
  let seq = 0;
  return {
    contractVersion: 1,
    calls,
    async invoke<C extends IpcChannel>(channel: C, request: IpcRequest<C>) {
      calls.push({ channel, request });
      const answer = answers[channel] as Scripted[C];
      // Awaiting lets a handler be plain or async. One that throws makes invoke reject; it doesn't
      // become an answer with ok: false.
      if (typeof answer === "function") return { ok: true, data: await answer(request) };
      if (answer) return answer as IpcAnswer<IpcData<C>>;
      return { ok: false, error: { code: "not_implemented" } };
    },
    onEvent(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    emit(event) {
      // Raised before delivery, so the first event carries 1.
      seq += 1;
      for (const listener of listeners)
        listener({ v: 1, seq, at: "2026-12-23T07:30:00.000Z", event });
    },
  };
}
