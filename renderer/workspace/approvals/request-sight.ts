/*
 * Reports to the focus owners whether the request on show waits out of the user's sight. watch
 * picks the request and observes its panel, attach supplies the registration that receives the
 * report, and both end in tellWaiting, which reads the shared request and visibility. The window's
 * focus and blur events make it report again.
 */
import type { ApprovalsModel } from "./approvals-model.ts";
import { approvalFocusOwners, type FocusRegistration } from "./focus-owners.ts";
import { panelOf } from "./run-focus.ts";

/** Knows whether the request that a view shows waits where the user can't see it. */
export function requestSight(approvals: ApprovalsModel, viewId: string) {
  let shown: string | undefined;
  let inSight = true;
  let watching: ReturnType<typeof setTimeout> | undefined;
  let observer: IntersectionObserver | undefined;
  let registration: FocusRegistration | undefined;

  const tellWaiting = () =>
    registration?.setWaiting(shown !== undefined && !inSight && document.hasFocus());

  return {
    watch(requestId: string | undefined): void {
      observer?.disconnect();
      clearTimeout(watching);
      shown = requestId;
      // Counts as seen until the observer says otherwise, so a request whose panel isn't found is
      // not reported as waiting.
      inSight = true;
      tellWaiting();
      if (requestId === undefined) return;
      // After the panel has been drawn.
      watching = setTimeout(() => {
        const panel = panelOf(requestId);
        if (!panel) return;
        observer = new IntersectionObserver((entries) => {
          // One callback may bring several entries for the panel; the last one is the newest.
          inSight = entries.at(-1)?.isIntersecting ?? true;
          tellWaiting();
        });
        observer.observe(panel);
      });
    },

    attach(): () => void {
      registration = approvalFocusOwners(approvals).register(viewId);
      window.addEventListener("focus", tellWaiting);
      window.addEventListener("blur", tellWaiting);
      return () => {
        window.removeEventListener("focus", tellWaiting);
        window.removeEventListener("blur", tellWaiting);
        clearTimeout(watching);
        observer?.disconnect();
        shown = undefined;
        registration?.remove();
      };
    },
  };
}
