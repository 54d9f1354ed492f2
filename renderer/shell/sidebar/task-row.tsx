/*
 * Draws one task of the sidebar with its menu and, while a quick task is being removed, the
 * question or the error beneath it. The row keeps no state of its own: clicks go to the model, and
 * what is open or asked comes back through the props. Which entries the menu has depends on
 * whether the task is a quick one, the main one or another.
 */
import type { TaskView } from "@app/shared/ipc/tasks";
import { useT } from "../../foundation/text.tsx";
import { Button, IconButton } from "../../kit/button.tsx";
import { ConfirmBox } from "../../kit/confirm-box.tsx";
import type { IconName } from "../../kit/icon.tsx";
import { Popover } from "../../kit/popover.tsx";
import { ErrorLine } from "../../kit/text.tsx";
import {
  isMainTask,
  taskKey,
  taskTitle,
  type TasksState,
} from "../../workspace/tasks/tasks-state.ts";
import type { SidebarModel } from "./sidebar-model.ts";
import type { SidebarState } from "./sidebar-state.ts";
import { taskRowState } from "./task-rows.ts";
import { TaskStateMark } from "./task-state-mark.tsx";

export interface TaskRowProps {
  readonly model: SidebarModel;
  /**
   * The whole state, not just this task, because the mark also depends on what is unseen or
   * waiting for the user.
   */
  readonly tasks: TasksState;
  readonly projectId: string;
  readonly task: TaskView;
  readonly selected: boolean;
  /**
   * Handed in rather than read from the clock here, so equal props draw an equal age.
   */
  readonly nowMs: number;
  /** The row's menu is open. */
  readonly menuOpen: boolean;
  /** A quick task: a project of its own, that may become a real one. */
  readonly loose?: boolean;
  /** The question whether to remove this quick task. */
  readonly removal?: SidebarState["looseRemove"];
}

/**
 * An error in removal takes the place of the question. Trying again therefore goes through the
 * menu's remove entry, not through this box.
 */
export function TaskRow({
  model,
  tasks,
  projectId,
  task,
  selected,
  nowMs,
  menuOpen,
  loose = false,
  removal,
}: TaskRowProps) {
  const t = useT();
  // Names the project as well as the task, because the model holds a single open menu for all
  // rows.
  const key = taskKey(projectId, task.id);
  // Only a quick task without a title gets the text for new ones; in all other cases taskTitle
  // decides.
  const title = loose && !task.title ? t("ui.loose.newTitle") : taskTitle(task, t);
  return (
    <div role="treeitem" data-task-id={task.id} data-loose-row={loose ? projectId : undefined}>
      <div className="tree-row task-row">
        <Button
          kind="rail"
          size="sm"
          selected={selected}
          aria-current={selected ? "true" : undefined}
          title={title}
          data-task-row={task.id}
          data-loose-task={loose ? projectId : undefined}
          onClick={() => model.openTask(projectId, task.id)}
        >
          <span className="one-line">{title}</span>
          <span className="task-slot" data-task-slot>
            <TaskStateMark state={taskRowState(tasks, projectId, task)} task={task} nowMs={nowMs} />
          </span>
        </Button>
        <Popover
          open={menuOpen}
          onOpenChange={(open) => model.setMenu(open ? key : undefined)}
          side="bottom"
          triggerClassName="task-menu"
          trigger={<IconButton icon="more" size="sm" aria-label={t("ui.tasks.menu")} />}
        >
          <TaskMenu model={model} projectId={projectId} task={task} loose={loose} />
        </Popover>
      </div>
      {removal &&
        (removal.errorKey ? (
          <ErrorLine errorKey={removal.errorKey} />
        ) : (
          <ConfirmBox
            bodyKey="ui.loose.removeConfirm"
            confirmKey="ui.loose.removeYes"
            danger
            onConfirm={() => void model.confirmRemoveLoose()}
            onCancel={model.cancelRemoveLoose}
          />
        ))}
    </div>
  );
}

interface Entry {
  /**
   * Also serves as the React key, so two entries of one menu can't share it.
   */
  readonly labelKey: string;
  readonly icon: IconName;
  readonly run: () => void;
  readonly looseAction?: string;
}

/**
 * Here loose is required, since TaskRow has already put false where it was left out.
 */
type TaskMenuProps = Pick<TaskRowProps, "model" | "projectId" | "task"> & {
  readonly loose: boolean;
};

function TaskMenu({ model, projectId, task, loose }: TaskMenuProps) {
  const t = useT();
  const entries: Entry[] = [
    {
      labelKey: "ui.tasks.rename",
      icon: "rename",
      // Opening the dialog clears the open menu in the same change, so the entry needn't close it.
      run: () => model.openRename(projectId, task),
      looseAction: "rename",
    },
  ];
  // Asked before isMainTask, because the task of a quick project can be its main one and would
  // then get no further entries. The main task of a real project keeps rename alone.
  if (loose)
    entries.push(
      {
        labelKey: "ui.loose.promote",
        icon: "add",
        run: () => model.openPromote(projectId, task),
        looseAction: "promote",
      },
      {
        labelKey: "ui.loose.adopt",
        icon: "add",
        run: () => model.openAdopt(projectId, task),
        looseAction: "adopt",
      },
      {
        labelKey: "ui.loose.remove",
        icon: "remove",
        // Removes nothing yet: it brings up the question on the row. It takes the project's id, as
        // a quick task is a project of its own.
        run: () => model.askRemoveLoose(projectId),
        looseAction: "remove",
      },
    );
  else if (!isMainTask(task))
    entries.push({
      labelKey: "ui.tasks.close",
      icon: "remove",
      run: () => model.openClose(projectId, task),
    });

  return (
    <div className="menu task-entries">
      {entries.map(({ labelKey, icon, run, looseAction }) => (
        <Button
          key={labelKey}
          kind="rail"
          size="sm"
          icon={icon}
          data-loose-action={loose ? looseAction : undefined}
          onClick={run}
        >
          {t(labelKey)}
        </Button>
      ))}
    </div>
  );
}
