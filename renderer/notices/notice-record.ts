import type { IpcError } from "@app/shared/ipc/errors";
import { ipcErrorKey } from "../foundation/ipc-error-key.ts";
import type { TextVars } from "../foundation/translator.ts";
import { errorSignature } from "./error-signature.ts";

/** A failed request, as a model keeps it until it succeeds or the person puts it away. */
export interface NoticeRecord {
  /** The operation: a channel-like word, optionally with the id of what it was done to. */
  readonly op: string;
  readonly cause: { readonly key: string; readonly vars: TextVars };
  readonly signature: string;
  /** How many times in a row the operation failed in this way. */
  readonly count: number;
  /** The id of the thing beside which the notice belongs. */
  readonly scope?: string;
}

export interface RepeatCounter {
  readonly record: (op: string, signature: string) => number;
  readonly succeeded: (op: string) => void;
}

/** One for each model: tells a failure that comes back from a new one. */
export function createRepeatCounter(): RepeatCounter {
  const last = new Map<string, { readonly signature: string; readonly count: number }>();
  return {
    record(op, signature) {
      const before = last.get(op);
      const count = before?.signature === signature ? before.count + 1 : 1;
      last.set(op, { signature, count });
      return count;
    },
    succeeded: (op) => void last.delete(op),
  };
}

/** Nothing for a cancelled request: it is no failure, and not counted. */
export function noticeFromIpcError(
  counter: RepeatCounter,
  op: string,
  error: IpcError,
  scope?: string,
): NoticeRecord | undefined {
  const key = ipcErrorKey(error);
  if (key === undefined) return undefined;
  const { code, reason } = error;
  const signature = errorSignature({ kind: "ipc", code, key: error.key, reason });
  return {
    op,
    cause: { key, vars: {} },
    signature,
    count: counter.record(op, signature),
    ...(scope !== undefined && { scope }),
  };
}

/**
 * The notice, when it belongs to the asking place: one with a scope beside that thing, one without
 * where the screen shows `errorKey`, as long as no later failure has taken its place.
 */
export function noticeInScope(
  notice: NoticeRecord | undefined,
  errorKey?: string,
  scope?: string,
): NoticeRecord | undefined {
  if (!notice) return undefined;
  const belongs =
    notice.scope === undefined ? notice.cause.key === errorKey : notice.scope === scope;
  return belongs ? notice : undefined;
}
