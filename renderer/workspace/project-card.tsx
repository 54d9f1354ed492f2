/*
 * Draws a project as a list item that can be opened, renamed or removed, with a line on what its
 * tasks are doing and the reason when an action failed. The card's clicks call the ProjectsModel,
 * and the outcome comes back through props such as renaming, pending, errorKey and blockers.
 * Removing takes two steps: the card asks with askRemove, and the dialog, drawn by the list and
 * not by the card, answers with confirmRemove or cancelRemove. The tasks line subscribes to the
 * tasks store by itself, so task changes don't have to pass through the card.
 */
import type { Blocker } from "@app/shared/ipc/errors";
import type { ProjectView } from "@app/shared/ipc/projects";
import { memo } from "react";
import { useStore } from "../foundation/store.ts";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { formatDateTime } from "../kit/date-time.ts";
import { Details } from "../kit/details.tsx";
import { Dialog } from "../kit/dialog.tsx";
import { Form } from "../kit/form.tsx";
import { InPlace } from "../kit/in-place.tsx";
import { useNewsInSight } from "../kit/news-in-sight.ts";
import { StateDot } from "../kit/state-dot.tsx";
import { ErrorLine, Text } from "../kit/text.tsx";
import type { TasksModel } from "./tasks/tasks-model.ts";
import { busyTaskCount, projectNeedsUser } from "./tasks/tasks-state.ts";
import type { ProjectsModel } from "./projects/projects-model.ts";
import { TitleInput, typedTitleOf } from "./projects/title-input.tsx";

export interface ProjectCardProps {
  readonly model: ProjectsModel;
  readonly project: ProjectView;
  readonly locale: string;
  /**
   * The model and not its current state: a state object in the props would change with each task
   * event and get past the memo of all cards.
   */
  readonly tasks: TasksModel;
  /** Some project is being renamed or removed. */
  readonly pending: boolean;
  /** This project's title is being edited. */
  readonly renaming: boolean;
  /**
   * Shown at the foot of the card, but only when there are no blockers; those take its place.
   */
  readonly errorKey?: string;
  /**
   * Leave it undefined when nothing holds the project: the card checks only whether it is there,
   * so an empty array would draw the box with no entries in it.
   */
  readonly blockers?: readonly Blocker[];
}

/** Drawn anew only for its own changes: there may be hundreds. */
export const ProjectCard = memo(function ProjectCard(props: ProjectCardProps) {
  const t = useT();
  const { model, project, locale, tasks, pending, renaming, errorKey, blockers } = props;
  const { id, title, createdAt, path } = project;
  const card = useNewsInSight<HTMLLIElement>(errorKey); // it opens at the card's foot
  return (
    <li ref={card} className="card project-card" data-project-card={id}>
      <div className="grow stack-tight">
        {renaming ? (
          <RenameForm model={model} project={project} pending={pending} />
        ) : (
          <h2 className="card-title" data-manage-title={id}>
            {title}
          </h2>
        )}
        <p className="project-facts caption muted">
          {t("ui.projects.createdAt", { time: formatDateTime(createdAt, locale) })}
          <ProjectTasksLine tasks={tasks} projectId={id} />
        </p>
        <Details labelKey="ui.projects.place">{path}</Details>
      </div>
      <div className="row" hidden={renaming}>
        <Button
          kind="ghost"
          size="sm"
          icon="rename"
          disabled={pending}
          data-manage-rename={id}
          onClick={() => model.startRename(id)}
        >
          {t("ui.projects.manage.rename")}
        </Button>
        <Button
          kind="ghost"
          size="sm"
          icon="remove"
          disabled={pending}
          data-manage-remove={id}
          onClick={() => model.askRemove(id)}
        >
          {t("ui.projects.manage.remove")}
        </Button>
        <Button iconAfter="next" onClick={() => model.open(id)}>
          {t("ui.projects.open")}
        </Button>
      </div>
      {blockers ? (
        <RemoveBlockers projectId={id} blockers={blockers} />
      ) : (
        <ErrorLine errorKey={errorKey} />
      )}
    </li>
  );
});

