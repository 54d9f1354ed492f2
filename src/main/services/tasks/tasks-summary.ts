/*
 * Works out, for each project that is not hidden, how much is going on in it. Candidates come from
 * running chats, pending approvals, merges and projects with a main task; each gets its numbers,
 * and those with nothing to show are left out. Stored tasks and team states are fetched once,
 * while running chats and merges are asked for again during the count.
 */
import type { ProjectSummary, TasksSummary } from "@app/shared/ipc/tasks";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import {
  PHASES_AGENT_RUNNING,
  PHASES_HOLDING,
  PHASES_WAITING_USER,
} from "@app/shared/team/team-phase";
import type { TeamPhase } from "@app/shared/team/team-phase";
import type { TasksApiDeps } from "./ports.ts";
import { phaseOf } from "./task-view.ts";

const SUMMARY_MAX = 1_000;

interface TeamNow {
  readonly phase: TeamPhase | null;
  readonly holds: boolean;
}

/** A team only works where there is a main task. */
const NO_TEAM: TeamNow = { phase: null, holds: false };

/** The projects in which something runs, waits for the user, or merges. */
export async function summarize(deps: TasksApiDeps): Promise<TasksSummary> {
  const running = deps.runningProjects();
  const asking = new Set(deps.approvalProjects());
  const [{ projects: tasks }, hidden] = await Promise.all([
    deps.store.readAll(),
    deps.hiddenProjects(),
  ]);

  const mergingIn = (projectId: string): readonly TaskRecord[] => {
    const chats = deps.running(projectId);
    // A task that merges while its chat runs counts as running only, so the two numbers do not
    // overlap.
    return (tasks[projectId] ?? []).filter(
      ({ id }) => deps.merge.isMerging(projectId, id) && !chats.includes(id),
    );
  };
  const mainOf = (projectId: string) => tasks[projectId]?.find(({ place }) => place === "folder");

  const stored = Object.keys(tasks);
  const teams = new Map(
    await Promise.all(
      stored
        .filter(mainOf)
        .map(async (projectId) => [projectId, await teamIn(deps, projectId)] as const),
    ),
  );
  // A set keeps the place of the first mention, so this order is also the order of the result.
  const candidates = new Set([
    ...running.keys(),
    ...asking,
    ...stored.filter((projectId) => mergingIn(projectId).length > 0),
    ...teams.keys(),
  ]);

  const entries: ProjectSummary[] = [];
  for (const projectId of candidates) {
    if (hidden.has(projectId)) continue;
    const { phase, holds } = teams.get(projectId) ?? NO_TEAM;
    const merges = mergingIn(projectId).map(({ id }) => id);
    const busy = new Set([...deps.running(projectId), ...merges]);
    const main = mainOf(projectId);
    // A working team occupies the main task. With no chat and phase "working", `busy` is 1; a main
    // task whose chat runs too still counts once, as `busy` is a set.
    if (main && (phase === null ? holds : PHASES_AGENT_RUNNING.has(phase))) busy.add(main.id);
    const entry = {
      projectId,
      running: running.get(projectId) ?? 0,
      needsUser: asking.has(projectId) || (phase !== null && PHASES_WAITING_USER.has(phase)),
      team: holds,
      merging: merges.length,
      busy: busy.size,
      ...(phase !== null && { teamPhase: phase }),
    };
    if (entry.running > 0 || entry.needsUser || entry.team || entry.merging > 0)
      entries.push(entry);
  }
  return { projects: entries.slice(0, SUMMARY_MAX) };
}

async function teamIn(deps: TasksApiDeps, projectId: string): Promise<TeamNow> {
  const phase = await phaseOf(deps, projectId);
  // A known phase settles the matter; `teamActive` is asked only without one, and its failure
  // means no team.
  if (phase !== null) return { phase, holds: PHASES_HOLDING.has(phase) };
  try {
    return { phase, holds: await deps.teamActive(projectId) };
  } catch {
    return { phase, holds: false };
  }
}
