import { IpcHandlerError } from "@app/shared/ipc/errors";

export type TaskErrorKey =
  | `tasks.error.${"loose" | "notFound" | "storeUnreadable" | "tooMany"}`
  | "errors.unknown";

/** What an operation on tasks throws to refuse. */
export const taskRefusal = (key: TaskErrorKey): IpcHandlerError =>
  new IpcHandlerError("failed", key);
