/*
 * Builds one row per project from the tasks map and drops rows with nothing running, merging,
 * teamed or waiting. needsUser is widened before the filter, so a project whose only activity is a
 * waiting run still shows.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import { PHASES_WAITING_USER } from "@app/shared/team/team-phase";
import { summaryOf } from "../answers/tasks.ts";
import type { Runs } from "../runs.ts";
import type { World } from "../world.ts";

/** A project also counts while its AI waits for a word of the user. */
export const liveSummary = ({ tasks }: World, runs: Runs): Partial<Handlers<"tasks">> => ({
  "tasks.summary": () => ({
    projects: [...tasks]
      .map(([projectId, list]) => {
        const row = summaryOf(projectId, list);
        // The first task with a teamPhase decides; live-team writes it on the project's first
        // task.
        const teamPhase = list.find((task) => task.teamPhase)?.teamPhase;
        const teamWaits = teamPhase !== undefined && PHASES_WAITING_USER.has(teamPhase);
        return {
          ...row,
          needsUser: row.needsUser || teamWaits || runs.waits(projectId),
          ...(teamPhase && { teamPhase }),
        };
      })
      .filter((row) => row.running > 0 || row.needsUser || row.team || row.merging > 0),
  }),
});
