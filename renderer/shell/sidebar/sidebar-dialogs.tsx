/*
 * Draws the sidebar's dialog about a task, chosen by the `kind` of the dialog state. The state
 * holds ids, so titles are looked up in the current tasks at each render. Buttons and forms call
 * the model, and the outcome comes back through the dialog state as `pending`, an error key or
 * another kind. Rename and promote share one title form; the others lay out their own body and
 * actions.
 */
import type { ProjectView } from "@app/shared/ipc/projects";
import type { TaskView } from "@app/shared/ipc/tasks";
import type { ReactNode } from "react";
import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";
import { Dialog } from "../../kit/dialog.tsx";
import { Field, Form } from "../../kit/form.tsx";
import { RadioGroup } from "../../kit/radio-group.tsx";
import { ErrorLine, Text } from "../../kit/text.tsx";
import { splitLooseProjects } from "../../workspace/projects/projects-state.ts";
import { TitleInput, typedTitleOf } from "../../workspace/projects/title-input.tsx";
import {
  projectTasks,
  taskTitle,
  type TaskRef,
  type TasksState,
} from "../../workspace/tasks/tasks-state.ts";
import type { SidebarModel } from "./sidebar-model.ts";
import type { SidebarDialog, SidebarDialogOf } from "./sidebar-state.ts";

interface DialogsProps {
  readonly model: SidebarModel;
  readonly tasks: TasksState;
  readonly projects: readonly ProjectView[];
}

/**
 * Ties a view to one kind, so that it can read that kind's own fields, such as `unmerged` or
 * `target`, without a check.
 */
type DialogViewProps<K extends SidebarDialog["kind"]> = DialogsProps & {
  readonly dialog: SidebarDialogOf<K>;
};

/** The one dialog about a task that is open. */
export function TaskDialog({
  dialog,
  ...props
}: DialogsProps & { readonly dialog: SidebarDialog }) {
  // Each case narrows `dialog` to the variant its view takes. There is no default, so a kind added
  // to `SidebarDialog` draws nothing until it has a case here.
  switch (dialog.kind) {
    case "rename":
      return <RenameTaskDialog {...props} dialog={dialog} />;
    case "promote":
      return <PromoteLooseDialog {...props} dialog={dialog} />;
    case "adopt":
      return <AdoptLooseDialog {...props} dialog={dialog} />;
    case "close":
      return <CloseTaskDialog {...props} dialog={dialog} />;
    case "kept":
      return <KeptTaskDialog {...props} dialog={dialog} />;
  }
}

/**
 * Undefined when the list does not hold the task, for example after it was removed while the
 * dialog was open. The callers then fill in an empty title.
 */
const taskOf = (tasks: TasksState, { projectId, taskId }: TaskRef): TaskView | undefined =>
  projectTasks(tasks, projectId).tasks.find(({ id }) => id === taskId);

interface TitleFormProps {
  readonly name: string;
  readonly labelKey: string;
  readonly submitKey: string;
  readonly title: string;
  /**
   * Asks for just these two fields, so the state of a rename and that of a promote both fit.
   */
  readonly dialog: { readonly pending?: boolean; readonly errorKey?: string };
  readonly onSubmit: (title: string) => Promise<void>;
  readonly onCancel: () => void;
}

/** One name to type, with what it was filled in. */
function TitleForm(props: TitleFormProps) {
  const t = useT();
  const { name, labelKey, submitKey, title, dialog, onSubmit, onCancel } = props;
  // The input keeps its own text: `defaultValue` fills it once, and a later change of `title` does
  // not overwrite what is being typed. The text is read from the form on submit. The promise is
  // dropped here because a failure shows up as `dialog.errorKey`.
  return (
    <Form name={name} onSubmit={(form) => void onSubmit(typedTitleOf(form))}>
      <Field labelKey={labelKey} errorKey={dialog.errorKey}>
        <TitleInput defaultValue={title} />
      </Field>
      <div className="dialog-actions">
        <Button onClick={onCancel}>{t("common.cancel")}</Button>
        <Button kind="primary" submit busy={dialog.pending}>
          {t(submitKey)}
        </Button>
      </div>
    </Form>
  );
}

/**
 * Starts from the raw title, so a task without one gets an empty field and not the words that
 * stand in for it elsewhere.
 */
function RenameTaskDialog({ model, tasks, dialog }: DialogViewProps<"rename">) {
  return (
    <Dialog open onClose={model.closeDialog} titleKey="ui.tasks.renameTitle">
      <TitleForm
        name="rename-task"
        labelKey="ui.tasks.renameLabel"
        submitKey="ui.tasks.renameSave"
        title={taskOf(tasks, dialog)?.title ?? ""}
        dialog={dialog}
        onSubmit={model.submitRename}
        onCancel={model.closeDialog}
      />
    </Dialog>
  );
}

