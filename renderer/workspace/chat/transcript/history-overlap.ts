import type { ChatRecord } from "@app/shared/ipc/chat-records";
import type { ChatEvent, ChatRunEvent } from "@app/shared/ipc/events";
import type { RunEvent } from "@app/shared/runs/run-events";

/** An event as it came, with the time at which the main process sent it. */
export interface Heard<E = ChatRunEvent | ChatEvent> {
  readonly at: string;
  readonly event: E;
}

/** The main process keeps and sends a thing in one go. */
const SAME_MOMENT_MS = 1_000;

const sameMoment = (a: string, b: string): boolean =>
  Math.abs(Date.parse(a) - Date.parse(b)) <= SAME_MOMENT_MS;

function same(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== "object" || typeof b !== "object" || !a || !b) return false;
  const keys = Object.keys(a);
  return (
    keys.length === Object.keys(b).length &&
    keys.every((key) => same(a[key as keyof typeof a], b[key as keyof typeof b]))
  );
}

/** The event as the history keeps it; nothing for one that it keeps in another form or not at all. */
function kept(event: RunEvent): RunEvent | undefined {
  if (event.type === "tool_call")
    return { type: event.type, kind: event.kind, target: event.target };
  const unkept = ["text_delta", "compacted", "approval_needed"].includes(event.type);
  return unkept ? undefined : event;
}

/**
 * How many of a run's first heard events its history already tells: they were sent while the
 * history was being read.
 */
export function heldCount(
  records: readonly Extract<ChatRecord, { readonly type: "run" }>[],
  heard: readonly Heard<ChatRunEvent>[],
): number {
  const steps = heard.flatMap(({ at, event }, place) => {
    const step = kept(event.event);
    return step ? [{ at, step, place }] : [];
  });
  for (let count = Math.min(records.length, steps.length); count > 0; count -= 1) {
    const first = records.length - count;
    const overlaps = steps.slice(0, count).every(({ at, step }, n) => {
      const record = records[first + n]!;
      return sameMoment(at, record.at) && same(step, record.event);
    });
    if (overlaps) return steps[count - 1]!.place + 1;
  }
  return 0;
}

export const isHeldNotice = (records: readonly ChatRecord[], { at, event }: Heard<ChatEvent>) =>
  records.some(
    (record) =>
      record.type === "notice" && sameMoment(at, record.at) && same(record.notice, event.notice),
  );
