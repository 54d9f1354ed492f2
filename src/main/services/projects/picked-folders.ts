/*
 * Turns folders chosen through the picker into projects, either by opening one as it is or by
 * making a new one in a chosen parent. A pick is checked and kept in memory first; a later open or
 * create call takes the path from there, as its request carries none. Both then have the
 * repository set up before the folder enters the registry. A pick is dropped once its project is
 * in the list, so a registry failure leaves it usable for another try.
 */
import { mkdir, rmdir, stat } from "node:fs/promises";
import { basename, parse, resolve } from "node:path";
import type { IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { ProjectView } from "@app/shared/ipc/projects";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import { swallow } from "../../log/describe-error.ts";
import { sameFolder } from "../../headless/files/same-folder.ts";
import { envNamesOf } from "./env-import.ts";
import { isBigFolder } from "./folder-size.ts";
import { freeFolder } from "./folder-name.ts";
import type { ProjectsDeps } from "./ports.ts";
import type { ProjectRepo, RepoState } from "../../headless/git/project-repo.ts";
import { refusal, unsafeRoot } from "./refusal.ts";
import { projectView } from "./project-list.ts";
import type { ProjectRegistry } from "./project-list.ts";

/** What the page shows before it asks to open the folder. */
export type PickedFolder = IpcData<"projects.pickFolder">;

const NAME_MAX = 60;

/**
 * The folders that the user picks to work in. The page never names a path: it asks for a pick, shows
 * it, and then has exactly that folder opened.
 */
export function createPickedFolders(
  deps: ProjectsDeps,
  registry: ProjectRegistry,
  repo: ProjectRepo,
) {
  const { platform, log } = deps;
  const { isSafeProjectRoot } = platform.paths;
  // One pending pick for each purpose, so choosing a parent doesn't disturb a folder that waits to
  // be opened.
  const picks: { open?: string | undefined; parent?: string | undefined } = {};

  async function pickParent(folder: string): Promise<PickedFolder> {
    if (!isFullyQualified(folder) || !(await isFolder(folder)))
      throw refusal("projects.error.create_failed");
    picks.parent = resolve(folder);
    return { path: picks.parent, repo: "none", big: false };
  }

  async function pickToOpen(folder: string): Promise<PickedFolder> {
    if (!isSafeProjectRoot(folder)) throw unsafeRoot();
    const found = shownRepo(await repo.inspect(folder));
    const big = await isBigFolder(folder);
    picks.open = folder;
    log.info("project_folder_picked", { repo: found, big });
    return { path: folder, repo: found, big };
  }

  /** The project that the folder was before, back in the list with its tasks; else a new one. */
  async function projectOf(folder: string): Promise<ProjectView> {
    // The folder decides, not an id, and hidden records are searched too, so opening a removed
    // project's folder finds its old record.
    const known = (await registry.load()).find(({ path }) => sameFolder(path, folder));
    if (!known) {
      const record = registry.newRecord({ title: nameOf(folder), path: folder });
      await registry.register(record);
      return record;
    }
    if (known.hidden)
      await registry.step(() =>
        registry.save((projects) =>
          projects.map((record) => {
            // Leaves the key out instead of setting it to false. Records are matched again by
            // folder because save hands over its own reading of the list.
            const { hidden: _, ...shown } = record;
            return sameFolder(record.path, folder) ? shown : record;
          }),
        ),
      );
    // `known` was loaded before the save and may still carry `hidden`; projectView strips it, so
    // the answer fits the list.
    return projectView(known);
  }

  return {
    async pickFolder({ purpose }: IpcRequest<"projects.pickFolder">): Promise<PickedFolder> {
      const folder = await deps.picker.pickFolder();
      if (folder === null) throw new IpcHandlerError("cancelled");
      // Dropped only after the user has chosen: a cancelled picker keeps the earlier pick, while a
      // folder refused below leaves none, so openFolder can't fall back on the older path.
      delete picks[purpose];
      return purpose === "parent" ? pickParent(folder) : pickToOpen(folder);
    },

    async openFolder({
      savePoints,
    }: IpcRequest<"projects.openFolder">): Promise<IpcData<"projects.openFolder">> {
      const folder = picks.open;
      if (folder === undefined || !(await isFolder(folder))) {
        delete picks.open;
        throw refusal("projects.error.no_pick");
      }
      // The pick is kept here, so the page can ask and call again with savePoints set. A folder
      // inside an outer repository passes without it.
      if (shownRepo(await repo.inspect(folder)) === "none" && !savePoints)
        throw refusal("projects.error.save_points_needed");
      if (!isSafeProjectRoot(folder)) {
        delete picks.open;
        throw unsafeRoot();
      }
      const { state } = await repo.ensure(folder);
      if (state === "own" || state === "created")
        await repo.ensureIdentity(folder).catch((error) => {
          swallow(log, "project.identity_failed", error);
        });
      const project = await projectOf(folder);
      delete picks.open;
      const envNames = await envNamesOf(folder).catch((error) => {
        swallow(log, "project_env_unread", error); // the project is open: its variables can wait
        return [];
      });
      log.info("project_opened", { projectId: project.id, envNames: envNames.length });
      return { project, envNames };
    },

    async createFolder(
      request: IpcRequest<"projects.createFolder">,
    ): Promise<IpcData<"projects.createFolder">> {
      const title = request.name.trim();
      if (title === "" || title.length > NAME_MAX) throw refusal("projects.error.bad_name");
      const failed = () => refusal("projects.error.create_failed");
      const parent = picks.parent ?? (await madeFolder(await deps.workspaceDir()));
      if (parent === null || !(await isFolder(parent))) throw failed();
      const folder = freeFolder(parent, title);
      if (!isSafeProjectRoot(folder)) throw unsafeRoot();
      // Asked before mkdir, so a missing git leaves no empty folder behind.
      if (platform.resolveCli("git") === null)
        throw refusal("setup.fix.git.missing", "unsupported");
      // Not recursive: mkdir fails when the folder already exists, so the rmdir below only meets a
      // folder made by this call.
      await mkdir(folder).catch(() => Promise.reject(failed()));
      try {
        if ((await repo.ensure(folder)).state === "failed") throw failed();
        const project = registry.newRecord({ title, path: folder });
        await registry.register(project);
        delete picks.parent;
        log.info("project_folder_created", { projectId: project.id });
        return { project };
      } catch (error) {
        // rmdir takes only an empty folder: once something was written in it, the folder stays,
        // and the first error still goes out.
        await rmdir(folder).catch((left) => {
          swallow(log, "project_dir_not_removed", left, "debug");
        });
        throw error;
      }
    },
  };
}

/**
 * A failed inspection reads as "none", which makes openFolder ask for savePoints; every state but
 * these two counts as "own".
 */
function shownRepo(found: RepoState): "own" | "outer" | "none" {
  if (found.state === "outer_repo") return "outer";
  return found.state === "failed" ? "none" : "own";
}

/** A folder's last name; a whole drive or share has none. */
const nameOf = (folder: string): string => basename(resolve(folder)) || resolve(folder);

/** A path that means the same folder whatever the current drive and folder are. */
const isFullyQualified = (path: string): boolean => parse(path).root.length >= SHORTEST_ROOT;
/**
 * On Windows `C:\work` has the root `C:\`, 3 long, and passes; `C:work` has `C:`, 2 long, and
 * `\work` has `\`, 1 long, so both fail. Elsewhere `/` is enough, and a relative path fails with
 * its empty root.
 */
const SHORTEST_ROOT = process.platform === "win32" ? "C:\\".length : "/".length;

/**
 * Follows links, so a link to a folder counts; any error, not just a missing path, answers false.
 */
export const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    (entry) => entry.isDirectory(),
    () => false,
  );

const madeFolder = (path: string): Promise<string | null> =>
  mkdir(path, { recursive: true }).then(
    () => path,
    () => null,
  );
