import type { ChatNotice } from "@app/shared/ipc/chat-records";
import type { ChatSendRequest } from "@app/shared/ipc/chat";
import type { ApprovalEvent } from "@app/shared/ipc/events";
import type { RunEvent } from "@app/shared/runs/run-events";

/** What an AI asks before it goes on. */
export type Ask = Omit<ApprovalEvent, "kind" | "requestId" | "runId" | "preset">;

/** One thing that an AI does during a run. The run's start and its end come by themselves. */
export type RunStep =
  | Exclude<RunEvent, { readonly type: "run_started" | "run_finished" }>
  | { readonly type: "pause"; readonly ms: number }
  | { readonly type: "notice"; readonly notice: ChatNotice }
  /** Gives the project to the team of AIs. */
  | { readonly type: "team" }
  /** Waits for the user. Without permission the run ends with `refused`. */
  | { readonly type: "ask"; readonly ask: Ask; readonly refused?: readonly RunStep[] };

export type Reply = (request: ChatSendRequest) => readonly RunStep[];

export interface LiveSeed {
  readonly reply: Reply;
  /** Messages that go out as soon as the page is there, so that an AI is at work when one looks. */
  readonly sent?: readonly (ChatSendRequest & { readonly taskId: string })[];
  /** 1 as in life, 0 for tests, which need not wait. */
  readonly pace?: number;
}
