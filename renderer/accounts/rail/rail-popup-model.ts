import type { ProviderId } from "@app/shared/runs/run-events";
import type { PageBridge } from "../../foundation/page-bridge.ts";

/** Where the lower left corner of a popup stands, in pixels of the window. */
export interface RailAnchor {
  readonly left: number;
  readonly bottom: number;
}

export interface RailPopupOptions {
  readonly anchor?: RailAnchor;
  /** The route on which it was opened: it shows on no other. */
  readonly route?: string;
}

export interface RailPopupState extends RailPopupOptions {
  readonly provider: ProviderId;
  /** Opened by a press: it stays when the focus goes elsewhere. */
  readonly pinned: boolean;
}

const RAIL_HOVER_OPEN_MS = 150;
const RAIL_HOVER_CLOSE_MS = 300;
/** Marks what belongs to the rail's AI part, its popups included. */
const RAIL_AI = "[data-rail-ai]";

/** Opens a provider's accounts for the pointer, the focus or a press, and closes them when it goes. */
export function railPopup(
  bridge: PageBridge,
  shown: () => RailPopupState | undefined,
  change: (part: { readonly popup: RailPopupState | undefined; errorKey?: undefined }) => void,
) {
  let hover: ReturnType<typeof setTimeout> | undefined;
  const cancelHover = () => clearTimeout(hover);

  function close(): void {
    clearTimeout(hover);
    change({ popup: undefined });
  }

  function openFor(provider: ProviderId, pinned: boolean, options: RailPopupOptions = {}): void {
    clearTimeout(hover);
    void bridge.invoke("accounts.usage.refresh", { provider });
    change({ popup: { provider, pinned, ...options }, errorKey: undefined });
  }

  return {
    cancelHover,
    actions: {
      openFor,
      close,
      pointerEnter(provider: ProviderId, options?: RailPopupOptions): void {
        clearTimeout(hover);
        if (shown()?.provider === provider) return;
        hover = setTimeout(() => openFor(provider, false, options), RAIL_HOVER_OPEN_MS);
      },
      pointerEnterPopup: cancelHover,
      pointerLeave(): void {
        clearTimeout(hover);
        if (shown()) hover = setTimeout(() => change({ popup: undefined }), RAIL_HOVER_CLOSE_MS);
      },

      focusLeave(to: Element | null): void {
        const popup = shown();
        if (popup && !popup.pinned && !to?.closest(RAIL_AI)) close();
      },
    },

    attach(page: Document): () => void {
      const onKey = ({ key }: KeyboardEvent) => {
        if (key === "Escape" && shown()) close();
      };
      const onPress = ({ target }: MouseEvent) => {
        if (shown() && !(target as Element).closest(RAIL_AI)) close();
      };
      page.addEventListener("keydown", onKey);
      page.addEventListener("mousedown", onPress);
      return () => {
        cancelHover();
        page.removeEventListener("keydown", onKey);
        page.removeEventListener("mousedown", onPress);
      };
    },
  };
}