interface RenameFormProps extends Pick<ProjectCardProps, "model" | "project"> {
  /**
   * The flag is shared by the whole list: a save in one card also disables the rename and remove
   * buttons of the others, while opening a project stays possible.
   */
  readonly pending: boolean;
}

/**
 * The title is only the starting value of the field, and the typed text is read from the form on
 * submit. A redraw in between, for instance when pending changes, therefore doesn't overwrite what
 * has been typed.
 */
function RenameForm({ model, project: { id, title }, pending }: RenameFormProps) {
  const t = useT();
  return (
    <InPlace>
      <Form
        name={`rename-project-${id}`}
        className="row row-wrap"
        onSubmit={(form) => void model.saveRename(id, typedTitleOf(form))}
      >
        <TitleInput
          className="grow"
          defaultValue={title}
          aria-label={t("ui.projects.manage.rename")}
          data-manage-rename-field={id}
          onKeyDown={(event) => {
            // Other keys go on as usual, so Enter still submits the form.
            if (event.key !== "Escape") return;
            event.stopPropagation(); // it closes this, not a dialog around it
            // There is no typed text to undo in the model: it lives in the field, which goes away
            // when renaming ends, and the heading shows the unchanged title again.
            model.cancelRename();
          }}
        />
        <Button kind="primary" submit busy={pending}>
          {t("ui.tasks.renameSave")}
        </Button>
        <Button onClick={model.cancelRename}>{t("common.cancel")}</Button>
      </Form>
    </InPlace>
  );
}

export interface ProjectTasksLineProps {
  readonly tasks: TasksModel;
  readonly projectId: string;
}

/** What goes on in the project; nothing while all is quiet. */
export function ProjectTasksLine({ tasks, projectId }: ProjectTasksLineProps) {
  const t = useT();
  const state = useStore(tasks.store);
  // Both figures come from one reading of the state, so the count and the dot can't tell of
  // different moments.
  const busy = busyTaskCount(state, projectId);
  const needsUser = projectNeedsUser(state, projectId);
  // Both have to be quiet. With no busy task but one that needs the user, only the dot is drawn;
  // with two busy tasks and no need of the user, only the text with the count 2.
  if (busy === 0 && !needsUser) return null;
  return (
    <span className="row" data-project-tasks={projectId}>
      {busy > 0 && t("ui.tasks.runningCount", { count: busy })}
      {needsUser && <StateDot tone="warn" title={t("ui.tasks.needsUserShort")} />}
    </span>
  );
}

export interface RemoveBlockersProps {
  readonly projectId: string;
  /**
   * One entry for each kind, since the kind is the list key: two held posts come as a single
   * held_post with count 2, not as two entries. Each kind needs its text under projects.blocked.
   */
  readonly blockers: readonly Blocker[];
}

/** What has to be finished before the project can leave the list. */
export function RemoveBlockers({ projectId, blockers }: RemoveBlockersProps) {
  const t = useT();
  return (
    <div className="card card-error card-compact blocked" role="alert" data-blocked={projectId}>
      <p className="label strong">{t("projects.blocked.title")}</p>
      <ul>
        {blockers.map(({ kind, count }) => (
          <li key={kind} data-blocker={kind}>
            {t(`projects.blocked.${kind}`, { count })}
          </li>
        ))}
      </ul>
      <p className="caption soft">{t("projects.blocked.after")}</p>
    </div>
  );
}

export interface RemoveProjectDialogProps {
  readonly model: ProjectsModel;
  readonly project: ProjectView;
}

/**
 * `open` is constant, as the dialog is closed by no longer being drawn. Its own closing and the
 * cancel button both call cancelRemove, so the model learns of either way out; without that the
 * list would go on drawing it.
 */
export function RemoveProjectDialog({ model, project: { title } }: RemoveProjectDialogProps) {
  const t = useT();
  return (
    <Dialog open onClose={model.cancelRemove} titleKey="ui.projects.manage.remove">
      <Text textKey="ui.projects.manage.removeConfirm" vars={{ title }} />
      <div className="dialog-actions">
        <Button onClick={model.cancelRemove}>{t("common.cancel")}</Button>
        <Button kind="primary" onClick={() => void model.confirmRemove()}>
          {t("ui.projects.manage.removeYes")}
        </Button>
      </div>
    </Dialog>
  );
}
