/*
 * Carries the state of the project's team into one chat: cards for team runs, their questions, and
 * whether the chat is read-only or speaks to the planner. Notices call show for a run, join
 * follows the history, and update brings the chat in line with the team store. What has been shown
 * is remembered here, so repeated calls add no card twice.
 */
import { isMainTask, projectTasks } from "../../tasks/tasks-state.ts";
import type { TeamModel } from "../../team/team-model.ts";
import { holdsProject, plannerChannel } from "../../team/team-run.ts";
import type { ChatCore } from "../chat-core.ts";

export type TeamFollower = ReturnType<typeof createTeamFollower>;

/** What the project's team of AIs means for this chat. */
export function createTeamFollower(core: ChatCore, team: TeamModel) {
  const { store, change, transcript, projectId, taskId } = core;
  const shown = new Set<string>();
  // The question last seen for each shown run, or undefined when it had none.
  const questions = new Map<string, string | undefined>();

  /** The chat that works in the project's own folder, as a team does. */
  function isFolderChat(): boolean {
    if (taskId === undefined) return true;
    const { tasks } = projectTasks(core.tasks.store.get(), projectId);
    // A task that isn't in the list counts as one with a folder of its own.
    return tasks.some((task) => task.id === taskId && isMainTask(task));
  }

  function tellQuestions(): void {
    const { runs } = team.store.get();
    for (const teamRunId of shown) {
      const text = runs.get(teamRunId)?.question;
      if (text !== undefined && text !== questions.get(teamRunId))
        transcript.add({ kind: "teamQuestion", teamRunId, text });
      // Stored even when undefined: a question that goes away and later comes back with the same
      // words is told again.
      questions.set(teamRunId, text);
    }
  }

  function show(teamRunId: string): void {
    if (shown.has(teamRunId)) return;
    // Must come before tellQuestions, which looks only at shown runs. The team's card is added
    // first, so its question stands below it.
    shown.add(teamRunId);
    transcript.add({ kind: "team", teamRunId });
    tellQuestions();
  }

  function update(): void {
    const { run } = team.store.get();
    const isOurs = isFolderChat();
    // A new run gets its card by itself only in a chat that has shown a team before; otherwise a
    // notice or join has to bring it.
    if (run?.job && isOurs && shown.size > 0) show(run.runId);
    tellQuestions();
    if (!run) return;
    // A chat outside the project's folder keeps its own value and has no planner.
    const readOnly = isOurs ? holdsProject(run) : store.get().readOnly;
    const planner = isOurs ? plannerChannel(run) : undefined;
    if (readOnly !== store.get().readOnly || planner !== store.get().planner)
      change({ readOnly, planner });
  }

  return {
    show,
    update,
    /** After the history: the current run has its card even if nothing announced it. */
    join(): void {
      const { run } = team.store.get();
      if (run && isFolderChat()) show(run.runId);
      update();
    },
    // The live set, not a copy, so it grows with later calls of show.
    runIds: (): ReadonlySet<string> => shown,
  };
}
