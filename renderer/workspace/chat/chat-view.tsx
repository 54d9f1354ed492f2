import { useModel } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { getChatModel, type ChatModel } from "./chat-model.ts";
import { Composer } from "./composer/composer.tsx";
import type { FileLinks } from "./transcript/file-link.ts";
import { TranscriptView } from "./transcript/transcript-view.tsx";

export interface ChatViewProps {
  /** Mounted by whoever shows the chat. */
  readonly model: ChatModel;
  readonly locale: string;
  /** A plan that waits for an answer is shown beside the chat instead of in it. */
  readonly planInPane?: boolean;
  /** Has to be the same object from one drawing to the next, or the whole chat is drawn anew. */
  readonly fileLinks?: FileLinks;
}

/** A conversation with an AI that works in a project. */
export function ChatView({ model, locale, planInPane, fileLinks }: ChatViewProps) {
  return (
    <div className="chat" data-ai-bounds>
      <TranscriptView key={model.scrollKey} model={model} locale={locale} fileLinks={fileLinks} />
      <Composer model={model} locale={locale} planInPane={planInPane} />
    </div>
  );
}

export interface TaskChatProps extends Omit<ChatViewProps, "model"> {
  readonly bridge: PageBridge;
  readonly projectId: string;
  readonly taskId: string;
}

/** The chat of one task, loaded when it is shown. */
export function TaskChat({ bridge, projectId, taskId, ...view }: TaskChatProps) {
  const model = useModel(
    () => getChatModel(bridge, projectId, taskId),
    [bridge, projectId, taskId],
  );
  return <ChatView model={model} {...view} />;
}
