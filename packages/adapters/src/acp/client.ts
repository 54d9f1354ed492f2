/*
 * Turns the output of one agent session into run events and answers the permission requests found
 * in it. `events` runs two jobs side by side: `read` feeds lines to the connection, while
 * `driveToEnd` sends the requests one after another and waits for their answers. Both leave events
 * in `queue` through `tell`, which wakes the generator that hands them on in batches. `finished`
 * keeps a run from being closed twice, and `isClean` is checked both before a question is put and
 * before its choice is sent. `end` comes last, after the process has exited.
 */
import { classifyText } from "@app/core/parsers/failure-text";
import { commandTarget } from "@app/core/parsers/tool-target";
import { countOf, isWholeBetween, listOf, recordOf, textOf } from "@app/shared/foreign-json";
import type { JsonRecord } from "@app/shared/foreign-json";
import type { AgyApproval } from "@app/shared/runs/adapter";
import { AGY_STEP_DETAIL, RESUME_REFUSED_DETAIL } from "@app/shared/runs/error-cards";
import type { ErrorCategory, RunEvent, RunStatus, ToolKind } from "@app/shared/runs/run-events";
import { askBridge } from "./ask-bridge.ts";
import type { Ask } from "./ask-bridge.ts";
import { Connection, ConnectionClosed, INVALID_REQUEST } from "./connection.ts";
import type { RequestId } from "./connection.ts";

const LINE_MAX_BYTES = 8 * 1024 * 1024;
/**
 * Counted in bytes of the lines that led to waiting events, not in the size of the events
 * themselves.
 */
const BACKLOG_MAX_BYTES = 64 * 1024 * 1024;
const TOOL_NAME_MAX = 200;

const KINDS: Readonly<Record<string, ToolKind>> = {
  read: "read",
  search: "read",
  edit: "edit",
  delete: "edit",
  move: "edit",
  execute: "command",
  fetch: "web",
};

const CANCELLED = { outcome: { outcome: "cancelled" } } as const;

export interface AcpOptions {
  readonly cwd: string;
  readonly prompt: string;
  /**
   * When given, the session is resumed instead of newly opened, and it must come back under the
   * same id to get the prompt.
   */
  readonly resumeId?: string;
  readonly model?: string;
  /** "accept-edits" when absent. */
  readonly modeId?: string;
  readonly approval: Pick<AgyApproval, "pipe" | "token">;
  readonly write: (line: string) => void;
  readonly askTimeoutMs?: number;
  /** How much output may wait for a slow reader of the events. */
  readonly backlogBytes?: number;
}

export interface AcpClient {
  /** The run's events as they come, in batches; `onLine` hears of every line. */
  events(lines: AsyncIterable<string>, onLine: () => void): AsyncIterable<readonly RunEvent[]>;
  /** What is left to say once the process has ended. */
  end(exitCode: number): readonly RunEvent[];
  /**
   * Calls off open questions and stops the prompt, or keeps it from being sent. It tells no event
   * itself.
   */
  cancel(): void;
}

/** The id of the one option of this kind, when no other option shares it. */
function optionOf(options: unknown, kind: string): string | null {
  // With the options y (allow_once), n (reject_once) and z (allow_once), "allow_once" gives null
  // because two match. If y is the id of both the allowing and the rejecting option, the result is
  // null too, since the answer names only the id.
  const all = listOf(options).map(recordOf);
  const found = all.filter((option) => option.kind === kind);
  const id = found[0]?.optionId;
  if (found.length !== 1 || typeof id !== "string") return null;
  return all.filter((option) => option.optionId === id).length === 1 ? id : null;
}

const above0 = (value: unknown): number => Math.max(0, countOf(value));

/**
 * Drives one Antigravity session over the Agent Client Protocol: opens it, sends the prompt, tells
 * what happens, and lets the run's approval bridge decide what the tool asks. An answer that can't
 * be judged safely is never a yes.
 */
