import type { UnreadableFileView } from "@app/shared/ipc/app";
import { attachOnce, modelFor } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore } from "../../foundation/store.ts";

export interface UnreadableBannerState {
  readonly files: readonly UnreadableFileView[];
  readonly details: boolean;
}

export type UnreadableBannerModel = ReturnType<typeof createUnreadableBannerModel>;

export const getUnreadableBannerModel = (bridge: PageBridge): UnreadableBannerModel =>
  modelFor(bridge, "unreadable-banner", () => createUnreadableBannerModel(bridge));

export function createUnreadableBannerModel(bridge: PageBridge) {
  const store = createStore<UnreadableBannerState>({ files: [], details: false });
  const change = (part: Partial<UnreadableBannerState>) => store.set((s) => ({ ...s, ...part }));

  async function load(): Promise<void> {
    const answer = await bridge.invoke("app.unreadable", {});
    if (answer.ok) change({ files: answer.data.files });
  }

  return {
    store,
    load,
    attach: attachOnce(() =>
      bridge.onEvent(({ event }) => {
        if (event.kind === "unreadable") void load();
      }),
    ),
    toggleDetails: () => change({ details: !store.get().details }),
    /** The folder of that file, or of the first one. */
    async openFolder(id = store.get().files[0]?.id): Promise<void> {
      if (id !== undefined) await bridge.invoke("app.openUnreadableFolder", { id });
    },
  };
}
