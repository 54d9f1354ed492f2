/*
 * Keeps whether the counts are sent and, while it is open, the preview of them. Screens get the
 * model through `getSignalsModel`, which looks it up by bridge. The methods wait for the bridge's
 * answer before they write, except that closing the preview needs no call.
 */
import { ipcErrorKey } from "../foundation/ipc-error-key.ts";
import { attachOnce, modelFor } from "../foundation/model.ts";
import type { PageBridge } from "../foundation/page-bridge.ts";
import { createStore } from "../foundation/store.ts";

export interface SignalsState {
  readonly enabled: boolean;
  /** What would be sent today, while it is shown. */
  readonly preview?: string;
  readonly errorKey?: string;
}

export type SignalsModel = ReturnType<typeof createSignalsModel>;

export const getSignalsModel = (bridge: PageBridge): SignalsModel =>
  modelFor(bridge, "signals", () => createSignalsModel(bridge));

/** The anonymous counts: whether they are sent, and what they say. */
export function createSignalsModel(bridge: PageBridge) {
  // Taken as on until `load` has a good answer.
  const store = createStore<SignalsState>({ enabled: true });
  const change = (part: Partial<SignalsState>) => store.set((state) => ({ ...state, ...part }));
  return {
    store,
    async load(): Promise<void> {
      const answer = await bridge.invoke("signals.state", {});
      if (answer.ok) change(answer.data);
    },
    attach: attachOnce(() => {}),
    async setEnabled(enabled: boolean): Promise<void> {
      const answer = await bridge.invoke("signals.setEnabled", { enabled });
      // Sets the whole state instead of merging, which drops an open preview and an old error. The
      // value is the one the bridge reports, not the one asked for.
      if (answer.ok) store.set({ enabled: answer.data.enabled });
      else change({ errorKey: ipcErrorKey(answer.error) });
    },
    async togglePreview(): Promise<void> {
      // Tested against undefined, so that a preview with empty text can be closed as well.
      if (store.get().preview !== undefined) return change({ preview: undefined });
      const answer = await bridge.invoke("signals.preview", {});
      if (answer.ok) change({ preview: answer.data.text, errorKey: undefined });
      else change({ errorKey: ipcErrorKey(answer.error) });
    },
  };
}
