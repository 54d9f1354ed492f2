import { APPROVAL_ROW_NUMBERS, type ApprovalRow } from "./approvals-state.ts";

/**
 * Where a key was pressed: in the decline field, on something in the panel that has its own press, such as
 * its details, in the rest of the panel, nowhere in particular, elsewhere.
 */
export type KeyTarget = "field" | "control" | "panel" | "nowhere" | "other";

export type ApprovalKeyAction =
  | { readonly kind: "choose" | "focus"; readonly row: ApprovalRow }
  | { readonly kind: "deny" | "submitDeny" };

export interface ApprovalKey {
  readonly key: string;
  readonly target: KeyTarget;
  readonly row: ApprovalRow;
  readonly rows: readonly ApprovalRow[];
  /** Control, Meta or Alt was held. */
  readonly modifier: boolean;
  /** The request has only just come: the key may have been meant for something else. */
  readonly grace: boolean;
}

export function keyTarget(target: EventTarget | null, panel: Element | null): KeyTarget {
  if (!(target instanceof Element)) return "nowhere";
  const { body, documentElement } = target.ownerDocument;
  if (target.closest("[data-approval-deny-field]")) return "field";
  if (target === body || target === documentElement) return "nowhere";
  if (!panel?.contains(target)) return "other";
  return target.closest("summary, button:not([data-option])") ? "control" : "panel";
}

const ANSWERING: readonly string[] = ["Escape", "Enter", "1", "2", "3"];

export function approvalKeyAction(press: ApprovalKey): ApprovalKeyAction | undefined {
  const { key, target, row, rows, modifier, grace } = press;
  if (modifier || target === "other" || (grace && ANSWERING.includes(key))) return undefined;
  if (key === "Escape") return { kind: "deny" };
  if (target === "field") return key === "Enter" ? { kind: "submitDeny" } : undefined;
  const numbered = rows.find((offered) => String(APPROVAL_ROW_NUMBERS[offered]) === key);
  if (numbered) return { kind: "choose", row: numbered };
  if (key === "Enter") return target === "panel" ? { kind: "choose", row } : undefined;
  const step = key === "ArrowDown" ? 1 : key === "ArrowUp" ? -1 : 0;
  const next = rows[rows.indexOf(row) + step];
  return step !== 0 && next ? { kind: "focus", row: next } : undefined;
}
