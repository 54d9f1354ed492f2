import type { UpdateEvent } from "@app/shared/ipc/events";
import { attachOnce, modelFor } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore } from "../../foundation/store.ts";
import { getQuitConfirmModel } from "../quit/quit-confirm-model.ts";

export interface UpdateBannerState {
  /** The version that runs. */
  readonly current: string;
  /** The version that waits for a restart. */
  readonly version?: string;
  /** The version that the system did not let in. */
  readonly blocked?: string;
  /** Looking for updates keeps failing. */
  readonly cannot?: true;
  readonly downloadUrl?: string;
  readonly hidden: boolean;
  readonly restarting: boolean;
  readonly failed: boolean;
}

export type UpdateBannerModel = ReturnType<typeof createUpdateBannerModel>;

export const getUpdateBannerModel = (bridge: PageBridge): UpdateBannerModel =>
  modelFor(bridge, "update-banner", () => createUpdateBannerModel(bridge));

function newsOf(event: UpdateEvent): Partial<UpdateBannerState> {
  if ("ready" in event) return { version: event.ready };
  if ("blocked" in event) return { blocked: event.blocked };
  return { cannot: event.cannot || undefined };
}

export function createUpdateBannerModel(bridge: PageBridge) {
  const store = createStore<UpdateBannerState>({
    current: "",
    hidden: false,
    restarting: false,
    failed: false,
  });
  const change = (part: Partial<UpdateBannerState>) => store.set((s) => ({ ...s, ...part }));

  async function restartNow(): Promise<void> {
    const answer = await bridge.invoke("app.restartToUpdate", {});
    if (!answer.ok) change({ restarting: false, failed: true });
  }

  return {
    store,
    async load(): Promise<void> {
      const [update, info, brand] = await Promise.all([
        bridge.invoke("app.updateState", {}),
        bridge.invoke("app.info", {}),
        bridge.invoke("app.brand", {}),
      ]);
      const { ready, blocked, cannot } = update.ok ? update.data : {};
      const downloadUrl = brand.ok ? brand.data.urls["download"] : undefined;
      change({
        ...(info.ok && { current: info.data.version }),
        ...(downloadUrl && { downloadUrl }),
        ...(ready !== undefined && { version: ready }),
        ...(blocked !== undefined && { blocked }),
        ...(cannot && { cannot }),
      });
    },
    attach: attachOnce(() =>
      bridge.onEvent(({ event }) => {
        if (event.kind === "update") change(newsOf(event));
      }),
    ),
    async restart(): Promise<void> {
      const { version, restarting } = store.get();
      if (version === undefined || restarting) return;
      change({ restarting: true, failed: false });
      await getQuitConfirmModel(bridge).ask("update", {
        proceed: () => void restartNow(),
        cancel: () => change({ restarting: false }),
      });
    },
    async download(): Promise<void> {
      const { downloadUrl: url } = store.get();
      if (url) await bridge.invoke("app.openExternal", { url });
    },
    later: () => change({ hidden: true }),
  };
}
