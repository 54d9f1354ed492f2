import { cutUnits } from "@app/shared/text-length";
import { textOf } from "@app/shared/foreign-json";
import { isReadablePlan } from "@app/shared/ipc/approvals";
import { ASK_USER_QUESTION, PLAN_TOOL, SHELL_TOOLS } from "./tools.ts";

const HEADLINE_MAX = 160;
export const TARGET_MAX = 4_096;

/** What a tool call is about, as the user may look it up. */
export function approvalTarget(tool: string, input: Readonly<Record<string, unknown>>): string {
  const { command, file_path, notebook_path, path, url, query, pattern } = input;
  const candidates = [file_path, notebook_path, path, url, query, pattern];
  const target = (SHELL_TOOLS.has(tool) ? [command, ...candidates] : candidates)
    .map(textOf)
    .find((text) => text !== "");
  return cutUnits(target ?? "", TARGET_MAX);
}

export function questionHeadline(question: string): string {
  // oxlint-disable-next-line no-control-regex -- control characters are what it takes out
  const line = question.replace(/[\u0000-\u001f\u007f]/g, " ").trim();
  return cutUnits(line, HEADLINE_MAX) || ASK_USER_QUESTION;
}

/** The first line of a plan that says anything, without the marks of a heading. */
export function planHeadline(plan: string): string {
  for (const row of plan.split("\n")) {
    const line = row
      .replace(/\p{Cc}/gu, " ")
      .replace(/[\p{Cf}\p{Default_Ignorable_Code_Point}]/gu, "")
      .trim()
      .replace(/^#+\s*/, "");
    if (isReadablePlan(line)) return cutUnits(line, HEADLINE_MAX);
  }
  return PLAN_TOOL;
}
