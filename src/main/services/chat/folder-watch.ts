import type { TeamStateName } from "@app/shared/team/team-phase";
import type { ChatGit } from "../../headless/git/chat-git.ts";
import type { ChatTeam } from "./ports.ts";

/** A folder as it was when a run began that must not change it. */
export interface WatchedFolder {
  readonly status: string | null;
  readonly head: string | null;
  readonly teamState: TeamStateName | null;
}

/** The states in which the team itself changes the folder. */
const LEAK_CHECK_SKIPPED_STATES: ReadonlySet<unknown> = new Set<TeamStateName>([
  "building",
  "built",
  "evidence_ready",
]);

/** What cannot be told is null: then nothing is concluded from it. */
export async function lookAt(
  git: ChatGit,
  team: ChatTeam | undefined,
  projectId: string,
): Promise<WatchedFolder> {
  const [own, status, head, teamState] = await Promise.allSettled([
    git.isRepo(),
    git.status(),
    git.head(),
    Promise.resolve(team?.runState(projectId)),
  ]);
  const known = <T>(result: PromiseSettledResult<T>) =>
    result.status === "fulfilled" ? result.value : null;
  return {
    status: known(own) ? known(status) : null,
    head: known(head),
    teamState: known(teamState) ?? null,
  };
}

/** Whether somebody who should only read has changed the folder. */
export function hasLeaked(before: WatchedFolder, after: WatchedFolder): boolean {
  if (
    LEAK_CHECK_SKIPPED_STATES.has(before.teamState) ||
    LEAK_CHECK_SKIPPED_STATES.has(after.teamState)
  )
    return false;
  return before.status !== null && after.status !== null && before.status !== after.status;
}
