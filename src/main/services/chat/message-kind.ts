import { stagePack } from "@app/shared/company/stage-packs";
import type { ChatSendRequest } from "@app/shared/ipc/chat";
import { COMPANY_PROJECT_ID } from "@app/shared/ipc/company";
import { POSTING_PROJECT_ID } from "@app/shared/ipc/posting";
import { INTERNAL_PROJECT_IDS } from "../projects/internal-projects.ts";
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
export function messageKind(request: ChatSendRequest, hasCompany: boolean): MessageKind {
  const { projectId, stage, command = false, postMode = false, runMode, taskId } = request;
  const internal = INTERNAL_PROJECT_IDS.has(projectId);
  const posting = postMode && projectId === POSTING_PROJECT_ID;
  const hasRunMode = !command && stage === undefined && !posting;
  if (command && stage !== undefined) throw badRequest();
  if (runMode !== undefined && !hasRunMode) throw badRequest();
  if (stage !== undefined || projectId === COMPANY_PROJECT_ID) {
    if (projectId !== COMPANY_PROJECT_ID || stage === undefined || !hasCompany)
      throw chatRefusal("company.error.stage_project");
    if (!stagePack(stage)) throw chatRefusal("company.error.bad_stage");
  }
  if (internal && taskId !== undefined) throw chatRefusal("tasks.error.notFound");
  return { internal, stage: stage ?? null, command, hasRunMode };
}
