import { parseRecord, recordOf } from "@app/shared/foreign-json";
import { withinCodePoints } from "@app/shared/text-length";
import { redact } from "../text/redact.ts";
import { splitTagged } from "../text/tagged-block.ts";

/** The user's standing rules for one project, in the app's own folder there. */
export const RULES_FILE = "rules.md";

export const RULE_LIMIT_CHARS = 6_000;
const RULES_MAX = 40;
const RULE_MAX = 300;

/** Control characters, line separators and back-ticks could end the line or open a block. */
// oxlint-disable-next-line no-control-regex -- control characters are what it keeps out
const REFUSED = /[\u0000-\u001f\u007f-\u009f\u2028\u2029`]/;

export interface RuleChange {
  readonly op: "add" | "remove";
  readonly text: string;
}

export type RuleRefusal = "RULE_BAD_TEXT" | "RULE_NOT_FOUND" | "RULE_EXISTS" | "RULE_LIMIT";

export type RuleChangeResult =
  | { readonly ok: true; readonly text: string; readonly line: string }
  | { readonly ok: false; readonly code: RuleRefusal };

const isRuleLine = (line: string): boolean => /^- \S/.test(line);

const filledLines = (text: string | null): readonly string[] =>
  (text ?? "")
    .replace(/^\ufeff/, "") // some editors mark a file so
    .split("\n")
    .map((line) => line.trimEnd())
    .filter((line) => line !== "");

/** The rules of the file, each with its hyphen; headings and notes of the user's are none. */
export const userRuleLines = (text: string | null): readonly string[] =>
  filledLines(text).filter(isRuleLine);

/** Null for a body that is no such change: the reply is then shown whole. */
export function readChange(body: string): RuleChange | null {
  const { op, text } = recordOf(parseRecord(body)?.rule_change);
  return (op === "add" || op === "remove") && typeof text === "string" ? { op, text } : null;
}

/** Takes a rule change out of a reply; nobody sees the block itself. */
export function splitRuleChange(text: string, tag: string) {
  const { value, shown, block } = splitTagged(text, tag, readChange);
  return { change: value, shown, block };
}

/** The file as it stands after the change; writing it is the caller's. */
export function applyRuleChange(fileText: string | null, change: RuleChange): RuleChangeResult {
  const refuse = (code: RuleRefusal): RuleChangeResult => ({ ok: false, code });
  const raw = change.text.trim();
  const rule = redact(raw);
  if (rule === "" || !withinCodePoints(rule, RULE_MAX) || REFUSED.test(rule))
    return refuse("RULE_BAD_TEXT");
  const line = `- ${rule}`;
  const lines = filledLines(fileText);
  const accept = (next: readonly string[]): RuleChangeResult => ({
    ok: true,
    text: next.map((each) => `${each}\n`).join(""),
    line,
  });

  if (change.op === "remove") {
    const at = lines.findIndex((each) => each === line || each === `- ${raw}`);
    return at < 0 ? refuse("RULE_NOT_FOUND") : accept(lines.toSpliced(at, 1));
  }
  if (lines.includes(line)) return refuse("RULE_EXISTS");
  if (lines.filter(isRuleLine).length >= RULES_MAX) return refuse("RULE_LIMIT");
  const result = accept([...lines, line]);
  return result.ok && result.text.length > RULE_LIMIT_CHARS ? refuse("RULE_LIMIT") : result;
}
