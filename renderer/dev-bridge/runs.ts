import type { IpcRequest } from "@app/shared/ipc/channels";
import type { RunEvent } from "@app/shared/runs/run-events";
import type { World } from "./world.ts";

/** Who answers the messages of the chats. */
export interface Runs {
  /** Answers the new run's id. */
  readonly start: (request: IpcRequest<"chat.send">) => string;
  readonly stop: (runId: string) => void;
  readonly answer: (request: IpcRequest<"chat.answerApproval">) => void;
  /** The runs of a task that have not ended. */
  readonly active: (projectId: string, taskId: string) => readonly string[];
  /** Whether a run of the project waits for the user. */
  readonly waits: (projectId: string) => boolean;
}

/** An AI that repeats what it is told, at once: all that most tests need. */
export function echoRuns(world: World): Runs {
  return {
    start({ text }) {
      const runId = world.freshId("run");
      const events: readonly RunEvent[] = [
        { type: "run_started", sessionId: runId, provider: "claude" },
        { type: "text_delta", text },
        { type: "run_finished", status: "success", sessionId: runId },
      ];
      world.emitSoon(...events.map((event) => ({ kind: "run", runId, event }) as const));
      return runId;
    },
    stop() {},
    answer() {},
    active: () => [],
    waits: () => false,
  };
}
