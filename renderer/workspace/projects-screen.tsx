/*
 * Decides what the projects area shows and connects it to its models. ProjectsScreen gets the
 * models for the bridge and gives them to ProjectsPage, which picks one view from the projects
 * store: the open project, a loading line, the first run or the list. Clicks call methods of the
 * model, the model changes its store, and the components that read it draw the next view. Failures
 * are split by place: those of an open project stand above it, those of a card in the card, the
 * rest at the top of the list or under the first run.
 */
import type { ProjectView } from "@app/shared/ipc/projects";
import type { ReactNode } from "react";
import { useModel } from "../foundation/model.ts";
import type { ScreenProps } from "../navigation/screen.ts";
import { useStore } from "../foundation/store.ts";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { ConfirmBox } from "../kit/confirm-box.tsx";
import { LoadingLine, PageTitle, Text } from "../kit/text.tsx";
import { createHealthModel, type HealthModel } from "../setup/health-model.ts";
import { noticeInScope } from "../notices/notice-record.ts";
import { Failure, RecoveryNotice } from "../notices/recovery-notice.tsx";
import { go } from "../navigation/go.ts";
import { getTasksModel, type TasksModel } from "./tasks/tasks-model.ts";
import { FirstRun, useFirstRunView } from "./projects/first-run.tsx";
import { NewProjectForm } from "./projects/new-project-form.tsx";
import { OpenProject } from "./open-project.tsx";
import { ProjectCard, RemoveProjectDialog } from "./project-card.tsx";
import { getProjectsModel, type ProjectsModel } from "./projects/projects-model.ts";
import { ofOpenProject, splitLooseProjects } from "./projects/projects-state.ts";
import { WorkFolderDialog } from "./projects/work-folder-dialog.tsx";

export function ProjectsScreen({ bridge, brand }: ScreenProps) {
  const model = useModel(() => getProjectsModel(bridge), [bridge]);
  const health = useModel(() => createHealthModel(bridge), [bridge]);
  const tasks = useModel(() => getTasksModel(bridge), [bridge]);
  const locale = brand.defaultLocale;
  // The key makes a change of project mount OpenProject anew, which is when openTab is read as its
  // starting tab; without it, the tab of the last project would be carried over. WorkFolderDialog
  // stands beside the page and not in one of its views, because both the first run and the list
  // can open it.
  return (
    <>
      <ProjectsPage
        model={model}
        health={health}
        tasks={tasks}
        locale={locale}
        renderOpen={(project) => (
          <OpenProject
            key={project.id}
            bridge={bridge}
            project={project}
            locale={locale}
            initialTab={model.store.get().openTab}
            onBack={() => model.open()}
            onCompass={() => go({ to: "laBan", fromProject: project.id })}
          />
        )}
      />
      <WorkFolderDialog model={model} onDone={() => go({ to: "projects" })} />
    </>
  );
}

export interface ProjectsPageProps {
  readonly model: ProjectsModel;
  readonly health: HealthModel;
  readonly tasks: TasksModel;
  readonly locale: string;
  /**
   * Taking the open view as a function spares the page the bridge, which it would need for nothing
   * else.
   */
  readonly renderOpen: (project: ProjectView) => ReactNode;
}

/** The open project; else the way to a first one; else all of them. */
export function ProjectsPage(props: ProjectsPageProps) {
  const { model, health, tasks, locale, renderOpen } = props;
  const t = useT();
  const { projects, openId, loaded } = useStore(model.store);
  // Only the first-run branch uses this, but a hook has to run on every render in the same order,
  // so it can't move below the early returns.
  const firstRun = useFirstRunView(model, health);
  // openId may name a project that isn't in the list, for instance while the list is still empty.
  // Then nothing is found and the page falls through to the views below.
  const open = projects.find(({ id }) => id === openId);
  // Comes before the check of loaded, so a project that is already in the store is shown without
  // waiting.
  if (open)
    return (
      <div className="project-fill" data-project-fill>
        <OpenProjectNews model={model} projectId={open.id} />
        {renderOpen(open)}
      </div>
    );
  // Has to stand before the count of projects: until the load is done an empty list says nothing,
  // and the first run would flash up for somebody who has projects.
  if (!loaded)
    return (
      <div className="main-padded">
        <LoadingLine />
      </div>
    );
  // Loose projects don't count: with two loose ones and no other, the first run is still shown.
  // They can be opened all the same, since the search above goes through all projects.
  const own = splitLooseProjects(projects).projects;
  if (own.length === 0)
    return (
      <div className="main-padded">
        <div className="page narrow-page">
          <FirstRun model={model} health={health} />
          <div className={firstRun === "loading" ? "late" : undefined}>
            <Button icon="folderOpen" onClick={() => model.openWorkFolder()}>
              {t("ui.projects.openFolder")}
            </Button>
          </div>
          <FirstRunError model={model} health={health} />
        </div>
      </div>
    );
  return <ProjectList model={model} projects={own} tasks={tasks} locale={locale} />;
}

