import type { Route } from "./routes.ts";

/** The compass stage and its task that a post is written for. */
export interface PostingFrom {
  readonly stage: number;
  readonly task: string;
}

export type SettingsSection = "general" | "health";

/** Everywhere one can go, with what the screen there is to begin with. */
export type Destination =
  | { readonly to: "home" }
  | {
      readonly to: "laBan";
      readonly stage?: number;
      readonly review?: true;
      /** Has this project read for the compass. */
      readonly fromProject?: string;
    }
  | {
      readonly to: "projects";
      readonly project?: string;
      readonly task?: string;
      /** A first project in a folder of the person's own. */
      readonly way?: "ownWork";
    }
  | { readonly to: "posting"; readonly from?: PostingFrom }
  | { readonly to: "website" }
  | { readonly to: "accounts"; readonly reveal?: "antigravity" }
  | {
      readonly to: "settings";
      readonly section?: SettingsSection;
      readonly reveal?: "preset" | "privacy";
    }
  | { readonly to: "feedback" }
  /** A page of the guide, with its fragment; it opens outside the window. */
  | { readonly to: "guide"; readonly page: string };

type At<R extends Route> = Extract<Destination, { readonly to: R }>;

/** What one screen leaves for the screen that it opens. */
export type RouteHandoff<R extends Route = Route> = Omit<At<R>, "to">;

export const isAt = <R extends Route>(place: Destination | undefined, route: R): place is At<R> =>
  place?.to === route;
