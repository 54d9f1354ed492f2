import { setTimeout as pause } from "node:timers/promises";
import type { LockPorts } from "@app/core/locks/lock-file";
import { projectLockHolder } from "@app/core/locks/project-lock";
import type { ChatNotice } from "@app/shared/ipc/chat-records";
import type { TeamStateName } from "@app/shared/team/team-phase";
import type { ChatGit } from "../../headless/git/chat-git.ts";
import { errorName } from "../../log/error-name.ts";
import { sendNotice } from "./chat-run.ts";
import type { ChatRun, ChatTarget, FolderBefore, WatchedFolder } from "./chat-run.ts";
import type { LiveChats } from "./live-chats.ts";
import type { ChatDeps, ChatTeam } from "./ports.ts";
import { savePointRequest, takeSavePoint } from "./save-point.ts";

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
  { project, task, isCopy }: ChatTarget,
  readOnlyMode: boolean,
): Promise<WorkFolder> {
  if (!isCopy) await live.step(ensureRepo(deps, project));
  const folder =
    isCopy && task ? await live.step(deps.tasks.copies.prepareRun(project, task)) : project.path;
  const heldByTeam = !isCopy && (await isTeamActive(deps, project.id));
  const git = deps.git(folder);

  const isQuiet = await live.step(waitForMerge(folder, deps.lock));
  if (heldByTeam || readOnlyMode) {
    const seen = await lookAt(git, deps.team, project.id);
    const notice: ChatNotice | null = heldByTeam ? { type: "readOnly" } : null;
    return { folder, before: { kind: "watched", git, seen }, heldByTeam, notice };
  }
  const request = { folder, projectId: project.id, step: "before", request: "" } as const;
  const saved = isQuiet ? await takeSavePoint(deps, git, request) : ({ ok: false } as const);
  const commit = saved.ok ? saved.commit : null;
  const notice: ChatNotice | null = saved.ok ? null : { type: "savePointFailed" };
  return { folder, before: { kind: "saved", git, commit }, heldByTeam, notice };
}

/** Keeps what an editing run did, and tells it; or tells that a reading one changed something. */
export async function closeWorkFolder(deps: ChatDeps, run: ChatRun): Promise<void> {
  const { before, project, slot } = run;
  const tell = (notice: ChatNotice) => sendNotice(deps, run, notice);
  switch (before.kind) {
    case "apart":
      return;
    case "watched": {
      const now = await lookAt(before.git, deps.team, project.id);
      const { head } = before.seen;
      if (hasLeaked(before.seen, now)) tell({ type: "leak", ...(head !== null && { head }) });
      return;
    }
    case "saved": {
      const request = savePointRequest(run.text);
      const saved = await takeSavePoint(deps, before.git, {
        folder: run.folder,
        projectId: project.id,
        step: "after",
        request,
      });
      if (!saved.ok) tell({ type: "savePointFailed" });
      const to = saved.ok ? saved.commit : null;
      const changes = await changesNotice(before.git, before.commit, to, slot.overlap);
      if (changes) tell(changes);
    }
  }
}

async function ensureRepo(deps: ChatDeps, project: ChatTarget["project"]): Promise<void> {
  try {
    await deps.ensureRepo(project);
  } catch (error) {
    deps.log.warn("chat_repo_failed", { name: errorName(error) });
  }
}

/** A team that cannot be asked may well be at work. */
async function isTeamActive({ team, log }: ChatDeps, projectId: string): Promise<boolean> {
  try {
    return await team.isActive(projectId);
  } catch (error) {
    log.warn("chat_team_active_failed", { name: errorName(error) });
    return true;
  }
}

/** Work that commits in the folder, and is soon over. */
const COMMITTERS = /^(?:merge|adopt)-/;
const MERGE_POLL_MS = 250;
const MERGE_WAIT_MS = 120_000;

/**
 * Waits until no merge commits in the folder: a save point in its midst would keep a half-merged
 * project. False when the merge does not come to an end.
 */
async function waitForMerge(folder: string, lock: LockPorts): Promise<boolean> {
  for (let waited = 0; ; waited += MERGE_POLL_MS) {
    const holder = await projectLockHolder({ root: folder }, lock);
    if (!holder || !COMMITTERS.test(holder.runId)) return true;
    if (waited >= MERGE_WAIT_MS) return false;
    await pause(MERGE_POLL_MS);
  }
}

/** The states in which the team itself changes the folder. */
const LEAK_CHECK_SKIPPED_STATES: ReadonlySet<unknown> = new Set<TeamStateName>([
  "building",
  "built",
  "evidence_ready",
]);

/** What cannot be told is null: then nothing is concluded from it. */
async function lookAt(git: ChatGit, team: ChatTeam, projectId: string): Promise<WatchedFolder> {
  const [own, status, head, teamState] = await Promise.allSettled([
    git.isRepo(),
    git.status(),
    git.head(),
    (async () => team.runState(projectId))(),
  ]);
  const known = <T>(result: PromiseSettledResult<T>) =>
    result.status === "fulfilled" ? result.value : null;
  return {
    status: known(own) ? known(status) : null,
    head: known(head),
    teamState: known(teamState),
  };
}

/** Whether somebody who should only read has changed the folder. */
function hasLeaked(before: WatchedFolder, after: WatchedFolder): boolean {
  if (
    LEAK_CHECK_SKIPPED_STATES.has(before.teamState) ||
    LEAK_CHECK_SKIPPED_STATES.has(after.teamState)
  )
    return false;
  return before.status !== null && after.status !== null && before.status !== after.status;
}

const CHANGES_MAX = 50;

/** What lies between the save points before and after a run; null when nothing does. */
async function changesNotice(
  git: Pick<ChatGit, "changes">,
  from: string | null,
  to: string | null,
  shared: boolean,
): Promise<ChatNotice | null> {
  if (from === null || to === null) return { type: "changesNoBasis" };
  if (from === to) return null;
  try {
    const files = await git.changes(from, to);
    if (files.length === 0) return null;
    const more = files.length - CHANGES_MAX;
    return {
      type: "changes",
      from,
      to,
      files: files.slice(0, CHANGES_MAX),
      ...(more > 0 && { more }),
      ...(shared && { shared }),
    };
  } catch {
    return { type: "changesNoBasis" };
  }
}
