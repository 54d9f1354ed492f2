/*
 * Builds the project services and, in a second step, the handlers for requests about projects. The
 * steps are apart because chats are made from the projects, while the handlers need the finished
 * chats to tell whether work goes on in a project. Tasks come before both, since the clean-up of a
 * project reaches into their store and history. Whoever wires the app therefore goes from tasks to
 * projects to chats, and then to projectHandlers.
 */
import { createFileHandlers, createFiles } from "../services/files/files.ts";
import { createProjectHandlers } from "../services/projects/project-handlers.ts";
import { createProjectRepo } from "../headless/git/project-repo.ts";
import { createProjectsService } from "../services/projects/projects.ts";
import { createRulesStore } from "../services/projects/rules-store.ts";
import { createNodeFileStore } from "../headless/files/file-store.ts";
import { createSavePointHandlers } from "../services/team/save-points.ts";
import type { Chats } from "./chats.ts";
import type { Core } from "./core.ts";
import type { Later } from "./later.ts";
import { noInternalProject, noMerges, noPosts, noPreviews, noTeam, noViewer } from "./stand-ins.ts";
import type { Tasks } from "./tasks.ts";

export type Projects = ReturnType<typeof wireProjects>;

/** The user's projects, their save points, their files and their rules for the AI. */
export function wireProjects(core: Core, tasks: Tasks, later: Later) {
  const { brand, folders, appFolder, desktop, files, machine, messages, secrets, log } = core;
  const { platform } = machine;
  // This service gets a file store of its own from createNodeFileStore, while the repo below uses
  // the one from core.
  const projects = createProjectsService({
    internalProject: noInternalProject,
    platform,
    // Read from the settings at each call, so a workspace folder that the user changes is used
    // without a restart.
    workspaceDir: async () => (await core.settings.get()).workspaceDir,
    registryFile: core.inData("projects.json"),
    templatesDir: core.inProgram("templates"),
    brandDir: core.inProgram("brand"),
    locale: brand.defaultLocale,
    brand: folders,
    secrets,
    picker: desktop,
    files: createNodeFileStore(),
    // False until later.setup is filled: the missing service gives undefined, which isn't "ok". A
    // check that ends in another state gives false too.
    pythonOk: async () => (await later.setup?.runCheck("python"))?.state === "ok",
    messages,
    cleanup: {
      trash: (folder) => desktop.trashItem(folder),
      history: tasks.history,
      tasks: tasks.store,
    },
    log,
  });
  return {
    projects,
    repo: createProjectRepo({ platform, brand: folders, files, log }),
    rules: createRulesStore({ appFolder, log }),
  };
}

/** The requests about projects. They ask the tasks and chats whether anything still works there. */
export function projectHandlers(
  core: Core,
  { projects, repo }: Projects,
  { store }: Tasks,
  { chat }: Chats,
) {
  const { desktop, log, machine } = core;
  // Shared by the project and file handlers, so both open things through the same desktop port.
  const openPath = (target: string) => desktop.openPath(target);
  return {
    ...createProjectHandlers({
      projects,
      looseTasks: store,
      activity: {
        // Reports the tasks that work in a copy and not in the project's own folder. Of two tasks,
        // one with place "copy" and one with another place, the first alone is listed; its merge
        // is "idle", since noMerges.isMerging answers false.
        copyTasks: async (projectId) =>
          (await store.list(projectId))
            .filter(({ place }) => place === "copy")
            .map(({ id }) => ({
              id,
              merge: noMerges.isMerging(projectId, id) ? "merging" : "idle",
            })),
        // Here the chat's running state counts, whereas the save points below ask chat.busy; the
        // two are separate questions to the chat and shouldn't be swapped unchecked.
        chatRuns: (projectId) => chat.running(projectId),
        teamActive: noTeam.isActive,
        previewRunning: noPreviews.isRunning,
        heldPosts: noPosts.held,
      },
      openPath,
      log,
    }),
    ...createFileHandlers(createFiles({ projects, log, openPath, viewer: noViewer })),
    ...createSavePointHandlers({
      platform: machine.platform,
      projects,
      repo,
      isWorking: (projectId) => chat.busy(projectId),
      now: Date.now,
      log,
    }),
  };
}
