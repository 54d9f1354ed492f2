/*
 * Joins the sidebar to the routes: it picks the entries that have a screen, hands over the brand's
 * pictures, and puts the AI accounts at the foot. Both ways out of the sidebar run through one
 * function, which closes the accounts and then changes the route.
 */
import type { BrandInfo } from "@app/shared/ipc/app";
import { AiRailContainer } from "../accounts/rail/ai-rail.tsx";
import { getRailAccountsModel } from "../accounts/rail/rail-model.ts";
import type { PageBridge } from "../foundation/page-bridge.ts";
import type { Screens } from "../navigation/screen.ts";
import { go } from "../navigation/go.ts";
import { RAIL_ITEMS, RAIL_TOOLS, type RailItem, type Route } from "../navigation/routes.ts";
import { SidebarContainer } from "./sidebar/sidebar.tsx";

export interface AppRailProps {
  readonly bridge: PageBridge;
  readonly brand: BrandInfo;
  readonly screens: Screens;
  readonly route: Route;
}

/** The way to every screen that exists, beside the user's work. */
export function AppRail({ bridge, brand, screens, route }: AppRailProps) {
  // An entry whose route has no screen is left out, in the list of items as in that of tools.
  const offered = (item: RailItem) => screens[item.route] !== undefined;
  /** An open list of accounts belongs to the screen that is left. */
  const leaveFor = (to: Route) => {
    // The accounts model belongs to the bridge and outlives a screen, so an open list would still
    // be open on the next one.
    getRailAccountsModel(bridge).close();
    go({ to });
  };
  return (
    <SidebarContainer
      bridge={bridge}
      navigate={leaveFor}
      route={route}
      items={RAIL_ITEMS.filter(offered)}
      tools={RAIL_TOOLS.filter(offered)}
      onRoute={leaveFor}
      logoDataUrl={brand.logoDataUrl}
      markDataUrl={brand.markDataUrl}
      foot={(collapsed) => (
        <AiRailContainer bridge={bridge} brand={brand} route={route} collapsed={collapsed} />
      )}
    />
  );
}
