import type { Blocker, IpcError, IpcErrorCode } from "@app/shared/ipc/errors";

/** How a handler of the invented world refuses. */
export class FakeBridgeError extends Error {
  override readonly name = "FakeBridgeError";
  readonly code: IpcErrorCode;
  readonly key: string | undefined;
  readonly blockers: readonly Blocker[] | undefined;
  readonly reason: string | undefined;

  constructor(code: IpcErrorCode, key?: string, blockers?: readonly Blocker[], reason?: string) {
    super(code);
    this.code = code;
    this.key = key;
    this.blockers = blockers;
    this.reason = reason;
  }
}

/** What the page is told. Without a text there is nothing that blockers or a reason could explain. */
export function refusalOf(error: unknown): IpcError {
  if (!(error instanceof FakeBridgeError)) return { code: "failed" };
  const { code, key, blockers, reason } = error;
  if (!key) return { code };
  return { code, key, ...(blockers && { blockers }), ...(reason !== undefined && { reason }) };
}
