/** Why a request was refused, in the words the page can act on. */
export const IPC_ERROR_CODES = [
  "invalid_request",
  "forbidden",
  "not_implemented",
  "cancelled",
  "unsupported",
  "failed",
] as const;

export type IpcErrorCode = (typeof IPC_ERROR_CODES)[number];

/** One thing that keeps a project from being removed. */
export interface Blocker {
  readonly kind: "team_run" | "chat_run" | "merge_waiting" | "copy_task" | "preview" | "held_post";
  readonly count: number;
  readonly ids?: readonly string[];
}

export interface IpcErrorExtras {
  readonly reason?: string;
  readonly blockers?: readonly Blocker[];
  /** The profile that was kept when a duplicate account was refused. */
  readonly blockedBy?: string;
}

export interface IpcError extends IpcErrorExtras {
  readonly code: IpcErrorCode;
  readonly key?: string;
}

export type IpcAnswer<T = unknown> =
  | { readonly ok: true; readonly data: T }
  | { readonly ok: false; readonly error: IpcError };

/** What a request handler throws to refuse. */
export class IpcHandlerError extends Error {
  override readonly name = "IpcHandlerError";
  readonly code: IpcErrorCode;
  declare readonly key?: string;
  declare readonly reason?: string;
  declare readonly blockers?: readonly Blocker[];
  declare readonly blockedBy?: string;

  constructor(code: IpcErrorCode, key?: string, extras: IpcErrorExtras = {}) {
    super(code);
    this.code = code;
    if (key !== undefined) this.key = key;
    if (extras.reason !== undefined) this.reason = extras.reason;
    if (extras.blockers !== undefined) this.blockers = extras.blockers;
    if (extras.blockedBy !== undefined) this.blockedBy = extras.blockedBy;
  }
}
