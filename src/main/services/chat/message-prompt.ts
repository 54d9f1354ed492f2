import path from "node:path";
import type { ChatSendRequest } from "@app/shared/ipc/chat";
import type { MessageKind } from "./message-kind.ts";
import type { ChatDeps } from "./ports.ts";
import type { ChatTarget } from "./target.ts";

/** What the AI tool is told of a message: the user's words with what belongs to them. */
export async function messagePrompt(
  { company }: Pick<ChatDeps, "company">,
  { text, attachments }: ChatSendRequest,
  { command, stage }: MessageKind,
  target: ChatTarget,
  instructions: string | undefined,
): Promise<string> {
  if (command) return text;
  const message = withAttachments(text, attachments, target);
  const prompt = instructions === undefined ? message : `${instructions}\n\n${message}`;
  return stage === null || !company ? prompt : company.guidePrompt(stage, prompt);
}

/** The files lie in the project folder, also for a task that works in a copy of it. */
function withAttachments(
  text: string,
  refs: readonly string[],
  { project, isCopy }: ChatTarget,
): string {
  if (refs.length === 0) return text;
  const names = refs.map((ref) => (isCopy ? path.resolve(project.path, ref) : ref));
  return `${text}\n\nAttached files (paths in this project): ${names.join(", ")}`;
}
