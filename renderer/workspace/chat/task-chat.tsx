/*
 * Finds the chat model for a bridge, project and task and hands it to ChatView with the remaining
 * props.
 */
import { useModel } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { getChatModel } from "./chat-model.ts";
import { ChatView, type ChatViewProps } from "./chat-view.tsx";

export interface TaskChatProps extends Omit<ChatViewProps, "model"> {
  readonly bridge: PageBridge;
  readonly projectId: string;
  readonly taskId: string;
}

/** The chat of one task, loaded when it is shown. */
export function TaskChat({ bridge, projectId, taskId, ...view }: TaskChatProps) {
  // The list names all that the getter uses; without taskId in it, another task could keep the
  // former model.
  const model = useModel(
    () => getChatModel(bridge, projectId, taskId),
    [bridge, projectId, taskId],
  );
  return <ChatView model={model} {...view} />;
}
