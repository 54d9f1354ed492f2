import { join } from "node:path";
import { findRollout, readTail } from "@app/adapters/codex-thread-log";
import { recordOf } from "@app/core/parsers/run-parser";
import type { EventLog } from "@app/shared/log";
import { swallow } from "../../log/describe-error.ts";
import { codexWindows } from "./usage-windows.ts";
import type { UsageWindows } from "./usage-windows.ts";

/** What Codex last wrote down about its limits in the log of a thread. */
export async function lastRateLimits(file: string, log?: EventLog): Promise<object | null> {
  const lines = await readTail(file);
  for (const line of lines.toReversed()) {
    if (!line.includes('"rate_limits"')) continue;
    try {
      const record = recordOf(JSON.parse(line));
      const limits = recordOf(record.payload).rate_limits ?? record.rate_limits;
      if (typeof limits === "object" && limits !== null) return limits;
    } catch (error) {
      if (log) swallow(log, "quota_line_unparsed", error, "debug");
    }
  }
  return null;
}

/** The windows as they stood after a thread's last run; `codexHome` is the account's folder. */
export async function readCodexRolloutWindows(
  codexHome: string,
  threadId: string,
  log?: EventLog,
): Promise<UsageWindows | null> {
  const file = await findRollout(join(codexHome, "sessions"), threadId);
  return file === null ? null : codexWindows(await lastRateLimits(file, log));
}
