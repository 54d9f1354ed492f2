/*
 * Holds the state of the user's projects and the actions that change it. One store is shared
 * through a context with three groups of actions, for templates, work folders and cards, whose
 * methods are spread into the model beside its own. Actions ask the service over the bridge and
 * write the answer into the store, which the views read. Opening a project also updates a small
 * second store for screens that need only the open id.
 */
import type { ProjectView } from "@app/shared/ipc/projects";
import { ipcErrorKey } from "../../foundation/ipc-error-key.ts";
import { modelFor } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore, type Store } from "../../foundation/store.ts";
import { createRepeatCounter, noticeFromIpcError } from "../../notices/notice-record.ts";
import { takeOwnWorkHandoff } from "../../navigation/ways.ts";
import { projectCards } from "./project-cards.ts";
import {
  appendProject,
  keepKnown,
  replaceProject,
  type ProjectsContext,
} from "./projects-context.ts";
import {
  INITIAL_PROJECTS_STATE,
  ofOpenProject,
  type FirstRunStep,
  type ProjectsState,
} from "./projects-state.ts";
import { templateCreation } from "./template-creation.ts";
import { workFolderFlow } from "./work-folder-flow.ts";

/**
 * Marks notices that come from loading, so a later good load takes away its own notice and leaves
 * others standing.
 */
const LOAD_OP = "projects.load";

export type LooseAnswer = { readonly project: ProjectView } | { readonly errorKey: string };

export type ProjectsModel = ReturnType<typeof createProjectsModel>;

/** The page's one model of the user's projects. */
export const getProjectsModel = (bridge: PageBridge): ProjectsModel =>
  modelFor(bridge, "projects", () => createProjectsModel(bridge));

export interface OpenProjectState {
  readonly projectId?: string;
}

/** The project that is open in the projects screen, for screens that name it but need nothing else. */
export const getOpenProjectStore = (bridge: PageBridge): Store<OpenProjectState> =>
  modelFor(bridge, "projects:open", () => createStore<OpenProjectState>({}));

