import type { ChangeEntry } from "@app/shared/ipc/chat-records";
import type { ProfileMode } from "@app/shared/runs/error-cards";
import type { ErrorCategory, ProviderId, RunCost } from "@app/shared/runs/run-events";
import type { Headline } from "../approvals/approval-words.ts";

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

/**
 * What a card of each kind says. A new kind begins with a line here; `transcript/chat-card.tsx`
 * then has to draw it.
 */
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
