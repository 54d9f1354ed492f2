import { AGY_ERROR_LINE } from "@app/core/parsers/antigravity";
import { machineCode } from "@app/core/parsers/failure-text";
import { listOf, parseRecord, recordOf } from "@app/shared/foreign-json";
import { isRecord } from "@app/shared/ipc/guard-kit";
import type { ProviderId } from "@app/shared/runs/run-events";

/** The tool's own error code for the log, after one more line of its output. */
export function nextCliCode(
  provider: ProviderId,
  line: string,
  current: string | null,
): string | null {
  // Nearly every line says nothing of an error: don't read those twice.
  if (provider === "antigravity" || (current === null && !line.includes('"error"'))) return current;
  if (provider === "claude") {
    if (!line.includes('"assistant"')) return current;
    const record = parseRecord(line);
    return record?.type === "assistant" ? machineCode(record.error) : current;
  }
  if (!line.includes('"error"')) return current;
  const record = parseRecord(line);
  if (record?.type !== "error" && record?.type !== "turn.failed") return current;
  const message = record.type === "error" ? record.message : recordOf(record.error).message;
  const payload = parseRecord(message);
  return machineCode(recordOf(payload?.error).code ?? payload?.code);
}

/** Antigravity tells its error code on standard error; the last line that can be read counts. */
export function agyStderrCode(stderr: string): string | null {
  const payload = stderr
    .split("\n")
    .map((line) => line.trim())
    .filter((line) => line.startsWith(AGY_ERROR_LINE))
    .map((line) => parseRecord(line.slice(AGY_ERROR_LINE.length)))
    .findLast((record) => record !== null);
  return machineCode(payload?.code);
}

/** The tools that the run really has, when the line tells them. */
export function initTools(provider: ProviderId, line: string): readonly string[] | null {
  if (provider === "codex") return null;
  const record = parseRecord(line);
  const announces =
    provider === "claude"
      ? record?.type === "system" && record.subtype === "init"
      : record?.event === "init" && isRecord(record.init);
  if (!record || !announces) return null;
  const { tools } = provider === "claude" ? record : recordOf(record.init);
  return Array.isArray(tools) ? listOf(tools).filter((tool) => typeof tool === "string") : null;
}
