import { randomUUID } from "node:crypto";
import { TITLE_MAX } from "@app/shared/clean-title";
import { cutCodePoints } from "@app/shared/text-length";
import type { ProjectView } from "@app/shared/ipc/projects";
import type { Logger } from "@app/shared/log";
import type { ProjectRecord } from "@app/shared/persisted/files/projects";
import { PersistedError } from "@app/shared/persisted/row";
import { openPersisted } from "../../persisted/open-persisted.ts";
import { serialized } from "../../headless/files/serialized.ts";
import { refusal } from "./refusal.ts";

export type { ProjectRecord };
type Projects = readonly ProjectRecord[];

/** The list of the user's projects, with those that left the list; they come back with their folder. */
export interface ProjectRegistry {
  load(): Promise<Projects>;
  /** Reads, changes and writes in one go. What the change throws passes out, and nothing is written. */
  save(change: (projects: Projects) => Projects): Promise<void>;
  /** Runs one after another what checks the list first and then acts on it; it may load and save. */
  step<T>(task: () => Promise<T>): Promise<T>;
  /** Changes a project that the user sees; refused when there is none of that id. */
  changeListed(
    projectId: string,
    change: (record: ProjectRecord) => ProjectRecord,
  ): Promise<ProjectView>;
  /** The title may come from a folder or a company: it is cut to what the user could type. */
  newRecord(
    fields: Omit<ProjectRecord, "id" | "createdAt"> & { readonly id?: string },
  ): ProjectRecord;
  register(record: ProjectRecord): Promise<void>;
}

export interface RegistryDeps {
  readonly registryFile: string;
  readonly log: Logger;
  readonly now?: () => number;
  readonly newId?: () => string;
}

export const isListed = (record: ProjectRecord): boolean => record.hidden !== true;

export function projectView(record: ProjectRecord): ProjectView {
  const { hidden: _, ...view } = record;
  return view;
}

export function createProjectRegistry({
  registryFile,
  log,
  now = Date.now,
  newId = randomUUID,
}: RegistryDeps): ProjectRegistry {
  const open = () => openPersisted("P2", registryFile, { log });

  const save = (change: (projects: Projects) => Projects) =>
    refusing(async () => {
      await open().update((document) => ({
        version: 1,
        projects: change(document?.projects ?? []),
      }));
    });
  const step = <T>(task: () => Promise<T>) => serialized(`${registryFile}.steps`, task);

  return {
    load: () => refusing(async () => (await open().read()).value?.projects ?? []),
    save,
    step,
    async changeListed(projectId, change) {
      let changed: ProjectRecord | undefined;
      await save((projects) => {
        const at = projects.findIndex((record) => record.id === projectId && isListed(record));
        if (at < 0) throw refusal("projects.error.not_found");
        changed = change(projects[at]!);
        return projects.with(at, changed);
      });
      return projectView(changed!);
    },
    newRecord: ({ id = newId(), title, path, ...marks }) => ({
      id,
      title: cutCodePoints(title, TITLE_MAX),
      path,
      createdAt: new Date(now()).toISOString(),
      ...marks,
    }),
    register: (record) => step(() => save((projects) => [...projects, record])),
  };
}

/** The store has reported the damaged file by now; the page only needs to know that nothing changed. */
async function refusing<T>(work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    if (error instanceof PersistedError) throw refusal("errors.unknown");
    throw error;
  }
}
