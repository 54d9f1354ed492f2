import type { PostingFrom, SettingsSection } from "./destination.ts";
import { go, leftFor, onGo, take } from "./go.ts";
import type { Route } from "./routes.ts";

// Short names for what is often asked for. Each only says `go` or `take`.

export const openAccounts = () => go({ to: "accounts" });
export const openHealth = () => go({ to: "settings", section: "health" });
export const openFeedback = () => go({ to: "feedback" });
export const openGuide = (page: string) => go({ to: "guide", page });
export const openLabanStage = (stage: number) => go({ to: "laBan", stage });
export const openLabanReview = () => go({ to: "laBan", review: true });

export const takeLabanStage = () => take("laBan", "stage");
export const takeLabanReview = () => take("laBan", "review") === true;
export const takeProjectHandoff = () => take("laBan", "fromProject");
export const takeOwnWorkHandoff = () => take("projects", "way") === "ownWork";
export const takeSettingsSection = (): SettingsSection | undefined => take("settings", "section");

/** Not taken away: the post is for this task until the person leaves the screen. */
export function postingHandoff(): { readonly from: PostingFrom } | undefined {
  const from = leftFor("posting")?.from;
  return from && { from };
}

export const routeHooks = {
  add: (hook: (route: Route) => void) => onGo(({ to }) => to !== "guide" && hook(to)),
};
