import type { Screens } from "./foundation/screen.ts";
import { ProjectsScreen } from "./workspace/projects/projects-screen.tsx";

/** Every screen of the window. A route appears in the navigation once its screen stands here. */
export const SCREENS: Screens = {
  projects: ProjectsScreen,
};
