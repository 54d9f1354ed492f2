/** The development server runs this before the page, whose window has no main process. */
import { createFakeBridge, type FakeBridge } from "./fake-bridge.ts";
import type { FakeBridgeSeed } from "./seed.ts";
import { REAL_MESSAGES } from "./worlds/brand.ts";
import { WORLDS } from "./worlds/worlds.ts";

function worldOf(address: URLSearchParams): FakeBridgeSeed {
  const name = address.get("world");
  if (name === null) return {};
  const world = new Map(Object.entries(WORLDS)).get(name);
  if (!world) throw new Error(`No world "${name}". There are: ${Object.keys(WORLDS).join(", ")}`);
  const english = address.get("lang") === "en";
  return { ...world.seed(), ...(english && { locale: "en", messages: REAL_MESSAGES.en }) };
}

declare global {
  interface Window {
    /** To send events and refusals from the browser's console. */
    bridge?: FakeBridge;
  }
}

if (!window.orra) {
  window.bridge = createFakeBridge(worldOf(new URLSearchParams(location.search)));
  Object.assign(window, { orra: window.bridge });
}
