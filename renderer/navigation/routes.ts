/*
 * Holds the list of routes, from which the `Route` type, the icons and both groups of rail entries
 * follow.
 */
import type { IconName } from "../kit/icon.tsx";

export const ROUTES = [
  "home",
  "laBan",
  "projects",
  "posting",
  "website",
  "accounts",
  "settings",
  "feedback",
] as const;

export type Route = (typeof ROUTES)[number];

/**
 * A full record: a route added above without an icon here does not compile.
 */
export const ROUTE_ICONS: Readonly<Record<Route, IconName>> = {
  home: "home",
  laBan: "compass",
  projects: "projects",
  posting: "posting",
  website: "globe",
  accounts: "accounts",
  settings: "settings",
  feedback: "feedback",
};

export interface RailItem {
  readonly route: Route;
  readonly icon: IconName;
}

/**
 * Left out of `RAIL_ITEMS`, which keeps home, laBan, posting, website and accounts.
 */
const TOOLS: readonly Route[] = ["settings", "feedback"];

const railItem = (route: Route): RailItem => ({ route, icon: ROUTE_ICONS[route] });

/** The routes of the rail. Projects are reached through the sidebar's own entries. */
export const RAIL_ITEMS: readonly RailItem[] = ROUTES.filter(
  (route) => route !== "projects" && !TOOLS.includes(route),
).map(railItem);

export const RAIL_TOOLS: readonly RailItem[] = TOOLS.map(railItem);
