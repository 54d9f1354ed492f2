/*
 * Draws the sidebar as a narrow column of icon buttons, with the projects heading and its totals
 * below them. It holds no state: clicks go to the model or to onRoute, and new props bring the
 * result back. Screens and tools both use RailToolButton with the route as key, so a route may
 * occur just once in each list.
 */
import { useT } from "../../foundation/text.tsx";
import { IconButton } from "../../kit/button.tsx";
import { ProjectsHeadingButton } from "./projects-heading.tsx";
import { RailToolButton } from "./rail-tool-button.tsx";
import type { RailProps } from "./sidebar.tsx";
import { headingTotals } from "./task-rows.ts";

/** The narrow rail: ways only, no tasks. */
export function CollapsedRail({
  model,
  route,
  items,
  tools = [],
  onRoute,
  foot,
  markDataUrl,
  tasks,
  listOpen,
}: RailProps) {
  // Icon buttons have no visible words, so their names must come from these texts. A foot given as
  // a function is called with true here and with false in the wide rail, which lets one foot suit
  // both widths.
  const t = useT();
  return (
    <nav className="rail rail-collapsed" aria-label={t("nav.label")} data-sidebar="collapsed">
      <div className="rail-brand" data-drag-area="rail">
        {markDataUrl && (
          <img src={markDataUrl} alt={t("ui.brand.logoAlt")} draggable={false} data-rail-mark />
        )}
      </div>
      <div className="rail-nav">
        <IconButton
          icon="panelLeft"
          aria-label={t("ui.sidebar.expand")}
          aria-expanded={false}
          data-sidebar-collapse
          onClick={model.toggleCollapsed}
        />
        {items.map((item) => (
          <RailToolButton key={item.route} item={item} current={route} onRoute={onRoute} />
        ))}
        <IconButton
          icon="projects"
          className="btn-outline"
          aria-label={t("ui.sidebar.manageProjects")}
          selected={listOpen}
          data-manage-projects
          onClick={model.openProjectList}
        />
        {tools.map((item) => (
          <RailToolButton key={item.route} item={item} current={route} onRoute={onRoute} />
        ))}
      </div>
      <div className="rail-scroll" data-sidebar-scroll>
        <ProjectsHeadingButton model={model} totals={headingTotals(tasks)} listOpen={listOpen} />
      </div>
      {foot && <div className="rail-foot">{typeof foot === "function" ? foot(true) : foot}</div>}
    </nav>
  );
}
