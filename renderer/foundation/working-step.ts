import type { CompanyActivity } from "@app/shared/ipc/events";
import type { RunEvent, ToolKind } from "@app/shared/runs/run-events";

export type WorkingStep =
  | "thinking"
  | "writing"
  | "reading"
  | "saving"
  | "command"
  | "web"
  | "approval";

const TOOL_STEPS: Readonly<Partial<Record<ToolKind | CompanyActivity, WorkingStep>>> = {
  text: "writing",
  read: "reading",
  edit: "saving",
  command: "command",
  web: "web",
};

/** What an AI is doing, told by its last event or by the last activity of a company run. */
export function workingStep(last?: RunEvent | CompanyActivity): WorkingStep {
  if (last === undefined) return "thinking";
  if (typeof last === "string") return TOOL_STEPS[last] ?? "thinking";
  if (last.type === "text_delta") return "writing";
  return (last.type === "tool_call" && TOOL_STEPS[last.kind]) || "thinking";
}
