/*
 * Draws the sidebar in its wide form: a toolbar, the ways to the screens, and a scrolling part
 * with the quick tasks and the project tree. The parts receive the same RailProps and report
 * clicks to the model or to onRoute. The scrolling part passes on a narrowed state, so that its
 * memoized groups can skip renders caused by other sidebar changes.
 */
import { useMemo } from "react";
import { useT } from "../../foundation/text.tsx";
import { Button, IconButton } from "../../kit/button.tsx";
import { ErrorLine } from "../../kit/text.tsx";
import { PALETTE_SHORTCUT_LABEL } from "./command-palette.tsx";
import { LooseGroup } from "./loose-group.tsx";
import { canGoBack, canGoForward } from "./nav-history.ts";
import { ProjectTree, type TreeProps } from "./project-tree.tsx";
import { ProjectsHeading } from "./projects-heading.tsx";
import { RailToolButton } from "./rail-tool-button.tsx";
import type { RailProps } from "./sidebar.tsx";
import { headingTotals } from "./task-rows.ts";

/** The wide rail: the ways to every screen, and all work that is under way. */
export function ExpandedRail(props: RailProps) {
  // The label of an item is the text "nav." plus its route, so a new route needs such a text in
  // the messages.
  const t = useT();
  const { model, route, items, onRoute, foot, logoDataUrl, tasks, listOpen } = props;
  return (
    <nav className="rail" aria-label={t("nav.label")} data-sidebar="expanded">
      <div className="rail-brand" data-drag-area="rail">
        {logoDataUrl && <img src={logoDataUrl} alt={t("ui.brand.logoAlt")} draggable={false} />}
      </div>
      <RailToolbar {...props} />
      <div className="rail-nav">
        {items.map(({ route: to, icon }) => (
          <Button
            key={to}
            kind="rail"
            icon={icon}
            aria-current={to === route ? "page" : undefined}
            data-rail-item={to}
            onClick={() => onRoute(to)}
          >
            {t(`nav.${to}`)}
          </Button>
        ))}
        <Button
          kind="rail"
          icon="projects"
          className="btn-outline"
          selected={listOpen}
          data-manage-projects
          onClick={model.openProjectList}
        >
          {t("ui.sidebar.manageProjects")}
        </Button>
        <ErrorLine errorKey={tasks.errorKey} />
      </div>
      <Work {...props} />
      {foot && <div className="rail-foot">{typeof foot === "function" ? foot(false) : foot}</div>}
    </nav>
  );
}

/**
 * Back and forward are disabled by the place in the history: with three entries and index 0, only
 * forward can be used.
 */
function RailToolbar({ model, state, route, tools = [], onRoute }: RailProps) {
  const t = useT();
  // Used twice: alone as the button's accessible name, and with the shortcut behind it as the
  // tooltip.
  const search = t("ui.sidebar.search");
  return (
    <div className="rail-tools" data-sidebar-toolbar>
      <IconButton
        icon="panelLeft"
        size="sm"
        aria-label={t("ui.sidebar.collapse")}
        aria-expanded
        data-sidebar-collapse
        onClick={model.toggleCollapsed}
      />
      <IconButton
        icon="back"
        size="sm"
        aria-label={t("ui.sidebar.back")}
        disabled={!canGoBack(state.history)}
        data-sidebar-back
        onClick={model.back}
      />
      <IconButton
        icon="forward"
        size="sm"
        aria-label={t("ui.sidebar.forward")}
        disabled={!canGoForward(state.history)}
        data-sidebar-forward
        onClick={model.forward}
      />
      <IconButton
        icon="search"
        size="sm"
        aria-label={search}
        title={`${search} (${PALETTE_SHORTCUT_LABEL})`}
        data-sidebar-search
        onClick={model.openPalette}
      />
      <span className="push" />
      {tools.map((item) => (
        <RailToolButton key={item.route} item={item} current={route} onRoute={onRoute} size="sm" />
      ))}
    </div>
  );
}

/** Quick tasks and projects. What is typed in a dialog above them draws none of them again. */
function Work({ model, state, tasks, projects, filter, openId, listOpen }: RailProps) {
  const { seeAll, nowMs, creating, menu, looseError, looseRemove } = state;
  // The whole state is replaced when the palette, the history or the filter menu changes. Picking
  // these fields into a memoized object keeps its identity through such changes, and LooseGroup
  // and ProjectTree compare by identity. A field added here must also go into the dependency list,
  // or the groups would keep showing its old value.
  const groups = useMemo(
    () => ({ seeAll, nowMs, creating, menu, looseError, looseRemove }),
    [seeAll, nowMs, creating, menu, looseError, looseRemove],
  );
  // This object is new on each render, which does no harm: it is spread into props, and memo
  // compares those one by one.
  const tree: TreeProps = { model, state: groups, tasks, projects, filter, openId };
  return (
    <div className="rail-scroll" data-sidebar-scroll>
      <LooseGroup {...tree} />
      <ProjectsHeading
        model={model}
        totals={headingTotals(tasks)}
        listOpen={listOpen}
        filter={filter}
        filterOpen={state.filterOpen}
      />
      <ProjectTree {...tree} />
    </div>
  );
}
