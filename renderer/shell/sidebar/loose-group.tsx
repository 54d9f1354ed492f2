/*
 * Draws the quick tasks as one flat tree, with the add button on top and the see-all button at the
 * end. Each row comes with its own project, and that project's id serves as the row's key and
 * decides whether the selection, the menu or the removal question belongs to it.
 */
import { memo } from "react";
import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";
import { ErrorLine } from "../../kit/text.tsx";
import { taskKey } from "../../workspace/tasks/tasks-state.ts";
import type { TreeProps } from "./project-tree.tsx";
import { SeeAllButton } from "./see-all-button.tsx";
import { LOOSE_CREATING_KEY, LOOSE_GROUP_KEY } from "./sidebar-state.ts";
import { TaskRow } from "./task-row.tsx";
import { looseTaskRows, visibleLooseRows } from "./task-rows.ts";

/** The quick tasks, which belong to no project. */
export const LooseGroup = memo(function LooseGroup(props: TreeProps) {
  // A row is selected when its project is the open one and its task is the chosen one. While no
  // task is chosen, the row's own task counts as chosen.
  const { model, state, tasks, projects, filter, openId } = props;
  const t = useT();
  const seeAll = state.seeAll.has(LOOSE_GROUP_KEY);
  // The filter comes first and the cut second, so the see-all button deals only with rows that
  // pass the filter.
  const visible = visibleLooseRows(looseTaskRows(tasks, projects, filter), seeAll);
  // One creation at a time holds for the whole sidebar: any key in state.creating disables the
  // button, but only this one changes its label.
  const creating = state.creating === LOOSE_CREATING_KEY;
  return (
    <div data-loose-group>
      <p className="rail-heading">{t("ui.loose.heading")}</p>
      <div role="tree" aria-label={t("ui.loose.heading")} className="tree-children">
        <div role="treeitem">
          <Button
            kind="rail"
            size="sm"
            icon="add"
            className="btn-add"
            disabled={state.creating !== undefined}
            data-add-loose
            onClick={() => void model.addLoose()}
          >
            {t(creating ? "ui.tasks.creating" : "ui.loose.add")}
          </Button>
          <ErrorLine errorKey={state.looseError} />
        </div>
        {visible.rows.map(({ project: { id }, task }) => (
          <TaskRow
            key={id}
            model={model}
            tasks={tasks}
            projectId={id}
            task={task}
            selected={id === openId && (tasks.selected.get(id) ?? task.id) === task.id}
            nowMs={state.nowMs}
            menuOpen={state.menu === taskKey(id, task.id)}
            loose
            removal={state.looseRemove?.projectId === id ? state.looseRemove : undefined}
          />
        ))}
        <SeeAllButton
          rows={visible}
          group="loose"
          onClick={() => model.toggleSeeAll(LOOSE_GROUP_KEY)}
        />
      </div>
    </div>
  );
});
