/*
 * Answers the preview calls with a fixed address and works out how wide the preview pane may be.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import type { World } from "../world.ts";

const PREVIEW_URL = "http://127.0.0.1:4173";
const PANE_MIN = 360;
const DIVIDER = 6;
const CHAT_MIN = 420;

export function previewAnswers({ emitSoon }: World): Handlers<"preview"> {
  return {
    "preview.available": () => ({ available: true }),
    "preview.start"({ projectId }) {
      // The address goes out twice: in this event and in the answer.
      emitSoon({ kind: "preview", projectId, state: "ready", url: PREVIEW_URL });
      return { url: PREVIEW_URL };
    },
    "preview.stop": () => ({}),
    "preview.pane.show"({ width, sidebarPx = 280 }) {
      // Without a window the page counts as endless, so only the minimum applies.
      const page = globalThis.window?.innerWidth ?? Number.POSITIVE_INFINITY;
      // A page of 1280 with a sidebar of 280 leaves 1280 - 280 - 6 - 420 = 574. A wish of 800 is
      // then cut to 574, and one of 200 raised to 360. Below 360 of room the answer is narrow.
      const room = page - sidebarPx - DIVIDER - CHAT_MIN;
      if (room < PANE_MIN) return { width: PANE_MIN, narrow: true };
      return { width: Math.min(Math.max(width, PANE_MIN), room), narrow: false };
    },
    "preview.pane.hide": () => ({}),
    "preview.pane.reload": () => ({}),
  };
}
