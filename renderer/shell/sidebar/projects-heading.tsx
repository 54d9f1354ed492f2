/*
 * Draws the heading of the projects list in two forms: a full row with a filter popover, and a
 * single icon button for the narrow rail. Both take the running count and the needs-user flag from
 * the same totals, and both send a click to the model's `openProjectList`. Nothing is kept here:
 * the filter and the popover's open state come in as props, and changes go back through the model.
 */
import { useT } from "../../foundation/text.tsx";
import { Button, IconButton } from "../../kit/button.tsx";
import { Pill } from "../../kit/card.tsx";
import { Popover } from "../../kit/popover.tsx";
import { RadioGroup } from "../../kit/radio-group.tsx";
import { StateDot } from "../../kit/state-dot.tsx";
import { SIDEBAR_FILTERS, type SidebarFilter } from "./sidebar-layout.ts";
import type { SidebarModel } from "./sidebar-model.ts";
import type { HeadingTotals } from "./task-rows.ts";

export interface ProjectsHeadingProps {
  readonly model: SidebarModel;
  readonly totals: HeadingTotals;
  /** The list of projects is on the screen. */
  readonly listOpen: boolean;
}

interface HeadingWithFilterProps extends ProjectsHeadingProps {
  readonly filter: SidebarFilter;
  readonly filterOpen: boolean;
}

/**
 * The pill hangs on `running > 0` and not on `running` alone, since React would print a bare 0.
 * The filter button turns from ghost to primary for a filter other than "all", so a narrowed list
 * can be told even with the popover closed. A choice goes to `model.setFilter`, which closes the
 * popover as well.
 */
export function ProjectsHeading({
  model,
  totals: { running, needsUser },
  listOpen,
  filter,
  filterOpen,
}: HeadingWithFilterProps) {
  const t = useT();
  // Names both the icon button and the radio group that it opens.
  const label = t("ui.sidebar.filter");
  return (
    <div className="rail-heading" data-sidebar-heading>
      <Button
        kind="ghost"
        size="sm"
        className="is-plain rail-heading-link"
        aria-current={listOpen ? "page" : undefined}
        data-rail-heading="projects"
        onClick={model.openProjectList}
      >
        {t("nav.projects")}
      </Button>
      {running > 0 && (
        <span data-heading-badge>
          <Pill tone="selected">{t("ui.tasks.railBadge", { count: running })}</Pill>
        </span>
      )}
      {needsUser && <NeedsUserDot small />}
      <span className="push">
        <Popover
          open={filterOpen}
          onOpenChange={model.setFilterOpen}
          side="bottom"
          trigger={
            <IconButton
              icon="filter"
              size="sm"
              kind={filter === "all" ? "ghost" : "primary"}
              aria-label={label}
              data-sidebar-filter
            />
          }
        >
          <RadioGroup
            name="sidebar-filter"
            label={label}
            options={SIDEBAR_FILTERS.map((value) => ({
              value,
              label: t(`ui.sidebar.filter.${value}`),
            }))}
            value={filter}
            onChange={model.setFilter}
          />
        </Popover>
      </span>
    </div>
  );
}

/**
 * Both headings mount this on a condition, so its text is looked up when the dot is drawn.
 */
function NeedsUserDot({ small }: { readonly small?: boolean }) {
  const title = useT()("ui.tasks.needsUserShort");
  return <StateDot tone="warn" small={small} slot="headingNeedsUser" title={title} />;
}

/** The same for the narrow rail, where the tasks themselves have no room. */
export function ProjectsHeadingButton({
  model,
  totals: { running, needsUser },
  listOpen,
}: ProjectsHeadingProps) {
  const t = useT();
  const label = t("nav.projects");
  // With 3 running, these words go into the titles, while the pill has room for the number 3. At 0
  // they are used nowhere.
  const badge = t("ui.tasks.railBadge", { count: running });
  return (
    <span className="corner" data-sidebar-heading>
      <IconButton
        icon="projects"
        aria-label={label}
        title={running > 0 ? `${label}: ${badge}` : label}
        pressed={listOpen}
        aria-current={listOpen ? "page" : undefined}
        data-rail-heading="projects"
        onClick={model.openProjectList}
      />
      {running > 0 && (
        <span data-heading-badge title={badge}>
          <Pill tone="selected">{running}</Pill>
        </span>
      )}
      {needsUser && <NeedsUserDot />}
    </span>
  );
}