function PromoteLooseDialog({ model, tasks, dialog }: DialogViewProps<"promote">) {
  const t = useT();
  const task = taskOf(tasks, dialog);
  // Three cases: a task with a title offers it through `taskTitle`, one without offers the text of
  // "ui.loose.newTitle", and a task that is not found gives undefined, which becomes an empty
  // field below.
  const title = task && (task.title ? taskTitle(task, t) : t("ui.loose.newTitle"));
  return (
    <Dialog open onClose={model.closeDialog} titleKey="ui.loose.promoteTitle">
      <TitleForm
        name="promote-loose"
        labelKey="ui.loose.promoteField"
        submitKey="ui.loose.promoteYes"
        title={title ?? ""}
        dialog={dialog}
        onSubmit={model.submitPromote}
        onCancel={model.closeDialog}
      />
    </Dialog>
  );
}

function AdoptLooseDialog({ model, projects, dialog }: DialogViewProps<"adopt">) {
  const t = useT();
  // Until a project is chosen `target` is "", which selects no option and keeps the confirm button
  // disabled through `!target`.
  const { target = "", pending, errorKey, reasonKey } = dialog;
  // Quick tasks are projects too, flagged as loose, so the list is split first and its `projects`
  // part is what is offered.
  const targets = splitLooseProjects(projects).projects;
  // Without a project to choose, a text takes the place of the options and the main button leads
  // to the promote dialog, so the user is not left with a button that stays disabled.
  const none = targets.length === 0;
  return (
    <Dialog open onClose={model.closeDialog} titleKey="ui.loose.adoptTitle">
      <div className="stack">
        <Text textKey="ui.loose.adoptBody" />
        {none ? (
          <Text textKey="ui.loose.adoptNone" />
        ) : (
          <RadioGroup
            name="adopt-target"
            label={t("ui.loose.adoptTitle")}
            className="adopt-targets"
            options={targets.map(({ id, title }) => ({ value: id, label: title }))}
            value={target}
            onChange={model.chooseAdoptTarget}
            disabled={pending}
          />
        )}
        <ErrorLine errorKey={errorKey} />
        <ErrorLine errorKey={reasonKey} />
      </div>
      <div className="dialog-actions">
        <Button onClick={model.closeDialog}>{t("common.cancel")}</Button>
        {none ? (
          <Button kind="primary" data-loose-action="promote" onClick={model.adoptToPromote}>
            {t("ui.loose.promote")}
          </Button>
        ) : (
          <Button
            kind="primary"
            disabled={!target}
            busy={pending}
            onClick={() => void model.submitAdopt()}
          >
            {t("ui.loose.adoptYes")}
          </Button>
        )}
      </div>
    </Dialog>
  );
}

/**
 * The `unmerged` flag steers the whole view: it adds the warning, turns the button to danger,
 * changes its words and is handed to `confirmClose` as the consent to discard. A close that starts
 * with false therefore needs another click once the flag has become true.
 */
function CloseTaskDialog({ model, dialog }: DialogViewProps<"close">) {
  const t = useT();
  const { unmerged, pending, errorKey } = dialog;
  return (
    <Dialog open onClose={model.closeDialog} titleKey="ui.tasks.close">
      <div className="stack-close">
        <Text textKey="ui.tasks.closeConfirm" />
        {unmerged && <p className="attention">{t("ui.tasks.closeUnmerged")}</p>}
        <ErrorLine errorKey={errorKey} />
      </div>
      <div className="dialog-actions">
        <Button onClick={model.closeDialog}>{t("ui.tasks.closeKeep")}</Button>
        <Button
          kind={unmerged ? "danger" : "primary"}
          busy={pending}
          onClick={() => void model.confirmClose(unmerged)}
        >
          {t(unmerged ? "ui.tasks.closeDiscard" : "ui.tasks.close")}
        </Button>
      </div>
    </Dialog>
  );
}

function KeptTaskDialog({ model, dialog }: DialogViewProps<"kept">) {
  const t = useT();
  // Each of the three may be missing and is drawn on its own. A folder with `kept` set to "kept"
  // but no branch gives the folder's block and the text of "ui.tasks.keptReason.kept".
  const { folder, branch, kept } = dialog;
  return (
    <Dialog open onClose={model.closeDialog} titleKey="ui.tasks.close">
      <div className="stack">
        {folder && (
          <Kept data-task-kept line="ui.tasks.closeKept">
            <p className="mono" data-task-kept-folder>
              {folder}
            </p>
          </Kept>
        )}
        {branch && (
          <Kept data-task-kept-branch-line line="ui.tasks.closeKeptBranch">
            <p className="mono" data-task-kept-branch>
              {branch}
            </p>
          </Kept>
        )}
        {kept && (
          <p className="caption soft" data-task-kept-reason={kept}>
            {t(`ui.tasks.keptReason.${kept}`)}
          </p>
        )}
      </div>
      <div className="dialog-actions">
        <Button kind="primary" onClick={model.closeDialog}>
          {t("common.ok")}
        </Button>
      </div>
    </Dialog>
  );
}

/**
 * The two markers are written in JSX without a value, which passes `true`. They are spread onto
 * the line's paragraph and not onto the wrapper around it.
 */
interface KeptProps {
  readonly line: string;
  readonly children: ReactNode;
  readonly "data-task-kept"?: true;
  readonly "data-task-kept-branch-line"?: true;
}

/** What stayed, and where it is. */
function Kept({ line, children, ...data }: KeptProps) {
  const t = useT();
  return (
    <div className="stack-tight">
      <p {...data}>{t(line)}</p>
      {children}
    </div>
  );
}
