import type { ChatNotice } from "@app/shared/ipc/chat-records";
import { errorName } from "../../log/error-name.ts";
import type { FolderBefore } from "./chat-run.ts";
import { lookAt } from "./folder-watch.ts";
import type { LiveChats } from "./live-chats.ts";
import { waitForMerge } from "./merge-wait.ts";
import type { ChatDeps } from "./ports.ts";
import { takeSavePoint } from "./save-point.ts";
import type { ChatTarget } from "./target.ts";

/** The folder in which a run works, made ready for it. */
export interface WorkFolder {
  readonly folder: string;
  readonly before: FolderBefore;
  /** A team has the project to itself: the run may only read. */
  readonly heldByTeam: boolean;
  /** What the user is told of it. */
  readonly notice: ChatNotice | null;
}

/** Makes the folder ready and keeps what it holds, unless the run may change nothing anyway. */
export async function openWorkFolder(
  deps: ChatDeps,
  live: LiveChats,
  target: ChatTarget,
  readOnlyMode: boolean,
): Promise<WorkFolder> {
  const { project, task, isCopy } = target;
  if (!isCopy) await live.step(ensureRepo(deps, target));
  const copy = isCopy && task ? deps.tasks?.copies?.prepareRun(project, task) : undefined;
  const folder = (await live.step(copy)) ?? project.path;
  const heldByTeam = !isCopy && (await isTeamActive(deps, project.id));
  const git = deps.git?.(folder);
  const readOnly: ChatNotice | null = heldByTeam ? { type: "readOnly" } : null;
  if (!git) return { folder, before: { kind: "apart" }, heldByTeam, notice: readOnly };

  const isQuiet = await live.step(waitForMerge(folder, deps.lock));
  if (heldByTeam || readOnlyMode) {
    const seen = await lookAt(git, deps.team, project.id);
    return { folder, before: { kind: "watched", git, seen }, heldByTeam, notice: readOnly };
  }
  const request = { folder, projectId: project.id, step: "before", request: "" } as const;
  const saved = isQuiet ? await takeSavePoint(deps, git, request) : ({ ok: false } as const);
  const commit = saved.ok ? saved.commit : null;
  const notice: ChatNotice | null = saved.ok ? null : { type: "savePointFailed" };
  return { folder, before: { kind: "saved", git, commit }, heldByTeam, notice };
}

async function ensureRepo(deps: ChatDeps, { project }: ChatTarget): Promise<void> {
  try {
    await deps.ensureRepo?.(project);
  } catch (error) {
    deps.log.warn("chat_repo_failed", { name: errorName(error) });
  }
}

/** A team that cannot be asked may well be at work. */
async function isTeamActive({ team, log }: ChatDeps, projectId: string): Promise<boolean> {
  try {
    return (await team?.isActive(projectId)) ?? false;
  } catch (error) {
    log.warn("chat_team_active_failed", { name: errorName(error) });
    return true;
  }
}
