export const panelOf = (requestId: string): Element | null =>
  document.querySelector(`[data-approval-request="${CSS.escape(requestId)}"]`);

/** Puts an element into the middle of the chat around it; false where there is none. */
export function scrollIntoChatMiddle(element: Element): boolean {
  const area = element.closest("[data-chat-scroll]");
  if (!area) return false;
  const [inner, outer] = [element.getBoundingClientRect(), area.getBoundingClientRect()];
  const spare = (area.clientHeight - inner.height) / 2;
  area.scrollTop = Math.max(0, area.scrollTop + inner.top - outer.top - spare);
  return true;
}

/** Brings the user to the request of this run; false while its panel is not on the screen. */
export function focusApprovalOfRun(runId: string): boolean {
  const actions = document.querySelector(`[data-approval-run="${CSS.escape(runId)}"]`);
  if (!actions) return false;
  scrollIntoChatMiddle(actions);
  const row = actions.querySelector<HTMLElement>("[aria-checked=true]");
  (row ?? actions.querySelector("button"))?.focus({ preventScroll: true });
  return true;
}
