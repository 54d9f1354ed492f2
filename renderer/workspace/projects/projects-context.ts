import type { ProjectView } from "@app/shared/ipc/projects";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import type { Store } from "../../foundation/store.ts";
import type { ProjectsState } from "./projects-state.ts";

/** What the groups of the model's actions share. */
export interface ProjectsContext {
  readonly bridge: PageBridge;
  readonly store: Store<ProjectsState>;
  readonly change: (part: Partial<ProjectsState>) => void;
  /** Opens a project in the projects screen; without one, closes the open one. */
  readonly open: (projectId?: string, tab?: "chat") => void;
  /** Puts a project that was made or opened at the list's end, and opens it. */
  readonly openAdded: (project: ProjectView, tab?: "chat") => void;
  /** Takes the service's list; when it doesn't come, what is made of the one at hand. */
  readonly refreshList: (
    otherwise: (projects: readonly ProjectView[]) => readonly ProjectView[],
  ) => Promise<void>;
}

export function appendProject(
  projects: readonly ProjectView[],
  project: ProjectView,
): readonly ProjectView[] {
  return [...projects.filter(({ id }) => id !== project.id), project];
}

export function replaceProject(
  projects: readonly ProjectView[],
  project: ProjectView,
): readonly ProjectView[] {
  return projects.map((known) => (known.id === project.id ? project : known));
}

/** The new list, but with the projects that have not changed as they were: views draw only what is new. */
export function keepKnown(
  known: readonly ProjectView[],
  listed: readonly ProjectView[],
): readonly ProjectView[] {
  const texts = new Map(known.map((project) => [JSON.stringify(project), project]));
  const kept = listed.map((project) => texts.get(JSON.stringify(project)) ?? project);
  const same = kept.length === known.length && kept.every((project, n) => project === known[n]);
  return same ? known : kept;
}