export function createAcpClient(options: AcpOptions): AcpClient {
  const { resumeId, model, approval } = options;
  // A resumed session has its id from the start, so updates that arrive before `session/resume` is
  // answered already pass the id check.
  let sessionId = resumeId ?? "";
  // The request under way. It is set before each request so that `failureDetail` can name the
  // place, such as `acp_mode`.
  let step: "initialize" | "new" | "mode" | "model" | "prompt" = "initialize";
  let prompting = false;
  let finished = false;
  let cancelled = false;
  let linesEnded = false;
  let toolFailed = false;
  let sawText = false;
  // An entry is always removed before its question is cancelled; `permission` reads the missing
  // entry as "called off".
  const asks = new Map<RequestId, Ask>();
  // Ids are never taken out again: one that was used twice stays barred for the rest of the
  // session.
  const poisoned = new Set<RequestId>();

  let queue: RunEvent[] = [];
  let waitingBytes = 0;
  let wake = (): void => {};
  const tell = (...events: readonly RunEvent[]): void => {
    queue.push(...events);
    wake();
  };

  // Cancelling resolves a question with false. Since the map is emptied first, the waiting
  // `permission` answers "cancelled" and not with the reject option.
  const cancelAsks = (): void => {
    const open = [...asks.values()];
    asks.clear();
    for (const ask of open) ask.cancel();
  };

  // Only returns the closing event; the caller has to pass it on.
  const finish = (status: RunStatus): RunEvent => {
    finished = true;
    prompting = false;
    cancelAsks();
    return { type: "run_finished", status, sessionId };
  };
  // Gives nothing once the run is finished, so late failures and a call of `end` after a normal
  // finish add no second ending.
  const fail = (category: ErrorCategory, detail: string): readonly RunEvent[] =>
    finished ? [] : [{ type: "error", category, detail }, finish("error")];
  const failureDetail = (): string =>
    step === "new" && resumeId !== undefined ? RESUME_REFUSED_DETAIL : `acp_${step}`;

  /** Only while this holds may a choice reach the tool. */
  const isClean = (id: RequestId): boolean =>
    prompting && !cancelled && !finished && !linesEnded && !poisoned.has(id);

  const connection = new Connection({
    write: options.write,
    // The connection calls this before it hands on the second request, so `permission` already
    // finds the id barred.
    onReusedId: (id) => {
      poisoned.add(id);
      const ask = asks.get(id);
      asks.delete(id);
      ask?.cancel();
    },
    onNotification: (method, params) => {
      if (method === "session/update" && params.sessionId === sessionId && !finished)
        tell(...update(recordOf(params.update)));
    },
    onRequest: (id, method, params) => {
      // Not awaited, so reading goes on and several questions can be open at once.
      if (method === "session/request_permission") void permission(id, params);
      else connection.refuseUnknown(id);
    },
  });

  const update = (told: JsonRecord): readonly RunEvent[] => {
    switch (told.sessionUpdate) {
      case "agent_message_chunk": {
        const content = recordOf(told.content);
        const text = content.type === "text" ? textOf(content.text) : "";
        if (!text) return [];
        sawText = true;
        return [{ type: "text_delta", text }];
      }
      case "tool_call": {
        const kind = KINDS[textOf(told.kind)] ?? "other";
        const target = commandTarget(textOf(told.title) || textOf(told.name));
        return [{ type: "tool_call", kind, target }];
      }
      case "tool_call_update":
        // Stays true once a step has failed; `conclude` weighs it against whether any text came.
        toolFailed ||= told.status === "failed";
        return [];
      case "usage_update": {
        const { used, size } = told;
        // A count out of range drops the event, while a bad window size only leaves `windowTok`
        // out.
        if (!isWholeBetween(used, 1, 10_000_000)) return [];
        const windowTok = isWholeBetween(size, 1_000, 100_000_000) ? { windowTok: size } : {};
        return [{ type: "context", usedTok: used, ...windowTok }];
      }
      default:
        return [];
    }
  };

  // Checked again here because the run may have been cancelled or finished while the user was
  // thinking. Then even a no goes out as "cancelled".
  const select = (id: RequestId, optionId: string): void =>
    connection.answer(id, isClean(id) ? { outcome: { outcome: "selected", optionId } } : CANCELLED);

  const permission = async (id: RequestId, params: JsonRecord): Promise<void> => {
    if (poisoned.has(id)) return connection.refuse(id, INVALID_REQUEST, "request_id_in_use");
    const yes = optionOf(params.options, "allow_once");
    const no = optionOf(params.options, "reject_once");
    if (!isClean(id) || params.sessionId !== sessionId || yes === null || no === null)
      return connection.answer(id, CANCELLED);
    const call = recordOf(params.toolCall);
    const input = recordOf(call.rawInput);
    const command = textOf(input.CommandLine);
    const runs = call.kind === "execute";
    // Without a command there is nothing the user could judge, so the tool gets its reject option
    // and the bridge isn't asked.
    if (runs && command === "") return select(id, no);
    const name = textOf(call.name).slice(0, TOOL_NAME_MAX) || "unknown";
    const ask = runs
      ? askBridge(approval, "PowerShell", { command }, options.askTimeoutMs)
      : askBridge(approval, `agy:${name}`, input, options.askTimeoutMs);
    asks.set(id, ask);
    const allowed = await ask.done;
    // The entry is gone when the run ended, was cancelled or saw this id again in the meantime;
    // the bridge's answer no longer counts.
    if (asks.get(id) !== ask) return connection.answer(id, CANCELLED);
    asks.delete(id);
    select(id, allowed ? yes : no);
  };

  const conclude = (answer: JsonRecord): readonly RunEvent[] => {
    if (finished) return [];
    const usage = recordOf(answer.usage);
    // Cached tokens are taken out of the input count: 1000 input with 800 cached gives `inTok`
    // 200, and 1000 with 1200 cached gives 0.
    const cacheTok = above0(usage.cachedReadTokens);
    const used: RunEvent = {
      type: "usage",
      inTok: Math.max(0, above0(usage.inputTokens) - cacheTok),
      outTok: above0(usage.outputTokens),
      cacheTok,
    };
    const reason = typeof answer.stopReason === "string" ? answer.stopReason : "missing";
    if (reason === "cancelled") return [used, finish("interrupted")];
    if (reason !== "end_turn") return [used, ...fail("unknown", `stop_${reason}`)];
    // A failed step makes the run fail only if the tool sent no text at all.
    if (toolFailed && !sawText) return [used, ...fail("unknown", AGY_STEP_DETAIL)];
    return [used, finish("success")];
  };

  const openSession = async (): Promise<void> => {
    const place = { cwd: options.cwd, mcpServers: [] };
    const answer = recordOf(
      await (resumeId === undefined
        ? connection.request("session/new", place)
        : connection.request("session/resume", { sessionId: resumeId, ...place })),
    );
    // An answer without an id leaves the resumed id in place.
    if (typeof answer.sessionId === "string") sessionId = answer.sessionId;
  };

  const drive = async (): Promise<void> => {
    await connection.request("initialize", {
      protocolVersion: 1,
      clientCapabilities: { fs: { readTextFile: false, writeTextFile: false }, terminal: false },
    });
    step = "new";
    await openSession();
    tell({ type: "run_started", sessionId, provider: "antigravity", ...(model && { model }) });
    // Returns without a closing event, which is then left to `end`. A session other than the one
    // asked for must not get the prompt.
    if (cancelled || (resumeId !== undefined && sessionId !== resumeId)) return;
    step = "mode";
    const modeId = options.modeId ?? "accept-edits";
    await connection.request("session/set_mode", { sessionId, modeId });
    if (model) {
      step = "model";
      await connection.request("session/set_model", { sessionId, modelId: model });
    }
    // The last point at which a cancel can keep the prompt back; from here on `cancel` has to
    // notify the tool.
    if (cancelled) return;
    step = "prompt";
    // Set before the request is written, since permission requests are turned down while it is
    // false.
    prompting = true;
    const prompt = [{ type: "text", text: options.prompt }];
    tell(...conclude(recordOf(await connection.request("session/prompt", { sessionId, prompt }))));
  };

  const driveToEnd = async (): Promise<void> => {
    try {
      await drive();
    } catch (error) {
      // When the output has ended, the process's own end says what happened.
      if (linesEnded && error instanceof ConnectionClosed) return;
      const message = error instanceof Error ? error.message : "";
      tell(...fail(classifyText(message), failureDetail()));
    }
  };

  const read = async (lines: AsyncIterable<string>, onLine: () => void): Promise<void> => {
    let stopped = false;
    // `fail` marks the run finished before the close rejects the pending request, so the failure
    // that `driveToEnd` then sees adds no second error. Later lines are still read, but dropped.
    const stop = (detail: string): void => {
      stopped = true;
      tell(...fail("unknown", detail));
      connection.close();
    };
    for await (const line of lines) {
      onLine();
      if (stopped || line.trim() === "") continue;
      const size = Buffer.byteLength(line);
      if (size > LINE_MAX_BYTES) {
        stop(failureDetail());
        continue;
      }
      const before = queue.length;
      connection.receive(line);
      // Only lines that put events in the queue while being received are counted.
      if (queue.length > before) waitingBytes += size;
      if (waitingBytes > (options.backlogBytes ?? BACKLOG_MAX_BYTES)) stop("acp_backlog");
    }
    // Must be set before the connection closes, because `driveToEnd` uses it to tell the end of
    // the output from a real failure.
    linesEnded = true;
    cancelAsks();
    connection.close();
  };

  return {
    async *events(lines, onLine) {
      let working = true;
      const work = Promise.all([read(lines, onLine), driveToEnd()]).finally(() => {
        working = false;
        wake();
      });
      while (working || queue.length > 0) {
        if (queue.length > 0) {
          // The queue is swapped before the yield, so events that arrive while the reader is busy
          // gather in a new batch and the byte count starts afresh.
          const batch = queue;
          queue = [];
          waitingBytes = 0;
          yield batch;
        } else await new Promise<void>((resolve) => (wake = resolve));
      }
      // Passes on an error from reading the lines, after the waiting events have been handed out.
      await work;
    },
    end: (exitCode) => fail("cli_crashed", `exit_${exitCode}`),
    cancel: () => {
      if (cancelled) return;
      // Set before the questions are called off, so no choice can reach the tool any more.
      cancelled = true;
      cancelAsks();
      if (prompting && !finished) connection.notify("session/cancel", { sessionId });
    },
  };
}
