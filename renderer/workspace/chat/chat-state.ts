import type { ModelChoice, ProfileView } from "@app/shared/ipc/accounts";
import type { IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { ChatCommand } from "@app/shared/ipc/chat";
import type { TaskView } from "@app/shared/ipc/tasks";
import type { Effort, ProviderId } from "@app/shared/runs/run-events";
import type { TranscriptCard } from "./card-kinds.ts";
import type { ContextMeterValue } from "./run/context-reading.ts";
import type { RunRecord } from "./run/run-record.ts";

type SendRequest = IpcRequest<"chat.send">;

/** What was chosen for a message when it was written. */
export type SendOptions = Pick<
  SendRequest,
  "model" | "effort" | "newConversation" | "command" | "runMode" | "runModeGen"
> & {
  /** The account whose mode `runMode` is. */
  readonly runModeProfile?: string;
};

/** A message that was sent, as it would be sent again. */
export interface SentRequest extends SendOptions {
  readonly text: string;
  readonly attachments: readonly string[];
  readonly profileId?: string;
}

export interface QueuedMessage extends SentRequest {
  readonly id: number;
}

/** A message waits for a free place among the project's runs, or for the task's merge. */
export type WaitingReason = "turn" | "merge";

export interface ChatState {
  /** The accounts and what was said before have been asked for. */
  readonly loaded: boolean;
  readonly profiles: readonly ProfileView[];
  readonly profileId?: string;
  /** The account that a new chat would take. */
  readonly leadProfileId?: string;
  readonly models: Readonly<Partial<Record<ProviderId, readonly ModelChoice[]>>>;
  readonly providerLogos?: IpcData<"app.brand">["providerLogos"];
  readonly model?: string;
  readonly effort?: Effort;

  readonly cards: readonly TranscriptCard[];
  readonly runs: ReadonlyMap<string, RunRecord>;
  readonly activeRunId?: string;
  readonly activeRunStartedAt?: number;
  readonly meter?: ContextMeterValue;
  readonly awayFromLatest?: true;

  readonly queue: readonly QueuedMessage[];
  /** The queue waits for the user. */
  readonly queueHeld: boolean;
  readonly waiting?: WaitingReason;
  readonly attachments: readonly string[];
  readonly errorKey?: string;
  /** The account that stands in the way. */
  readonly errorBy?: string;
  readonly errorDetail?: string;
  /** This account's consent is missing. */
  readonly g1Blocked?: string;

  /** A team holds the project. */
  readonly readOnly: boolean;
  /** The team's planner waits: messages go there. */
  readonly planner?: "question" | "plan";
  readonly merge?: Pick<TaskView, "files"> & { readonly state: TaskView["merge"] };

  readonly runMode?: {
    readonly profileId: string;
    readonly id: string;
    readonly gen?: number;
  };
  /** The mode from which each provider went into planning. */
  readonly planReturn: Readonly<Partial<Record<ProviderId, string>>>;
  /** A plan that waits for the user's word. */
  readonly planReady?: { readonly runId: string; readonly text: string };
  readonly planNotes?: string;
  readonly modeOpen?: true;
  readonly pickerOpen: boolean;
  readonly pickerSub?: "effort" | "older";
  readonly pickerNarrow?: true;
  /** The last change of account, and the card that it answered. */
  readonly switched?: { readonly from: string; readonly to: string; readonly cardId?: number };

  readonly commands?: { readonly profileId: string; readonly list: readonly ChatCommand[] };
  readonly files?: { readonly query: string; readonly list: readonly string[] };
}

export const INITIAL_CHAT_STATE: ChatState = {
  loaded: false,
  profiles: [],
  models: {},
  cards: [],
  runs: new Map(),
  queue: [],
  queueHeld: false,
  attachments: [],
  readOnly: false,
  planReturn: {},
  pickerOpen: false,
};
