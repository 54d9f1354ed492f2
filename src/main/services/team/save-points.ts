import { existsSync } from "node:fs";
import { restoreBranchName } from "@app/core/team/restore-branch";
import { runCapture } from "@app/platform/process-runs";
import { cutUnits } from "@app/shared/text-length";
import type { Handlers } from "@app/shared/ipc/channels";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import { SAVE_POINT_SUMMARY_MAX } from "@app/shared/ipc/team";
import type { SavePoint } from "@app/shared/ipc/team";
import type { Logger } from "@app/shared/log";
import type { GitPlatform } from "../../headless/git/run-git.ts";
import { createGitVcs } from "../../headless/git/vcs.ts";
import { inGitQueue } from "../../headless/git/git-queue.ts";
import type { ProjectRepo } from "../../headless/git/project-repo.ts";
import type { ProjectsService } from "../projects/projects.ts";

export interface SavePointDeps {
  readonly platform: GitPlatform;
  readonly projects: Pick<ProjectsService, "get">;
  readonly repo: Pick<ProjectRepo, "inspect">;
  /** An AI works in the project: its files must not be changed under its hands. */
  readonly isWorking: (projectId: string) => boolean;
  readonly now: () => number;
  readonly log: Logger;
}

const LISTED = 50;
const SEPARATOR = "\u001f";
const TEAM_ROUND = /^sandrel: (?:before|after) build round \d+$/;

/**
 * Every branch but those of the tasks that work in copies: what the project was before it was taken back
 * lies on another branch, and must be found here again.
 */
const LOG = ["log", `-n${LISTED}`, "--date-order", "--format=%H%x1f%cI%x1f%s"];
const BRANCHES = ["HEAD", "--exclude=task/*", "--branches"];

/** The project's last commits, the newest first. */
export async function listSavePoints(
  platform: GitPlatform,
  folder: string,
): Promise<readonly SavePoint[]> {
  const exe = platform.resolveCli("git");
  if (exe === null || !(await createGitVcs(platform, folder).isRepo())) return [];
  const args = [...LOG, ...BRANCHES];
  const { code, lines } = await runCapture(platform, { exe, args, cwd: folder });
  if (code !== 0) return []; // there is no commit yet
  return lines
    .filter((line) => line.includes(SEPARATOR))
    .map((line) => {
      const [id = "", at = "", subject = ""] = line.split(SEPARATOR);
      const summary = cutUnits(subject, SAVE_POINT_SUMMARY_MAX);
      return { id, at, summary, ...(TEAM_ROUND.test(summary) && { role: "builder" }) };
    });
}

/** Keeps the project as it is now, then goes on from an old save point on a branch of its own. */
async function restore(
  { platform, now }: SavePointDeps,
  folder: string,
  savePointId: string,
): Promise<string> {
  const git = createGitVcs(platform, folder);
  const points = await listSavePoints(platform, folder);
  if (!points.some(({ id }) => id === savePointId)) throw refused("errors.unknown");
  if (await git.hasEnvFileStaged()) throw refused("team.error.envFile");
  await git.commitAll("sandrel: before restore");
  const instant = now();
  const branch = restoreBranchName(instant, -new Date(instant).getTimezoneOffset());
  await git.branchFrom(savePointId, branch);
  return branch;
}

const refused = (key: string) => new IpcHandlerError("failed", key);

export function createSavePointHandlers(
  deps: SavePointDeps,
): Handlers<"team.savePoints" | "team.restore"> {
  const { platform, projects, repo, isWorking, log } = deps;

  async function folderOf(projectId: string): Promise<string> {
    const project = await projects.get(projectId);
    if (!project) throw refused("errors.unknown");
    if (!existsSync(project.path)) throw refused("ui.savePoints.folderGone");
    return project.path;
  }

  return {
    async "team.savePoints"({ projectId }) {
      const folder = await folderOf(projectId);
      const [points, { state }] = await Promise.all([
        listSavePoints(platform, folder),
        repo.inspect(folder),
      ]);
      return { points, repo: state };
    },

    async "team.restore"({ projectId, savePointId }) {
      const folder = await folderOf(projectId);
      const branch = await inGitQueue(folder, () => {
        if (isWorking(projectId)) throw new IpcHandlerError("forbidden", "ui.savePoints.busy");
        return restore(deps, folder, savePointId);
      });
      log.info("team_restored", { projectId, viaRun: false });
      return { branch };
    },
  };
}
