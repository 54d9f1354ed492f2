import { approvalKeyAction, keyTarget, type ApprovalKeyAction } from "./approval-keys.ts";
import type { ApprovalsModel } from "./approvals-model.ts";
import {
  approvalRows,
  firstPendingRequest,
  panelStateOf,
  type ApprovalItem,
} from "./approvals-state.ts";
import { requestSight } from "./request-sight.ts";
import { panelOf, scrollIntoChatMiddle } from "./run-focus.ts";

/** A request that has just come must not be answered by a key that was meant, or is held down, for another. */
const APPROVAL_KEY_GRACE_MS = 600;

let views = 0;

/** Somebody who writes a name or answers a dialog must not lose the place to a question. */
function isWritingElsewhere(target: Element): boolean {
  const active = document.activeElement;
  const panel = target.closest("[data-approval-panel]");
  if (!active || panel?.contains(active)) return false;
  return active.matches("input, textarea, [role=dialog] *, [role=alertdialog] *");
}

export interface ApprovalViewOptions {
  /** Only this run's requests. */
  readonly runId?: string;
  readonly now?: () => number;
}

/** The keys, the focus and the sight of one approval area, for as long as it stands. */
export function createApprovalView(
  approvals: ApprovalsModel,
  { runId, now = Date.now }: ApprovalViewOptions = {},
) {
  const id = `view-${(views += 1)}`;
  const { store } = approvals;
  let shown: string | undefined;
  let shownAt = 0;
  let focused = "";
  let focusing: ReturnType<typeof setTimeout> | undefined;
  const sight = requestSight(approvals, id);

  const first = (): ApprovalItem | undefined => firstPendingRequest(store.get(), runId)?.item;

  function focusTarget(item: ApprovalItem): HTMLElement | null {
    const panel = panelOf(item.requestId);
    if (!panel) return null;
    if (item.questions)
      return panel.querySelector("[data-question-list] :is([role=radio], [role=checkbox])");
    const { denyOpen, row } = panelStateOf(store.get(), item.requestId, item.class);
    return panel.querySelector(
      denyOpen ? "[data-approval-deny-field]" : `[data-approval-actions] [data-option="${row}"]`,
    );
  }

  /** After the panel has been drawn. */
  function focusSoon(): void {
    clearTimeout(focusing);
    focusing = setTimeout(() => {
      const item = first();
      const target = item && focusTarget(item);
      if (target && !isWritingElsewhere(target)) target.focus({ preventScroll: true });
    });
  }

  function follow(): void {
    const item = first();
    if (item?.requestId !== shown) {
      shown = item?.requestId;
      shownAt = now();
      sight.watch(shown);
    }
    const panel = item && panelStateOf(store.get(), item.requestId, item.class);
    const wanted = panel ? `${panel.requestId} ${panel.row} ${panel.denyOpen}` : "";
    if (wanted === focused) return;
    focused = wanted;
    if (item) focusSoon();
    else clearTimeout(focusing);
  }

  function perform(requestId: string, action: ApprovalKeyAction): void {
    switch (action.kind) {
      case "choose":
        return approvals.choose(requestId, action.row);
      case "focus":
        return approvals.focusRow(requestId, action.row);
      case "deny":
        return void approvals.deny(requestId);
      case "submitDeny":
        return approvals.submitDeny(requestId);
    }
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (event.defaultPrevented || event.isComposing) return;
    follow(); // another view may have answered the request before this one, by the same key
    const item = first();
    if (!item || (item.questions && event.key !== "Escape")) return;
    const action = approvalKeyAction({
      key: event.key,
      target: keyTarget(event.target, panelOf(item.requestId)),
      row: panelStateOf(store.get(), item.requestId, item.class).row,
      rows: approvalRows(item),
      modifier: event.ctrlKey || event.metaKey || event.altKey,
      grace: event.repeat || now() - shownAt < APPROVAL_KEY_GRACE_MS,
    });
    if (!action) return;
    event.preventDefault();
    perform(item.requestId, action);
  }

  return {
    id,
    /** Brings the request before the user's eyes and hands. */
    reveal(): void {
      const panel = shown === undefined ? null : panelOf(shown);
      if (panel && !scrollIntoChatMiddle(panel)) panel.scrollIntoView({ block: "center" });
      focusSoon();
    },
    load: async () => {},
    attach(): () => void {
      const letGo = sight.attach();
      const unsubscribe = store.subscribe(follow);
      document.addEventListener("keydown", onKeyDown);
      follow();
      return () => {
        unsubscribe();
        document.removeEventListener("keydown", onKeyDown);
        clearTimeout(focusing);
        shown = undefined;
        focused = "";
        letGo();
      };
    },
  };
}
