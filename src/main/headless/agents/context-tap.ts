/*
 * Completes the context events of a run and passes other events on untouched. A context event
 * without a time gets one. For Codex, the figures are taken from the thread's rollout file, which
 * is found through the account's folder and the session id of run_started. When that lookup fails,
 * a warning is logged and the event keeps the figures it came with, so the run goes on.
 */
import { join } from "node:path";
import { findRollout, readTail } from "@app/adapters/codex-thread-log";
import { isWholeBetween, parseRecord, recordOf } from "@app/core/parsers/run-parser";
import type { EventLog } from "@app/shared/log";
import type { Adapter, RunHandle } from "@app/shared/runs/adapter";
import type { ContextEvent, ProviderId, RunEvent } from "@app/shared/runs/run-events";
import { errorName } from "../../log/error-name.ts";
import { tapRunsOf } from "./wrapped-run.ts";

type ContextFigures = Partial<Pick<ContextEvent, "usedTok" | "windowTok">>;

export interface ContextTapDeps {
  /** An account's own folder; none for the tool's usual login. */
  readonly folderOf: (profileId: string) => Promise<string | null | undefined>;
  readonly log: EventLog;
  readonly now?: () => number;
}

/** The adapter, whose runs tell when the model's context was how full; Codex knows it best itself. */
export function tapContext(adapter: Adapter, provider: ProviderId, deps: ContextTapDeps): Adapter {
  return tapRunsOf(adapter, (run, profileId) => tapped(run, provider, profileId, deps));
}

async function* tapped(
  run: RunHandle,
  provider: ProviderId,
  profileId: string,
  deps: ContextTapDeps,
): AsyncGenerator<RunEvent> {
  const { now = Date.now } = deps;
  // Set by run_started, which therefore has to come before the context events that need it.
  let thread = "";
  for await (const event of run) {
    if (event.type === "run_started") thread = event.sessionId;
    if (event.type !== "context") {
      yield event;
      continue;
    }
    const figures = provider === "codex" ? await codexFigures(profileId, thread, deps) : {};
    // The figures come last and so win over the event's own. When the file yields only windowTok,
    // the event's usedTok stays.
    yield { ...event, at: event.at ?? new Date(now()).toISOString(), ...figures };
  }
}

async function codexFigures(
  profileId: string,
  thread: string,
  { folderOf, log }: ContextTapDeps,
): Promise<ContextFigures> {
  const failed = (name: string): ContextFigures => {
    log.warn("context_tap_failed", { name });
    return {};
  };
  try {
    const home = await folderOf(profileId);
    const file = home ? await findRollout(join(home, "sessions"), thread) : null;
    if (file === null) return failed("NoRollout");
    return (await readRollout(file)) ?? failed("NoRecord");
  } catch (error) {
    return failed(errorName(error));
  }
}

/** What Codex last wrote about a thread's context; null when it wrote nothing. */
export async function readRollout(file: string): Promise<ContextFigures | null> {
  let start: ContextFigures | null = null;
  // Goes from the last line backwards, so the first usable count is the one written last.
  for (const line of (await readTail(file)).toReversed()) {
    const counts = line.includes('"token_count"');
    // A cheap text test spares parsing most lines. Because the words may also occur inside other
    // content, the type is checked again after parsing. Once a start is found, earlier ones are
    // skipped.
    if (!counts && (start || !line.includes('"task_started"'))) continue;
    const record = parseRecord(line);
    if (record?.type !== "event_msg") continue;
    const payload = recordOf(record.payload);
    // A count without info is passed over and the search goes on further up. The last test is
    // there for null, whose typeof is "object" too.
    if (payload.type === "token_count" && typeof payload.info === "object" && payload.info) {
      const info = recordOf(payload.info);
      return {
        ...windowOf(info.model_context_window),
        ...usedOf(recordOf(info.last_token_usage).input_tokens),
      };
    }
    // Kept as a fallback that tells the window's size only; a usable count further up still goes
    // before it.
    if (payload.type === "task_started") start ??= windowOf(payload.model_context_window);
  }
  return start;
}

const windowOf = (value: unknown): ContextFigures =>
  isWholeBetween(value, 1_000, 100_000_000) ? { windowTok: value } : {};
const usedOf = (value: unknown): ContextFigures =>
  isWholeBetween(value, 0, 10_000_000) ? { usedTok: value } : {};
