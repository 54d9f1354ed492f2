import type { ChatRunEvent } from "@app/shared/ipc/events";

const RUN_BUFFER_EVENTS = 200;
const RUN_BUFFER_RUNS = 8;

/**
 * Events of runs that no chat has claimed yet: a run's first events may overtake the answer that
 * names it.
 */
export function createRunBuffer() {
  const runs = new Map<string, ChatRunEvent[]>();
  return {
    keep(event: ChatRunEvent): void {
      let events = runs.get(event.runId);
      if (!events) {
        const [oldest] = runs.size < RUN_BUFFER_RUNS ? [] : runs.keys();
        if (oldest !== undefined) runs.delete(oldest);
        runs.set(event.runId, (events = []));
      }
      // Without its end, a run that is claimed late would never end.
      if (events.length < RUN_BUFFER_EVENTS || event.event.type === "run_finished")
        events.push(event);
    },
    take(runId: string): readonly ChatRunEvent[] {
      const events = runs.get(runId) ?? [];
      runs.delete(runId);
      return events;
    },
  };
}
