/*
 * Sets up a working projects service for one test, with real files, real git and a registry on
 * disk. The edges are replaced: secrets live in memory, the folder dialog answers what pick was
 * last given, and the trash is a plain folder. The deps come back with the service, so a test can
 * edit the registry file or build a second service over the same data.
 */
import { mkdirSync, renameSync } from "node:fs";
import { basename, join, resolve } from "node:path";
import { onTestFinished } from "vitest";
import { persistedWriter } from "@app/main/persisted/accepted-grants";
import { attempt } from "@app/main/persisted/writer-lock";
import { createProjectsService } from "@app/main/services/projects/projects";
import type { ProjectsDeps } from "@app/main/services/projects/projects";
import type { SecretStore } from "@app/main/services/secrets/secret-store";
import { createNodeFileStore } from "@app/main/headless/files/file-store";
import { brand, platform, scratchFolder, silentLog } from "./git-folder.ts";

/**
 * Two folders up from here, where the real templates and brand folders lie.
 */
const program = resolve(import.meta.dirname, "../..");
const TEXTS: Readonly<Record<string, string>> = {
  "folders.loose.dir": "Việc lẻ",
  "folders.loose.name": "Việc",
};

function memorySecrets(): SecretStore {
  const values = new Map<string, string>();
  return {
    get: async (name) => values.get(name) ?? null,
    set: async (name, value) => void values.set(name, value),
    delete: async (name) => void values.delete(name),
    names: async (prefix) => [...values.keys()].filter((name) => name.startsWith(prefix)),
  };
}

/** The projects service over a data folder and a workspace of its own, with real git. */
export async function projectsWorld(changes: Partial<ProjectsDeps> = {}) {
  const root = scratchFolder();
  const [data, workspace, trash] = ["data", "Dự án", "trash"].map((name) => join(root, name)) as [
    string,
    string,
    string,
  ];
  for (const folder of [data, workspace, trash]) mkdirSync(folder);
  // The right to write the app's data has to be taken and registered before the service is used.
  // Vitest runs finish hooks in reverse order, so the lock is released before scratchFolder's hook
  // deletes the folder.
  const lock = await attempt({ kind: "appData", holder: "app", dir: data, singleInstance: true });
  if (!lock.ok) throw new Error("no writer");
  persistedWriter(lock.grant);
  onTestFinished(() => lock.grant.release());

  let picked: string | null = null;
  const dropped: string[] = [];
  // Makes a fake that only notes its call, as "history:<id>" or "tasks:<id>", so a test can check
  // both what was dropped and in which order.
  const drop = (what: string) => async (projectId: string) =>
    void dropped.push(`${what}:${projectId}`);
  const deps: ProjectsDeps = {
    internalProject: () => null,
    // The system's temporary folders are no place for projects, except for these.
    platform: {
      ...platform,
      paths: { ...platform.paths, isSafeProjectRoot: (path) => !path.includes("unsafe") },
    },
    workspaceDir: async () => workspace,
    registryFile: join(data, "projects.json"),
    templatesDir: join(program, "templates"),
    brandDir: join(program, "brand"),
    locale: "vi",
    brand,
    secrets: memorySecrets(),
    picker: { pickFolder: async () => picked },
    files: createNodeFileStore(),
    pythonOk: async () => true,
    // A key without a text here comes back as the key itself.
    messages: (key) => TEXTS[key] ?? key,
    cleanup: {
      // A rename is enough because the trash lies under the same root as the workspace. The folder
      // keeps its name, which is how tests find it again.
      trash: async (path) => renameSync(path, join(trash, basename(path))),
      history: { removeProject: drop("history") },
      tasks: { dropProject: drop("tasks") },
    },
    log: silentLog,
    ...changes,
  };
  const tasks = { ensureMain: async () => {}, dropProject: drop("tasks") };
  return {
    root,
    workspace,
    trash,
    dropped,
    deps,
    tasks,
    projects: createProjectsService(deps),
    pick: (folder: string | null) => void (picked = folder),
  };
}
