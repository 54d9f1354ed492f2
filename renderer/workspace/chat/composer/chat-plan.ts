import type { ApprovalsState } from "../../approvals/approvals-state.ts";
import type { ChatState } from "../chat-state.ts";

/** A plan that waits for the user's word: asked about by a working AI, or left by a finished run. */
export type ChatPlan =
  | { readonly requestId: string; readonly text: string }
  | { readonly runId: string; readonly text: string };

export function chatPlanOf(
  state: Pick<ChatState, "activeRunId" | "waiting" | "planReady">,
  { items }: ApprovalsState,
): ChatPlan | undefined {
  const { activeRunId, waiting, planReady } = state;
  if (activeRunId === undefined) return waiting ? undefined : planReady;
  const asked = items.find((item) => item.runId === activeRunId && item.plan !== undefined);
  return asked && { requestId: asked.requestId, text: asked.plan! };
}