interface ProjectListProps extends Pick<ProjectsPageProps, "model" | "tasks" | "locale"> {
  /**
   * Already without the loose ones, and never empty, as ProjectsPage shows the first run in that
   * case.
   */
  readonly projects: readonly ProjectView[];
}

function ProjectList({ model, projects, tasks, locale }: ProjectListProps) {
  const t = useT();
  const { formOpen, manage } = useStore(model.store);
  // The id in manage.confirm serves as the open flag of the dialog. When it is unset, or its
  // project has left the list, nothing is found and no dialog is drawn.
  const removing = projects.find(({ id }) => id === manage.confirm);
  // Each card gets only its own share of manage. Passing manage whole would change a prop of all
  // cards at once and defeat their memo; this way, starting to rename one changes `renaming` just
  // for that card and for one that was being renamed before. pending is the exception and reaches
  // them all.
  return (
    <div className="main-padded">
      <div className="page">
        <header className="page-head">
          <PageTitle textKey="ui.projects.title" />
          <div className="row row-wrap">
            <Button
              kind={formOpen ? "secondary" : "primary"}
              icon="add"
              onClick={() => model.showForm(true)}
            >
              {t("ui.projects.create")}
            </Button>
            <Button icon="folderOpen" onClick={() => model.openWorkFolder()}>
              {t("ui.projects.openFolder")}
            </Button>
          </div>
        </header>
        <PageError model={model} />
        {formOpen && (
          <div className="narrow-page">
            <NewProjectForm model={model} onCancel={() => model.showForm(false)} />
          </div>
        )}
        <ul className="project-list">
          {projects.map((project) => (
            <ProjectCard
              key={project.id}
              model={model}
              project={project}
              locale={locale}
              tasks={tasks}
              pending={manage.pending}
              renaming={manage.renaming === project.id}
              errorKey={manage.errors[project.id]}
              blockers={manage.blockers?.[project.id]}
            />
          ))}
        </ul>
      </div>
      {removing && <RemoveProjectDialog model={model} project={removing} />}
    </div>
  );
}

/** Its form, too, tells itself why no project was made. */
function FirstRunError({ model, health }: Pick<ProjectsPageProps, "model" | "health">) {
  const { notice, errorKey } = useStore(model.store);
  const isForm = useFirstRunView(model, health) === "form";
  // While the form is the view, an errorKey without a notice in scope is left to the form. In the
  // other stages of the first run PageError decides.
  if (isForm && !noticeInScope(notice, errorKey)) return null;
  return <PageError model={model} />;
}

/** What went wrong with the page; the form, while it is open, tells it itself. */
function PageError({ model }: { readonly model: ProjectsModel }) {
  const { formOpen, notice, errorKey } = useStore(model.store);
  // Only hides it: whatever notice or error the store still holds when the form is closed is shown
  // then.
  if (formOpen) return null;
  return (
    <Failure notice={notice} errorKey={errorKey} retry={model.load} dismiss={model.dismissNotice} />
  );
}

interface OpenProjectNewsProps {
  readonly model: ProjectsModel;
  readonly projectId: string;
}

/** What concerns the open project's secrets, and no other's. */
function OpenProjectNews({ model, projectId }: OpenProjectNewsProps) {
  const { envOffer, envMoved, notice, openId } = useStore(model.store);
  // answerEnv is called without a project id, so an offer for another project must not get through
  // here: the user would be answering it under the wrong name.
  const offer = ofOpenProject(envOffer, openId);
  const moved = ofOpenProject(envMoved, openId);
  // No errorKey is passed, only the project's id, so a general error of the page isn't taken for
  // news of this project.
  const failure = noticeInScope(notice, undefined, projectId);
  // Keeps an empty box off the page. The three don't exclude each other: an offer, a move and a
  // failure can stand here together, in that order.
  if (!offer && !moved && !failure) return null;
  return (
    <div className="project-news stack-close">
      {offer && (
        <ConfirmBox
          bodyKey="ui.projects.env.offer"
          vars={{ names: offer.names.join(", ") }}
          confirmKey="ui.projects.env.accept"
          onConfirm={() => void model.answerEnv(true)}
          onCancel={() => void model.answerEnv(false)}
        />
      )}
      {moved && <Text textKey="ui.projects.env.moved" vars={{ count: moved.names.length }} />}
      {failure && (
        <RecoveryNotice
          record={failure}
          retry={() => model.retryEnv(projectId)}
          dismiss={model.dismissNotice}
          projectId={projectId}
        />
      )}
    </div>
  );
}
