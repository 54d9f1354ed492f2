import type { ModelChoice, ProfileView } from "@app/shared/ipc/accounts";
import type { IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { ChangeEntry } from "@app/shared/ipc/chat-records";
import type { ChatCommand } from "@app/shared/ipc/chat";
import type { TaskView } from "@app/shared/ipc/tasks";
import type { ProfileMode } from "@app/shared/runs/error-cards";
import type {
  Effort,
  ErrorCategory,
  ProviderId,
  RunCost,
  RunStatus,
  TodoEvent,
  ToolKind,
} from "@app/shared/runs/run-events";
import type { Headline } from "../approvals/approval-words.ts";
import type { ContextMeterValue } from "./run/context-reading.ts";

export type StepState = "running" | "done" | "failed" | "stopped";

export interface RunStep {
  readonly type: "step";
  readonly kind: ToolKind;
  readonly target: string;
  readonly description?: string;
  readonly state: StepState;
}

/** What the AI wrote between two steps. */
export interface RunNote {
  readonly type: "note";
  readonly text: string;
}

export type RunEntry = RunStep | RunNote;

/** How one AI run goes. */
export interface RunRecord {
  readonly entries: readonly RunEntry[];
  /** Written since the last step; it becomes a note, or the answer. */
  readonly pending: string;
  readonly provider?: ProviderId;
  readonly todo?: TodoEvent["items"];
  readonly ended?: RunStatus;
}

export const NEW_RUN: RunRecord = { entries: [], pending: "" };

/** Who wrote an answer. */
export interface AnswerCaption {
  readonly provider?: ProviderId;
  readonly model?: string;
  readonly defaultModel?: string;
}

/** The account of a run, as its error card needs it. */
export interface RunProfile {
  readonly profile?: string;
  readonly profileId?: string;
  readonly mode?: ProfileMode;
}

interface OfRun {
  readonly runId: string;
}
/** Set when the run merges a task into its project: nobody sent it, so nobody sends it again. */
interface OfMerge {
  readonly merge?: true;
}

type Contents = {
  user: { readonly text: string; readonly attachments: number };
  text: OfRun & AnswerCaption & { readonly text: string };
  progress: OfRun;
  error: OfRun &
    OfMerge &
    RunProfile & {
      readonly category: ErrorCategory;
      readonly detail?: string;
      readonly cliModel?: string;
    };
  rateLimited: OfRun & OfMerge & { readonly resetAt?: string };
  usage: OfRun & { readonly inTok: number; readonly outTok: number; readonly cost?: RunCost };
  finished: OfRun & OfMerge & { readonly status: "error" | "interrupted" };
  compacted: OfRun;
  pythonInstall: OfRun;
  notice:
    | { readonly notice: "teamRefused"; readonly key: string; readonly blockedBy?: string }
    | { readonly notice: "leak"; readonly head?: string }
    | { readonly notice: "busy" | "savePointFailed" };
  ruleNotice: { readonly op?: "add" | "remove"; readonly text?: string; readonly code?: string };
  changes: {
    readonly from?: string;
    readonly to?: string;
    readonly files: readonly ChangeEntry[];
    readonly more?: number;
    readonly shared?: true;
  };
  merge: { readonly notice: "adopted" | "merged" | "waiting" | "resolving" };
  mergeNeedsUser: { readonly files: readonly string[] };
  mergeFailed: unknown;
  team: { readonly teamRunId: string };
  teamQuestion: { readonly teamRunId: string; readonly text: string };
  approvalNote: { readonly allowed: boolean; readonly headline: Headline };
};

type Card = {
  [K in keyof Contents]: { readonly kind: K } & Contents[K];
}[keyof Contents];

/** What a card says, before it has its place. */
export type CardContent = Card;
/** One entry of the transcript. A later card has a larger id. */
export type TranscriptCard = Card & { readonly id: number };
export type CardOf<K extends Card["kind"]> = Extract<TranscriptCard, { readonly kind: K }>;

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
