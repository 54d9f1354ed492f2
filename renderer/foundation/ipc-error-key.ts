import type { IpcError } from "@app/shared/ipc/errors";

/** The text that tells a refusal; nothing for a cancelled request, which the person ended themselves. */
export function ipcErrorKey(error: Pick<IpcError, "code" | "key">): string | undefined {
  if (error.code === "cancelled") return undefined;
  return error.key ?? `ui.error.${error.code}`;
}
