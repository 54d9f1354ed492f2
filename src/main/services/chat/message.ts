import path from "node:path";
import { COMPANY_PROJECT_ID } from "@app/shared/ipc/company";
import { stagePack } from "@app/shared/company/stage-packs";
import { cutUnits } from "@app/shared/text-length";
import type { ChatSendRequest } from "@app/shared/ipc/chat";
import { TASK_TITLE_MAX } from "@app/shared/ipc/tasks";
import { POSTING_PROJECT_ID } from "@app/shared/ipc/posting";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import { INTERNAL_PROJECT_IDS } from "../projects/internal-projects.ts";
import { titleFromMessage, uniqueTitle } from "../tasks/task-titles.ts";
import type { ChatTarget } from "./chat-run.ts";
import type { ChatDeps, ChatTasks } from "./ports.ts";
import { badRequest, chatRefusal } from "./refusal.ts";

/** What a message asks for, as far as its request alone tells. */
export interface MessageKind {
  /** It goes to one of the app's own projects. */
  readonly internal: boolean;
  /** The stage of the company compass through which it guides. */
  readonly stage: number | null;
  /** The text is a command of the AI tool. */
  readonly command: boolean;
  /** The user chose how freely the AI may work. */
  readonly hasRunMode: boolean;
}

/** Refuses a request whose parts don't go together. */
export function messageKind(request: ChatSendRequest): MessageKind {
  const { projectId, stage, command = false, postMode = false, runMode, taskId } = request;
  const internal = INTERNAL_PROJECT_IDS.has(projectId);
  const posting = postMode && projectId === POSTING_PROJECT_ID;
  const hasRunMode = !command && stage === undefined && !posting;
  if (command && stage !== undefined) throw badRequest();
  if (runMode !== undefined && !hasRunMode) throw badRequest();
  if (stage !== undefined || projectId === COMPANY_PROJECT_ID) {
    if (projectId !== COMPANY_PROJECT_ID || stage === undefined)
      throw chatRefusal("company.error.stage_project");
    if (!stagePack(stage)) throw chatRefusal("company.error.bad_stage");
  }
  if (internal && taskId !== undefined) throw chatRefusal("tasks.error.notFound");
  return { internal, stage: stage ?? null, command, hasRunMode };
}

/** What the AI tool is told of a message: the user's words with what belongs to them. */
export async function messagePrompt(
  { company }: Pick<ChatDeps, "company">,
  { text, attachments }: ChatSendRequest,
  { command, stage }: MessageKind,
  target: ChatTarget,
  instructions: string | null,
): Promise<string> {
  if (command) return text;
  const message = withAttachments(text, attachments, target);
  const prompt = instructions === null ? message : `${instructions}\n\n${message}`;
  return stage === null ? prompt : company.guidePrompt(stage, prompt);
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

/** Puts a message into its task's chat. A task without a title is named after it. */
export async function keepMessage(
  { store, history }: ChatTasks,
  { id }: TaskRecord,
  { projectId, profileId, text, attachments, model, effort }: ChatSendRequest,
): Promise<void> {
  await store.update(projectId, id, (record, others) => {
    const named = { ...record, lastProfileId: profileId };
    if (record.title !== "" || record.titleSet) return named;
    const title = uniqueTitle(titleFromMessage(text), others);
    return { ...named, title: cutUnits(title, TASK_TITLE_MAX) };
  });
  await history.append(projectId, id, {
    type: "user",
    text,
    attachments,
    profileId,
    ...(model !== undefined && { model }),
    ...(effort !== undefined && { effort }),
  });
}
