import { open, readdir } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import type { SpentTokens } from "@app/core/parsers/run-parser";
import { countOf, isWholeBetween, parseRecord, recordOf } from "@app/shared/foreign-json";
import type { JsonRecord } from "@app/shared/foreign-json";
import { isRecord } from "@app/shared/ipc/guard-kit";
import type { ContextEvent } from "@app/shared/runs/run-events";

const TAIL_BYTES = 2 * 1024 * 1024;
const THREAD_ID = /^[A-Za-z0-9-]{8,80}$/;
/** Year, month and day. */
const DEPTH_MAX = 4;

async function findLog(folder: string, end: string, depth = 0): Promise<string | null> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  entries.sort((a, b) => (a.name < b.name ? 1 : -1));
  const file = entries.find(
    (entry) => entry.isFile() && entry.name.startsWith("rollout-") && entry.name.endsWith(end),
  );
  if (file) return join(folder, file.name);
  if (depth === DEPTH_MAX) return null;
  for (const entry of entries) {
    if (!entry.isDirectory()) continue;
    const found = await findLog(join(folder, entry.name), end, depth + 1);
    if (found) return found;
  }
  return null;
}

/** The log that Codex keeps of a thread, newest folders first; null when there is none. */
export const findRollout = (sessions: string, thread: string): Promise<string | null> =>
  THREAD_ID.test(thread) ? findLog(sessions, `-${thread}.jsonl`) : Promise.resolve(null);

/** The whole lines at the end of a log, which may have grown large. */
export async function readTail(path: string): Promise<readonly string[]> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const length = Math.min(size, TAIL_BYTES);
    const { buffer } = await file.read(Buffer.alloc(length), 0, length, size - length);
    const lines = buffer.toString("utf8").split("\n");
    return size > length ? lines.slice(1) : lines;
  } finally {
    await file.close();
  }
}

/** What Codex last wrote down about the tokens of a thread; null when nothing can be read. */
async function lastTokenCount(
  home: string | undefined,
  thread: string,
): Promise<JsonRecord | null> {
  try {
    const sessions = join(home ?? join(homedir(), ".codex"), "sessions");
    const log = await findRollout(sessions, thread);
    const lines = log === null ? [] : await readTail(log);
    for (const line of lines.toReversed()) {
      if (!line.includes('"token_count"')) continue;
      const { type, payload } = parseRecord(line) ?? {};
      const { type: kind, info } = recordOf(payload);
      if (type === "event_msg" && kind === "token_count" && isRecord(info)) return info;
    }
    return null;
  } catch {
    return null; // the tool's own file: a run goes on without its figures
  }
}

/** What a thread has used up to now. `home` is the account's folder, the tool's usual one when absent. */
export async function spentTokens(
  home: string | undefined,
  thread: string,
): Promise<SpentTokens | null> {
  const info = await lastTokenCount(home, thread);
  if (!info) return null;
  const total = recordOf(info.total_token_usage);
  return {
    input: countOf(total.input_tokens),
    cachedInput: countOf(total.cached_input_tokens),
    cacheWrite: countOf(total.cache_write_input_tokens),
    output: countOf(total.output_tokens),
  };
}

/** How full the model's context is: the last request's input, not the sum of all requests. */
export async function threadContext(
  home: string | undefined,
  thread: string,
): Promise<ContextEvent | null> {
  const info = await lastTokenCount(home, thread);
  const usedTok = recordOf(info?.last_token_usage).input_tokens;
  const windowTok = info?.model_context_window;
  if (!isWholeBetween(usedTok, 1, 10_000_000)) return null;
  const known = isWholeBetween(windowTok, 1_000, 100_000_000);
  return { type: "context", usedTok, ...(known && { windowTok }) };
}