export function createProjectsModel(bridge: PageBridge) {
  const store = createStore(INITIAL_PROJECTS_STATE);
  // The merge is shallow: a nested part such as manage is replaced whole, so callers must pass it
  // complete.
  const change = (part: Partial<ProjectsState>) => store.set((state) => ({ ...state, ...part }));
  const repeats = createRepeatCounter();

  // Opening closes the form and clears its error. Own work counts as found once a project is
  // opened; a call without an id only closes and leaves ownWork as it was.
  const open: ProjectsContext["open"] = (projectId, tab) => {
    change({
      envMoved: ofOpenProject(store.get().envMoved, projectId), // said once: it goes with its project
      openId: projectId,
      openTab: tab,
      formOpen: false,
      errorKey: undefined,
      ...(projectId !== undefined && { ownWork: false }),
    });
    // The small store is kept in step only here, so openId has to be changed through open; setting
    // it with change alone would leave that store behind.
    getOpenProjectStore(bridge).set({ projectId });
  };

  const context: ProjectsContext = {
    bridge,
    store,
    change,
    open,
    openAdded(project, tab) {
      change({ projects: appendProject(store.get().projects, project) });
      open(project.id, tab);
    },
    async refreshList(otherwise) {
      const answer = await bridge.invoke("projects.list", {});
      // The list is read after the await, so the fallback works on the projects as they are now
      // and not as they were when the request went out.
      const { projects } = store.get();
      change({
        projects: answer.ok ? keepKnown(projects, answer.data.projects) : otherwise(projects),
      });
    },
  };

  /** Moves the values of a project's `.env` files into the secure store, or remembers the no. */
  const importEnv = async (projectId: string, accept: boolean): Promise<void> => {
    // The project id is part of the name, so a success for one project does not clear the notice
    // of another.
    const op = `projects.env:${projectId}`;
    const answer = await bridge.invoke("projects.importEnv", { projectId, accept });
    if (!answer.ok)
      return change({ notice: noticeFromIpcError(repeats, op, answer.error, projectId) });
    repeats.succeeded(op);
    if (store.get().notice?.op === op) change({ notice: undefined });
    // Only a yes moves anything, so only a yes reports names.
    if (accept) change({ envMoved: { projectId, names: answer.data.moved } });
  };

  return {
    store,
    ...templateCreation(context),
    ...workFolderFlow(context),
    ...projectCards(context),
    open,

    async load(): Promise<void> {
      const before = store.get();
      const leftAtHealth = before.firstRunStep === "health";
      // A hand-off counts on any load, while an earlier ownWork lasts only if the first run was
      // left at its health step. For example, ownWork true with the step at "form" and no hand-off
      // becomes false.
      const ownWork = takeOwnWorkHandoff() || (before.ownWork && leftAtHealth);
      const [list, templates] = await Promise.all([
        bridge.invoke("projects.list", {}),
        bridge.invoke("projects.templates", {}),
      ]);
      // If both requests fail, the list's error is the one shown. If one fails, the other's data
      // is still stored below, and the failed part keeps its old value.
      const refused = [list, templates].find((answer) => !answer.ok);
      const notice = refused && noticeFromIpcError(repeats, LOAD_OP, refused.error);
      if (!refused) repeats.succeeded(LOAD_OP);
      store.set((state) => ({
        ...state,
        loaded: true,
        ownWork,
        staleHealth: !ownWork && leftAtHealth ? true : undefined,
        projects: list.ok ? keepKnown(state.projects, list.data.projects) : state.projects,
        templates: templates.ok ? templates.data.templates : state.templates,
        errorKey: refused && ipcErrorKey(refused.error),
        notice: notice ?? (state.notice?.op === LOAD_OP ? undefined : state.notice),
      }));
    },
    /** The lists change by this model's own answers, and are fetched again with every screen. */
    attach: () => () => {},

    // Clearing staleHealth makes a step that was chosen just now hold, even on a ready machine.
    setFirstRunStep: (firstRunStep: FirstRunStep) =>
      change({ firstRunStep, staleHealth: undefined }),
    showForm: (formOpen: boolean) => change({ formOpen, fieldErrors: {}, errorKey: undefined }),

    /** Answers the offer that the open project shows; another project's offer stays as it is. */
    async answerEnv(accept: boolean): Promise<void> {
      const { envOffer, openId } = store.get();
      const offer = ofOpenProject(envOffer, openId);
      if (!offer) return;
      // The offer is taken away before the request goes out, so a second press finds none and
      // sends nothing.
      change({ envOffer: undefined });
      await importEnv(offer.projectId, accept);
    },
    retryEnv: (projectId: string) => importEnv(projectId, true),
    dismissNotice: () => change({ notice: undefined }),

    /** Makes a quick task: a folder of its own, outside every project. */
    async createLoose(): Promise<LooseAnswer> {
      const answer = await bridge.invoke("projects.createLoose", {});
      // The caller tells failure by errorKey, so an error without a text of its own still needs a
      // key.
      if (!answer.ok) return { errorKey: ipcErrorKey(answer.error) ?? "errors.unknown" };
      const { project } = answer.data;
      await context.refreshList((projects) => appendProject(projects, project));
      return { project };
    },
    /** Makes a quick task a project; answers why not. */
    async promote(projectId: string, title: string): Promise<string | undefined> {
      const answer = await bridge.invoke("projects.promote", { projectId, title });
      // Here undefined means success, so an error that has no key must get one or it would pass
      // for a good answer.
      if (!answer.ok) return ipcErrorKey(answer.error) ?? "errors.unknown";
      const { project } = answer.data;
      await context.refreshList((projects) => replaceProject(projects, project));
      return undefined;
    },
  };
}
