import type { Screens } from "./foundation/screen.ts";

/** Every screen of the window. A route appears in the navigation once its screen stands here. */
export const SCREENS: Screens = {};
