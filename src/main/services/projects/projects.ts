/*
 * Builds the projects service around one registry, one repo and one set of claims, which its
 * methods share. Removing a project only marks its record as hidden; for a quick task cleanupLoose
 * then trashes the folder and drops the record. Methods that check the list and then change it do
 * both inside registry.step, so no other step comes in between. Opening, creating and template
 * work is handed to the neighbouring modules, with the same registry and repo.
 */
import { cleanTitle } from "@app/shared/clean-title";
import type { IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { ProjectView, TemplateView } from "@app/shared/ipc/projects";
import { moveEnvToSecrets } from "./env-import.ts";
import { isBigFolder } from "./folder-size.ts";
import { createFromTemplate, templateNeeds } from "./from-template.ts";
import { INTERNAL_PROJECT_IDS } from "./internal-projects.ts";
import { cleanupLoose, createLoose } from "./loose-projects.ts";
import { createPickedFolders } from "./picked-folders.ts";
import type { PickedFolder } from "./picked-folders.ts";
import type { LooseTasks, ProjectsDeps } from "./ports.ts";
import { createProjectRepo } from "../../headless/git/project-repo.ts";
import { refusal } from "./refusal.ts";
import { createProjectRegistry, isListed, projectView } from "./project-list.ts";
import { readTemplates } from "./template-list.ts";

export type { LooseTasks, ProjectsDeps };

/**
 * "not_loose" also covers an unknown or hidden project; "claimed" means that an earlier claim
 * hasn't been released. Whoever gets the object must call release, or the project can be neither
 * claimed nor removed until a restart.
 */
export type AdoptionClaim =
  | "not_loose"
  | "claimed"
  | { readonly project: ProjectView; readonly release: () => void };

/** The user's projects: ordinary folders in which the AI tools work. A hidden one is never answered. */
export interface ProjectsService {
  list(): Promise<readonly ProjectView[]>;
  bigFolder(folder: string): Promise<boolean>;
  /** Also finds the folders of the app's own chats. */
  get(projectId: string): Promise<ProjectView | null>;
  /** Runs the task while nobody can remove the project. */
  whileListed<T>(projectId: string, task: () => T | Promise<T>): Promise<T>;
  hiddenIds(): Promise<ReadonlySet<string>>;
  /**
   * Those whose clean-up is still due: the entry goes only after the folder, the chat and the task
   * are gone.
   */
  hiddenLoose(): Promise<readonly string[]>;
  /** Holds a quick task for the project that takes it over; until the release nobody else gets it. */
  claimAdopt(projectId: string): Promise<AdoptionClaim>;
  isAdopting(projectId: string): boolean;
  /**
   * Answers "not_loose" for a project that is already hidden, so a second call changes nothing.
   */
  hideAdopted(projectId: string): Promise<"hidden" | "not_loose">;
  /** Never fails; what stays is tried again at the next start. */
  cleanupLoose(projectId: string): Promise<void>;
  rename(request: IpcRequest<"projects.rename">): Promise<ProjectView>;
  /** Makes a project of a quick task. */
  promote(request: IpcRequest<"projects.promote">): Promise<ProjectView>;
  /** Takes the project off the list unless the guard refuses; nothing on disk is touched. */
  remove(
    request: IpcRequest<"projects.remove">,
    guard: (projectId: string) => Promise<void>,
  ): Promise<void>;
  templates(): Promise<readonly TemplateView[]>;
  templateNeeds(templateId: string): Promise<IpcData<"projects.templateNeeds">>;
  createFromTemplate(request: IpcRequest<"projects.createFromTemplate">): Promise<ProjectView>;
  pickFolder(request: IpcRequest<"projects.pickFolder">): Promise<PickedFolder>;
  openFolder(request: IpcRequest<"projects.openFolder">): Promise<IpcData<"projects.openFolder">>;
  createFolder(
    request: IpcRequest<"projects.createFolder">,
  ): Promise<IpcData<"projects.createFolder">>;
  createLoose(tasks: LooseTasks): Promise<ProjectView>;
  /** Moves the values of a project's `.env` files to the secret store; answers their names. */
  importEnv(projectId: string, accept: boolean): Promise<readonly string[]>;
}

export function createProjectsService(deps: ProjectsDeps): ProjectsService {
  const { log, brandDir } = deps;
  const registry = createProjectRegistry(deps);
  const repo = createProjectRepo(deps);
  // Lives only in memory, so a restart frees the claims. Claiming and removing both test it inside
  // registry.step, which keeps the two from slipping past each other.
  const adopting = new Set<string>();

  const listed = async (projectId: string) =>
    (await registry.load()).find((record) => record.id === projectId && isListed(record));
  const typedTitle = (title: string): string => {
    const clean = cleanTitle(title);
    if (clean === null) throw refusal("projects.error.bad_title");
    return clean;
  };

  return {
    list: async () => (await registry.load()).filter(isListed).map(projectView),
    bigFolder: (folder) => isBigFolder(folder),

    async get(projectId) {
      const internal = await deps.internalProject(projectId);
      if (internal) return internal;
      const record = await listed(projectId);
      return record ? projectView(record) : null;
    },

    // An internal id runs at once, without the list check or the wait for other steps. For the
    // rest the task holds the step, so a long one delays renames and removals.
    whileListed: async (projectId, task) =>
      INTERNAL_PROJECT_IDS.has(projectId)
        ? task()
        : registry.step(async () => {
            if (!(await listed(projectId))) throw refusal("projects.error.not_found");
            return task();
          }),

    hiddenIds: async () =>
      new Set((await registry.load()).flatMap(({ id, hidden }) => (hidden ? [id] : []))),
    hiddenLoose: async () =>
      (await registry.load()).flatMap(({ id, hidden, loose }) => (hidden && loose ? [id] : [])),

    claimAdopt: (projectId) =>
      registry.step(async () => {
        const record = await listed(projectId);
        if (!record?.loose) return "not_loose";
        if (adopting.has(projectId)) return "claimed";
        adopting.add(projectId);
        // Belongs to this one claim: if A releases, B claims and A releases again, A's flag is
        // already false and B's entry stays.
        let isHeld = true;
        const release = () => {
          if (isHeld) adopting.delete(projectId); // a second call must not free the next claim
          isHeld = false;
        };
        return { project: projectView(record), release };
      }),
    isAdopting: (projectId) => adopting.has(projectId),
    hideAdopted: (projectId) =>
      registry.step(async () => {
        if (!(await listed(projectId))?.loose) return "not_loose";
        await registry.changeListed(projectId, (record) => ({ ...record, hidden: true }));
        return "hidden";
      }),
    cleanupLoose: (projectId) => cleanupLoose(deps, registry, projectId),

    async rename({ projectId, title }) {
      const clean = typedTitle(title);
      // changeListed saves in one go but takes no step itself, so it is wrapped here to wait for
      // tasks that run under whileListed.
      const view = await registry.step(() =>
        registry.changeListed(projectId, (record) => ({ ...record, title: clean })),
      );
      log.info("project_renamed", { projectId });
      return view;
    },

    async promote({ projectId, title }) {
      // Taking `loose` out of the record is what makes it an ordinary project: from then on
      // cleanupLoose no longer matches it, even after a removal, and its folder stays on disk.
      const view = await registry.step(() =>
        registry.changeListed(projectId, ({ loose, ...record }) => {
          if (!loose) throw refusal("projects.error.not_loose");
          // Thrown from inside the change, a bad title leaves the file unwritten; as it is checked
          // after `loose`, it is told only for a quick task.
          return { ...record, title: typedTitle(title) };
        }),
      );
      log.info("project_promoted", { projectId });
      return view;
    },

    remove: ({ projectId }, guard) =>
      registry.step(async () => {
        if (!(await listed(projectId))) throw refusal("projects.error.not_found");
        if (adopting.has(projectId)) throw refusal("projects.error.remove_busy");
        // The guard runs while the step is held and before anything is saved, so its throw leaves
        // the project listed. A whileListed task that comes meanwhile waits for the outcome and is
        // refused if the project was hidden.
        await guard(projectId);
        // Hiding keeps the record, which lets openFolder bring the project back under its old id.
        await registry.changeListed(projectId, (record) => ({ ...record, hidden: true }));
        log.info("project_removed", { projectId });
      }),

    templates: async () =>
      (await readTemplates(brandDir)).filter((entry) => entry.inPicker).map(({ view }) => view),
    templateNeeds: (templateId) => templateNeeds(deps, templateId),
    createFromTemplate: (request) => createFromTemplate(deps, registry, repo, request),
    ...createPickedFolders(deps, registry, repo),
    createLoose: (tasks) => createLoose(deps, registry, repo, tasks),

    async importEnv(projectId, accept) {
      // Without consent no file is read and no name is answered.
      if (!accept) return [];
      const project = (await registry.load()).find(({ id }) => id === projectId);
      if (!project) throw refusal("errors.unknown");
      return moveEnvToSecrets(projectId, project.path, deps.secrets, log);
    },
  };
}
