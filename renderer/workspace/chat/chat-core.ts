import type { ProviderId } from "@app/shared/runs/run-events";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore } from "../../foundation/store.ts";
import { getTasksModel } from "../tasks/tasks-model.ts";
import type { AnswerCaption, RunProfile } from "./card-kinds.ts";
import { createTranscript } from "./card-writer.ts";
import { INITIAL_CHAT_STATE, type ChatState, type SentRequest } from "./chat-state.ts";

/** What is known of a run beside its progress. */
export interface RunAbout {
  readonly sent?: SentRequest;
  readonly profile?: RunProfile;
  readonly caption?: AnswerCaption;
  /** The model that the run itself named. */
  readonly model?: string;
}

export type ChatCore = ReturnType<typeof createChatCore>;

/** What the parts of one chat's model share. */
export function createChatCore(bridge: PageBridge, projectId: string, taskId?: string) {
  const store = createStore<ChatState>(INITIAL_CHAT_STATE);
  const about = new Map<string, RunAbout>();
  return {
    bridge,
    store,
    projectId,
    taskId,
    /** The chat, as requests name it. */
    place: { projectId, ...(taskId !== undefined && { taskId }) },
    change: (part: Partial<ChatState>) => store.set((state) => ({ ...state, ...part })),
    transcript: createTranscript(store),
    tasks: getTasksModel(bridge),

    about: (runId: string): RunAbout => about.get(runId) ?? {},
    learn: (runId: string, part: RunAbout) =>
      void about.set(runId, { ...about.get(runId), ...part }),

    /** Runs that merge this task into its project. */
    mergeRuns: new Set<string>(),
    /** A message is on its way: the next one waits for its answer. */
    sending: false,

    providerOf: (profileId?: string): ProviderId | undefined =>
      store.get().profiles.find(({ id }) => id === profileId)?.provider,
  };
}

export const isMergeRun = ({ mergeRuns }: ChatCore, runId: string): boolean =>
  mergeRuns.has(runId) || runId.startsWith("merge-");

/** Whether the next message has to wait. */
export const isBusy = ({ store, sending }: ChatCore): boolean =>
  store.get().activeRunId !== undefined || sending;
