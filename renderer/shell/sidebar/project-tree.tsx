/*
 * Draws the projects as a tree whose branches open to show their tasks. ProjectTree sets the loose
 * projects aside, ProjectGroup draws a project's row, and ProjectTasks is mounted under it only
 * while the project is expanded. What is expanded or selected is read from TasksState, and clicks
 * go to the model, so nothing is stored here.
 */
import type { ProjectView } from "@app/shared/ipc/projects";
import { memo } from "react";
import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";
import { Icon } from "../../kit/icon.tsx";
import { StateDot } from "../../kit/state-dot.tsx";
import { splitLooseProjects } from "../../workspace/projects/projects-state.ts";
import {
  isMainTask,
  projectTasks,
  selectedTask,
  taskKey,
  type TasksState,
} from "../../workspace/tasks/tasks-state.ts";
import type { SidebarFilter } from "./sidebar-layout.ts";
import { SeeAllButton } from "./see-all-button.tsx";
import type { SidebarModel } from "./sidebar-model.ts";
import type { SidebarState } from "./sidebar-state.ts";
import { addTaskState } from "./task-creation.ts";
import { TaskRow } from "./task-row.tsx";
import { filterTasks, projectBadge, visibleTaskRows } from "./task-rows.ts";
import { PROJECT_BADGES } from "./task-state-mark.tsx";

export interface TreeProps {
  readonly model: SidebarModel;
  /**
   * Narrowed on purpose to what the rows read: the caller can keep this object the same while the
   * rest of the sidebar state changes, and memo then skips the tree.
   */
  readonly state: Pick<
    SidebarState,
    "seeAll" | "nowMs" | "creating" | "menu" | "looseError" | "looseRemove"
  >;
  readonly tasks: TasksState;
  readonly projects: readonly ProjectView[];
  readonly filter: SidebarFilter;
  /** The project on the screen. */
  readonly openId?: string;
}

export const ProjectTree = memo(function ProjectTree(props: TreeProps) {
  const t = useT();
  // LooseGroup draws the loose projects. If there are no others, the note about having no projects
  // is shown even though the list passed in is not empty.
  const { projects } = splitLooseProjects(props.projects);
  if (projects.length === 0)
    return <p className="caption muted rail-note late">{t("ui.sidebar.noProjects")}</p>;
  return (
    <div role="tree" aria-label={t("nav.projects")}>
      {projects.map((project) => (
        <ProjectGroup key={project.id} {...props} project={project} />
      ))}
    </div>
  );
});

type ProjectGroupProps = TreeProps & { readonly project: ProjectView };

function ProjectGroup({ project, ...tree }: ProjectGroupProps) {
  const t = useT();
  const { model, tasks } = tree;
  const { id, title } = project;
  const expanded = tasks.expanded.has(id);
  // The badge stands in for task rows that are out of sight; once the project is expanded, the
  // rows speak for themselves.
  const badge = expanded ? undefined : projectBadge(tasks, id);
  return (
    <div role="none" data-project-group={id}>
      <div role="treeitem" className="tree-row">
        <Button
          kind="rail"
          size="sm"
          aria-expanded={expanded}
          title={t("ui.sidebar.toggleProject", { project: title })}
          data-project-row={id}
          onClick={() => model.toggleProject(id)}
        >
          <Icon name="chevronRight" className="chevron" />
          <Icon name="projects" />
          <span className="one-line">{title}</span>
          {badge && <BadgeDot badge={badge} />}
        </Button>
      </div>
      {expanded && <ProjectTasks project={project} {...tree} />}
    </div>
  );
}

function BadgeDot({ badge }: { readonly badge: keyof typeof PROJECT_BADGES }) {
  const t = useT();
  // titleKey is taken out because it must be translated first; the remaining fields go to StateDot
  // unchanged.
  const { titleKey, ...look } = PROJECT_BADGES[badge];
  return <StateDot {...look} slot={badge} title={t(titleKey)} />;
}

function ProjectTasks({ project: { id }, model, state, tasks, filter, openId }: ProjectGroupProps) {
  const t = useT();
  const entry = projectTasks(tasks, id);
  // Decides whether adding is offered, whether it is disabled, and which text explains that. The
  // text appears both as a tooltip and as a caption, so it can be read without pointing at the
  // button.
  const add = addTaskState(tasks, id, state.creating);
  // Filtering comes before the cut, so visible.count can tell that the filter left nothing, and
  // the project's own id in seeAll lifts the cut.
  const visible = visibleTaskRows(
    filterTasks(tasks, id, entry.tasks, filter),
    state.seeAll.has(id),
  );
  // In a project that is not open this is false, which equals no task id, so no row is marked. In
  // the open one it is the selected task, or else the main task while none is selected.
  const shown = id === openId && (selectedTask(tasks, id) ?? entry.tasks.find(isMainTask))?.id;
  return (
    <div role="group" className="tree-children is-project">
      {add.offered && (
        <div role="treeitem">
          <Button
            kind="rail"
            size="sm"
            icon="add"
            className="btn-add"
            disabled={add.disabled}
            title={add.titleKey && t(add.titleKey)}
            data-add-task={id}
            onClick={() => void model.addTask(id)}
          >
            {t(add.creating ? "ui.tasks.creating" : "ui.tasks.add")}
          </Button>
          {add.titleKey && (
            <p className="caption muted rail-note" data-add-task-caption={id}>
              {t(add.titleKey)}
            </p>
          )}
        </div>
      )}
      {visible.rows.map((task) => (
        <TaskRow
          key={task.id}
          model={model}
          tasks={tasks}
          projectId={id}
          task={task}
          selected={shown === task.id}
          nowMs={state.nowMs}
          menuOpen={state.menu === taskKey(id, task.id)}
        />
      ))}
      {entry.listed && visible.count === 0 && <NoRows filter={filter} />}
      <SeeAllButton rows={visible} group={id} onClick={() => model.toggleSeeAll(id)} />
    </div>
  );
}

/**
 * Shown only after the tasks are listed, so a project still loading is not called empty.
 */
function NoRows({ filter }: { readonly filter: SidebarFilter }) {
  const t = useT();
  // With the filter on "all" the project really has no tasks to show; otherwise the filter hid
  // them. The "|| undefined" below leaves an attribute out, where false would be written as the
  // text "false".
  const all = filter === "all";
  return (
    <div
      role="treeitem"
      className="caption muted rail-note"
      data-no-tasks={all || undefined}
      data-no-match={!all || undefined}
    >
      {t(all ? "ui.sidebar.noTasks" : "ui.sidebar.noMatch")}
    </div>
  );
}
