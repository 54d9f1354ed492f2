import type { RunEvent } from "@app/shared/runs/run-events";
import type { ChatHistory, NewChatRecord } from "../tasks/chat-history.ts";

type StoredEvent = Extract<NewChatRecord, { readonly type: "run" }>["event"];

/**
 * Keeps the events of one run in its task's chat, each after the words that it ended. The history
 * keeps the order of the calls, so nobody waits for it.
 */
export function createRunRecorder(
  history: Pick<ChatHistory, "append">,
  projectId: string,
  taskId: string,
  runId: string,
): (event: RunEvent, endedWords: string) => void {
  const keep = (record: NewChatRecord) => void history.append(projectId, taskId, record);
  return (event, endedWords) => {
    if (endedWords !== "") keep({ type: "text", runId, text: endedWords });
    const stored = storedEvent(event);
    if (stored) keep({ type: "run", runId, event: stored });
  };
}

/** Words are kept in one piece, and some things are shown only while they happen. */
function storedEvent(event: RunEvent): StoredEvent | null {
  if (event.type === "text_delta" || event.type === "approval_needed") return null;
  if (event.type === "compacted") return null;
  if (event.type !== "tool_call") return event;
  const { type, kind, target } = event;
  return { type, kind, target };
}
