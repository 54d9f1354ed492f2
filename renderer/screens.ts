import { AccountsScreen } from "./accounts/accounts-screen.tsx";
import { FeedbackScreen } from "./feedback/feedback-screen.tsx";
import type { Screens } from "./navigation/screen.ts";
import { SettingsScreen } from "./settings/settings-screen.tsx";
import { ProjectsScreen } from "./workspace/projects-screen.tsx";

/** Every screen of the window. A route appears in the navigation once its screen stands here. */
export const SCREENS: Screens = {
  projects: ProjectsScreen,
  accounts: AccountsScreen,
  settings: SettingsScreen,
  feedback: FeedbackScreen,
};
