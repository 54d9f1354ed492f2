import type { BrandInfo } from "@app/shared/ipc/app";
import type { PageBridge } from "../foundation/page-bridge.ts";
import type { Screens } from "../foundation/screen.ts";
import { useStore } from "../foundation/store.ts";
import { useT } from "../foundation/text.tsx";
import { Button, IconButton } from "../kit/button.tsx";
import { classNames } from "../kit/class-names.ts";
import type { Navigate } from "./route-handoff.ts";
import { RAIL_ITEMS, RAIL_TOOLS, type RailItem, type Route } from "./routes.ts";
import { getSidebarLayout } from "./sidebar-layout.ts";

export interface AppRailProps {
  readonly bridge: PageBridge;
  readonly brand: BrandInfo;
  readonly screens: Screens;
  readonly route: Route;
  readonly navigate: Navigate;
}

/** The way to every screen that exists, in one of two widths. */
export function AppRail({ bridge, brand, screens, route, navigate }: AppRailProps) {
  const t = useT();
  const layout = getSidebarLayout(bridge);
  const { collapsed } = useStore(layout.store);
  const mark = (collapsed && brand.markDataUrl) || brand.logoDataUrl;
  const offered = (item: RailItem) => screens[item.route] !== undefined;
  const collapse = t(collapsed ? "ui.sidebar.expand" : "ui.sidebar.collapse");

  const iconItem = ({ route: to, icon }: RailItem) => (
    <IconButton
      key={to}
      icon={icon}
      size={collapsed ? "md" : "sm"}
      aria-label={t(`nav.${to}`)}
      aria-current={to === route ? "page" : undefined}
      data-rail-item={to}
      onClick={() => navigate(to)}
    />
  );

  return (
    <nav
      className={classNames("rail", collapsed && "rail-collapsed")}
      aria-label={t("nav.label")}
      data-sidebar={collapsed ? "collapsed" : "expanded"}
    >
      <div className="rail-brand" data-drag-area="rail">
        {mark && <img src={mark} alt={t("ui.brand.logoAlt")} draggable={false} data-rail-mark />}
      </div>
      <div className="rail-tools" data-sidebar-toolbar>
        <IconButton
          icon="panelLeft"
          size={collapsed ? "md" : "sm"}
          aria-label={collapse}
          aria-expanded={!collapsed}
          data-sidebar-collapse
          onClick={layout.toggleCollapsed}
        />
        {!collapsed && <span className="push" />}
        {!collapsed && RAIL_TOOLS.filter(offered).map(iconItem)}
      </div>
      <div className="rail-nav">
        {RAIL_ITEMS.filter(offered).map((item) =>
          collapsed ? (
            iconItem(item)
          ) : (
            <Button
              key={item.route}
              kind="rail"
              icon={item.icon}
              aria-current={item.route === route ? "page" : undefined}
              data-rail-item={item.route}
              onClick={() => navigate(item.route)}
            >
              {t(`nav.${item.route}`)}
            </Button>
          ),
        )}
        {screens.projects && (
          <ProjectsEntry
            collapsed={collapsed}
            selected={route === "projects"}
            onClick={() => navigate("projects")}
          />
        )}
        {collapsed && RAIL_TOOLS.filter(offered).map(iconItem)}
      </div>
    </nav>
  );
}

interface ProjectsEntryProps {
  readonly collapsed: boolean;
  readonly selected: boolean;
  readonly onClick: () => void;
}

function ProjectsEntry({ collapsed, ...look }: ProjectsEntryProps) {
  const label = useT()("ui.sidebar.manageProjects");
  const shared = { ...look, icon: "projects", className: "btn-outline" } as const;
  return collapsed ? (
    <IconButton {...shared} aria-label={label} data-manage-projects />
  ) : (
    <Button {...shared} kind="rail" data-manage-projects>
      {label}
    </Button>
  );
}
