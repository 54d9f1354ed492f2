import { chatRunNote } from "@app/core/prompt/lead-note";
import type { ProjectView } from "@app/shared/ipc/projects";
import { projectRunner } from "../../headless/agents/project-runner.ts";
import type { RunnerDeps } from "../../headless/agents/project-runner.ts";
import type { ChatDeps } from "./ports.ts";

export interface ChatRunnerDeps {
  readonly runs: RunnerDeps;
  readonly teamTag: string;
  /** Tells the AI where to read about the app itself. */
  readonly guideNote?: string;
  /** The app's rules for a chat's AI, and the user's own for the project. */
  readonly rulesBlock?: (project: ProjectView) => Promise<string>;
}

/** Starts the runs of the chats. Those of the app's own projects are told nothing of a chat's part. */
export function createChatRunner(deps: ChatRunnerDeps): ChatDeps["runner"] {
  const { runs, teamTag, guideNote, rulesBlock } = deps;
  return (project, runId, { modeRequired, ...kind }) => {
    const root = project.path;
    return projectRunner(
      {
        ...runs,
        ...(modeRequired && { modeRequired }),
        ...(rulesBlock && !kind.internal && { rulesBlock: () => rulesBlock(project) }),
      },
      kind.copy ? { root: kind.copy.folder, memoryRoot: root } : { root },
      runId,
      undefined,
      chatRunNote(kind, teamTag, guideNote),
    );
  };
}
