import type { FileStore } from "@app/core/files/file-store";
import type { Brand, PlatformPort } from "@app/platform/port";
import type { ProjectView } from "@app/shared/ipc/projects";
import type { Logger } from "@app/shared/log";
import type { SecretStore } from "../secrets/secret-store.ts";

/** What the projects service is built from. */
export interface ProjectsDeps {
  /** The folders of the app's own chats, which are projects to everybody but the list. */
  internalProject(id: string): Promise<ProjectView | null> | ProjectView | null;
  readonly platform: Pick<PlatformPort, "paths" | "resolveCli" | "spawn">;
  workspaceDir(): Promise<string>;
  readonly registryFile: string;
  readonly templatesDir: string;
  readonly brandDir: string;
  /** The language in which new projects are written. */
  readonly locale: string;
  readonly brand: Brand;
  readonly secrets: SecretStore;
  /** Answers null when the user picked none. */
  readonly picker: { pickFolder(): Promise<string | null> };
  readonly files: FileStore;
  pythonOk(): Promise<boolean>;
  /** The texts of that language, by key. */
  readonly messages: (key: string) => string;
  readonly cleanup: CleanupPort;
  readonly log: Logger;
  readonly now?: () => number;
  readonly newId?: () => string;
}

/** What goes with a quick task that left the list. */
export interface CleanupPort {
  trash(folder: string): Promise<void>;
  readonly history: { removeProject(projectId: string): Promise<void> };
  readonly tasks: { dropProject(projectId: string): Promise<void> };
}

/** The task store, as far as a new quick task needs it. */
export interface LooseTasks {
  ensureMain(projectId: string): Promise<unknown>;
  dropProject(projectId: string): Promise<void>;
}
