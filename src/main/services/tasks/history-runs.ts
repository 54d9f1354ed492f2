import type { ChatHistoryLine } from "@app/shared/persisted/files/chat-history";

type Lines = readonly ChatHistoryLine[];

/** What a record takes in its file. */
export const recordBytes = (record: ChatHistoryLine): number =>
  Buffer.byteLength(JSON.stringify(record)) + 1;

/**
 * How many of the oldest records go when a history has grown too long. A message and its answer go
 * together, and the newest never go.
 */
export function capCount(records: Lines, keepBytes: number): number {
  const starts = records.flatMap(({ type }, at) => (type === "user" && at > 0 ? [at] : []));
  let kept = starts.pop() ?? 0;
  let size = sizeFrom(records, kept);
  for (const start of [0, ...starts].toReversed()) {
    size += sizeFrom(records, start, kept);
    if (size > keepBytes) break;
    kept = start;
  }
  return kept;
}

const sizeFrom = (records: Lines, from: number, to?: number): number =>
  records.slice(from, to).reduce((sum, record) => sum + recordBytes(record), 0);

/** The newest records within the budget, from the beginning of a message on if there is one. */
export function recentRecords(records: Lines, budget: number): Lines {
  let start = records.length;
  let size = 0;
  while (start > 0 && (size += recordBytes(records[start - 1]!)) <= budget) start--;
  if (start === 0) return records;
  const message = records.findIndex(({ type }, at) => at >= start && type === "user");
  return records.slice(message < 0 ? start : message);
}
