import type { RunEvent } from "@app/shared/runs/run-events";

/** What the AI says between two steps of its work. After the last step, it is the run's answer. */
export interface FinalTextTracker {
  /** Takes the next event; answers the words that it ended, empty when it ended none. */
  take(event: RunEvent): string;
  text(): string;
}

export function createFinalTextTracker(): FinalTextTracker {
  let text = "";
  return {
    take(event) {
      if (event.type === "text_delta") text += event.text;
      if (event.type !== "tool_call" && event.type !== "tool_result" && event.type !== "todo")
        return "";
      const ended = text;
      text = "";
      return ended;
    },
    text: () => text,
  };
}
