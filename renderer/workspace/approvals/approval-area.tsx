/*
 * Draws the first pending request of the queue, or of one run, and follows the queue's store, so
 * that a change there brings the next request or clears the place. An item with questions gets one
 * panel, any other item the other. Without a request, just a standing error is drawn. The pill
 * depends on a second store, which names the view that owns the focus, and appears when that is
 * this area's own view.
 */
import { useModel } from "../../foundation/model.ts";
import { useStore } from "../../foundation/store.ts";
import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";
import { ErrorLine, SectionTitle } from "../../kit/text.tsx";
import type { Route } from "../../navigation/routes.ts";
import { ApprovalPanel } from "./approval-panel.tsx";
import { createApprovalView } from "./approval-view.ts";
import type { ApprovalsModel } from "./approvals-model.ts";
import { firstPendingRequest } from "./approvals-state.ts";
import { approvalFocusOwners } from "./focus-owners.ts";
import { QuestionsPanel } from "./questions-panel.tsx";

export interface ApprovalAreaProps {
  readonly queue: ApprovalsModel;
  /** Only this run's requests. */
  readonly runId?: string;
  /** The screen that shows them, when it isn't the project's chat. */
  readonly route?: Route;
  /**
   * Travels with titleKey as one group: handed to the panel, or used around the error line when no
   * request is left.
   */
  readonly className?: string;
  readonly titleKey?: string;
}

/** The place on a screen where its AI asks. Empty most of the time. */
export function ApprovalArea({ queue, runId, route, ...look }: ApprovalAreaProps) {
  // Both values that the view is made from are listed, so a view made for one run isn't kept for
  // another.
  const view = useModel(() => createApprovalView(queue, { runId }), [queue, runId]);
  const state = useStore(queue.store);
  const { owner } = useStore(approvalFocusOwners(queue).store);
  // Needs both: without a runId the area covers the whole queue, and there is no single run to tie
  // to the route.
  if (route && runId !== undefined) queue.holdRun(runId, route);

  const request = firstPendingRequest(state, runId);
  const { errorKey } = state;
  if (!request)
    return errorKey ? (
      <div className={look.className}>
        {look.titleKey && <SectionTitle textKey={look.titleKey} />}
        <ErrorLine errorKey={errorKey} />
      </div>
    ) : null;
  // Both panels take the same props; the spread request brings the item and its count.
  const Panel = request.item.questions ? QuestionsPanel : ApprovalPanel;
  return (
    <>
      <Panel queue={queue} {...request} {...look} errorKey={errorKey} />
      {owner === view.id && <WaitingPill onGo={view.reveal} />}
    </>
  );
}

/** Says, wherever the user has scrolled to, that an AI waits. */
export function WaitingPill({ onGo }: { readonly onGo: () => void }) {
  const t = useT();
  // The status role lets a screen reader announce the pill without the focus moving to it.
  return (
    <div role="status" className="waiting-pill" data-approval-pill>
      {t("ui.approval.waitingPill")}
      <Button kind="primary" size="sm" onClick={onGo}>
        {t("ui.approval.waitingPillGo")}
      </Button>
    </div>
  );
}
