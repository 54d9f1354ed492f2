import { IPC_CHANNELS, checkResponse, requestValidators } from "@app/shared/ipc/channels";
import type { Handlers, IpcChannel } from "@app/shared/ipc/channels";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import type { IpcAnswer, IpcError } from "@app/shared/ipc/errors";
import type { Logger } from "@app/shared/log";
import type { Contents } from "@app/shell/shell";
import { describeError } from "../log/describe-error.ts";

/** A channel without a handler is not served by this build. */
export type IpcHandlers = Partial<Handlers>;

/** The shell's request channel: one answering function a channel name. */
export interface RequestRegistry<Sender> {
  handle(channel: string, answer: (sender: Sender, request: unknown) => Promise<IpcAnswer>): void;
}

export interface FrameOptions<Sender> {
  readonly log: Logger;
  isTrustedSender(sender: Sender): boolean;
  /** An answer of the wrong shape is refused, not only logged. */
  readonly strictResponses?: boolean;
  readonly observe: FrameObserver;
}

/** Hears every answer to the page. */
export type FrameObserver = (channel: IpcChannel, request: unknown, answer: IpcAnswer) => void;

/** Serves every request channel; one place refuses foreign senders, bad requests and bad answers. */
export function registerIpc<Sender>(
  registry: RequestRegistry<Sender>,
  handlers: IpcHandlers,
  options: FrameOptions<Sender>,
): void {
  const { log, isTrustedSender, strictResponses = false, observe } = options;
  for (const channel of IPC_CHANNELS)
    registry.handle(channel, async (sender, request) => {
      if (!isTrustedSender(sender)) {
        log.warn("ipc_forbidden", { channel });
        return refusal({ code: "forbidden" });
      }
      const answer = await dispatch(channel, request, handlers, log, strictResponses);
      try {
        observe(channel, request, answer);
      } catch {
        log.warn("ipc_observe_failed", { channel });
      }
      return answer;
    });
}

/** Answers one request; whatever the handler does becomes an answer. */
export async function dispatch(
  channel: IpcChannel,
  request: unknown,
  handlers: IpcHandlers,
  log: Logger,
  strictResponses = false,
): Promise<IpcAnswer> {
  if (!requestValidators[channel](request)) {
    log.warn("ipc_invalid", { channel });
    return refusal({ code: "invalid_request" });
  }
  const handler = handlers[channel] as ((request: unknown) => unknown) | undefined;
  if (!handler) return refusal({ code: "not_implemented" });
  try {
    const data = await handler(request);
    const check = checkResponse(channel, data);
    if (!check.ok) {
      log[strictResponses ? "error" : "warn"]("ipc_response_invalid", {
        channel,
        path: check.path,
      });
      if (strictResponses) return refusal({ code: "failed", key: "errors.unknown" });
    }
    return { ok: true, data };
  } catch (error) {
    if (error instanceof IpcHandlerError) return refusal(errorOf(error));
    log.error("ipc_handler_failed", { channel, ...describeError(error) });
    return refusal({ code: "failed", key: "errors.unknown" });
  }
}

function refusal(error: IpcError): IpcAnswer {
  return { ok: false, error };
}

/** Extras complete the text of the key; without a key there is nothing to complete. */
function errorOf({ code, key, reason, blockers, blockedBy }: IpcHandlerError): IpcError {
  if (!key) return { code };
  return {
    code,
    key,
    ...(reason !== undefined && { reason }),
    ...(blockers !== undefined && { blockers }),
    ...(blockedBy !== undefined && { blockedBy }),
  };
}

type Answer = (sender: Contents, request: unknown) => Promise<unknown>;

export interface PageRequests extends RequestRegistry<Contents> {
  /** Serves this page's requests; a name that nobody registered is no channel. */
  serve(page: Contents): void;
}

/** The request channels, whichever page is being served. */
export function createRequestRegistry(): PageRequests {
  const answers = new Map<string, Answer>();
  return {
    handle: (channel, answer) => void answers.set(channel, answer),
    serve(page) {
      page.handle(async (channel, request) => {
        const answer = answers.get(channel);
        if (!answer) throw new Error("invalid_request");
        return answer(page, request);
      });
    },
  };
}
