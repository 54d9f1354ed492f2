/*
 * Draws one project: a head with crumbs, tabs and an optional button, and under it either the chat
 * of the selected task or the save points. OpenProject holds the chosen tab as its own state and
 * hands it, with its setter, to ProjectHead, so head and body follow one value. The task comes
 * from the tasks store, and a change there redraws the view. While no task is selected, the chat
 * tab shows the store's error or a loading line instead.
 */
import type { ProjectView } from "@app/shared/ipc/projects";
import { useState, type ReactNode } from "react";
import { useModel } from "../foundation/model.ts";
import type { PageBridge } from "../foundation/page-bridge.ts";
import { useStore } from "../foundation/store.ts";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { Icon, type IconName } from "../kit/icon.tsx";
import { Tabs } from "../kit/tabs.tsx";
import { ErrorLine, LoadingLine } from "../kit/text.tsx";
import { useIsOffered } from "../navigation/screen.ts";
import { TaskChat } from "./chat/chat-view.tsx";
import { getTasksModel } from "./tasks/tasks-model.ts";
import { selectedTask, taskTitle } from "./tasks/tasks-state.ts";
import { getSavePointsModel } from "./save-points/save-points-model.ts";
import { SavePointsTab } from "./save-points/save-points-tab.tsx";

/**
 * The order here is the order of the tabs in the head. A new entry widens ProjectTab, so TAB_ICONS
 * no longer compiles until it has an icon for it; the head also looks for its label under
 * ui.project.tab.
 */
export const PROJECT_TABS = ["chat", "savePoints"] as const;
export type ProjectTab = (typeof PROJECT_TABS)[number];

const TAB_ICONS: Readonly<Record<ProjectTab, IconName>> = {
  chat: "chat",
  savePoints: "savePoints",
};

export interface OpenProjectProps {
  readonly bridge: PageBridge;
  readonly project: ProjectView;
  readonly locale: string;
  /**
   * Only the starting value of the tab state: a later change of this prop doesn't move the tab
   * while the view stays mounted.
   */
  readonly initialTab?: ProjectTab;
  readonly onBack: () => void;
  readonly onCompass: () => void;
}

/** One project on the screen: the chat of its chosen task, and its save points. */
export function OpenProject({ bridge, project, locale, initialTab, ...ways }: OpenProjectProps) {
  const t = useT();
  const [tab, setTab] = useState<ProjectTab>(initialTab ?? "chat");
  const tasks = useStore(getTasksModel(bridge).store);
  const task = selectedTask(tasks, project.id);
  // Without a task, task?.title is undefined and not "", so this is false and title stays
  // undefined. A loose project whose task has an empty title gets the text for a new one; in other
  // cases taskTitle decides.
  const untitledLoose = project.loose && task?.title === "";
  const title = untitledLoose ? t("ui.loose.newTitle") : task && taskTitle(task, t);
  return (
    <div className="project" data-project-view>
      <section className="project-main">
        <ProjectHead project={project} taskTitle={title} tab={tab} onTab={setTab} {...ways} />
        {task?.prep && (
          <p className="project-line" data-task-prep={task.prep}>
            {t(`ui.tasks.prepLine.${task.prep}`)}
          </p>
        )}
        {tab === "savePoints" && (
          <SavePoints bridge={bridge} projectId={project.id} locale={locale} />
        )}
        {tab === "chat" && task && (
          <TaskChat
            key={task.id}
            bridge={bridge}
            projectId={project.id}
            taskId={task.id}
            locale={locale}
          />
        )}
        {tab === "chat" && !task && (
          <div className="save-points">
            {tasks.errorKey ? <ErrorLine errorKey={tasks.errorKey} /> : <LoadingLine />}
          </div>
        )}
      </section>
    </div>
  );
}

/**
 * onBack and onCompass get here through the rest object `ways` in OpenProject, which passes on
 * whatever it doesn't take out by name.
 */
interface ProjectHeadProps extends Pick<OpenProjectProps, "project" | "onBack" | "onCompass"> {
  /**
   * When this is missing or empty, the crumb is left out together with the chevron before it.
   */
  readonly taskTitle?: string;
  readonly tab: ProjectTab;
  readonly onTab: (tab: ProjectTab) => void;
}

function ProjectHead({
  project,
  taskTitle: task,
  tab,
  onTab,
  onBack,
  onCompass,
}: ProjectHeadProps) {
  const t = useT();
  // An offered screen isn't enough for the button: loose projects and those with a templateId
  // don't get it either.
  const hasCompass = useIsOffered("laBan");
  return (
    <header className="project-head">
      <div className="crumbs">
        {!project.loose && (
          <>
            <Button kind="ghost" size="sm" icon="back" className="is-plain" onClick={onBack}>
              {t("ui.project.back")}
            </Button>
            <Icon name="chevronRight" />
            <Crumb data-project-title title={project.title}>
              {project.title}
            </Crumb>
            {task && <Icon name="chevronRight" />}
          </>
        )}
        {task && (
          <Crumb data-task-title title={task} strong>
            {task}
          </Crumb>
        )}
      </div>
      <Tabs
        className="project-tabs"
        label={t("ui.project.tabs")}
        options={PROJECT_TABS.map((value) => ({
          value,
          label: t(`ui.project.tab.${value}`),
          icon: TAB_ICONS[value],
        }))}
        value={tab}
        onChange={onTab}
      />
      <div className="project-actions">
        {hasCompass && !project.loose && !project.templateId && (
          <Button kind="ghost" size="sm" onClick={onCompass}>
            {t("ui.project.toLaBan")}
          </Button>
        )}
      </div>
    </header>
  );
}

interface CrumbProps {
  readonly title: string;
  readonly strong?: boolean;
  readonly children: ReactNode;
  /**
   * Either true or absent. Crumb spreads it onto the span along with the title, which is how the
   * mark gets into the DOM.
   */
  readonly "data-project-title"?: true;
  readonly "data-task-title"?: true;
}

/** A name in the head: cut when there is no room, and then whole under the pointer. */
function Crumb({ strong, children, ...rest }: CrumbProps) {
  return (
    <span className={`crumb one-line ${strong ? "strong" : "soft"}`} {...rest}>
      {children}
    </span>
  );
}

interface SavePointsProps {
  readonly bridge: PageBridge;
  readonly projectId: string;
  readonly locale: string;
}

/** Loads them whenever the tab is opened: each AI run adds some. */
function SavePoints({ bridge, projectId, locale }: SavePointsProps) {
  // OpenProject draws this component only on its own tab, so going to the chat unmounts it and
  // coming back mounts it anew.
  const model = useModel(() => getSavePointsModel(bridge, projectId), [bridge, projectId]);
  return <SavePointsTab model={model} locale={locale} />;
}
