import { COMPANY_PROJECT_ID } from "@app/shared/ipc/company";
import { POSTING_PROJECT_ID } from "@app/shared/ipc/posting";

/** The app's own projects, whose chats have no tasks and no history. */
export const INTERNAL_PROJECT_IDS: ReadonlySet<string> = new Set([
  POSTING_PROJECT_ID,
  COMPANY_PROJECT_ID,
]);
