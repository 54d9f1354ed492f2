import type { SafetyPreset } from "@app/shared/ipc/settings";
import { CLASS_ORDER } from "@app/shared/runs/approval-classes";
import type { ApprovalClass } from "@app/shared/runs/approval-classes";

export type PolicyCell = "auto" | "ask";

const row = (safe: PolicyCell, balanced: PolicyCell, free: PolicyCell) => ({
  safe,
  balanced,
  free,
});

/** What each preset does with each class. Nothing is refused here: that is the user's to do. */
export const POLICY_TABLE: Readonly<
  Record<ApprovalClass, Readonly<Record<SafetyPreset, PolicyCell>>>
> = {
  inside: row("ask", "auto", "auto"),
  local: row("ask", "auto", "auto"),
  read_out: row("ask", "auto", "auto"),
  write_temp: row("ask", "auto", "auto"),
  install: row("ask", "auto", "auto"),
  web: row("ask", "auto", "auto"),
  write_out: row("ask", "ask", "auto"),
  unknown: row("ask", "ask", "ask"),
  send: row("ask", "ask", "ask"),
  history: row("ask", "ask", "ask"),
  secret: row("ask", "ask", "ask"),
};

export const policyCell = (risk: ApprovalClass, preset: SafetyPreset): PolicyCell =>
  POLICY_TABLE[risk][preset];

/** Too much hangs on these to answer them once for all. */
export const NEVER_REMEMBERED: ReadonlySet<ApprovalClass> = new Set([
  "secret",
  "history",
  "send",
  "unknown",
]);

export const strongest = (classes: readonly ApprovalClass[]): ApprovalClass =>
  CLASS_ORDER.findLast((risk) => classes.includes(risk)) ?? "inside";
