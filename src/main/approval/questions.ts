import {
  QUESTION_ANSWER_MAX,
  QUESTION_DESCRIPTION_MAX,
  QUESTION_TEXT_MAX,
} from "@app/shared/ipc/approvals";
import type { ApprovalQuestion } from "@app/shared/ipc/events";
import { cutUnits } from "@app/shared/text-length";
import { isRecord } from "@app/shared/ipc/guard-kit";

const LIST_MAX = 4;
const LABEL_MAX = 200;
const HEADER_MAX = 40;

/** A list of 1 to 4 records that name themselves by different texts. */
function distinctRecords(
  value: unknown,
  key: string,
  max: number,
): readonly Readonly<Record<string, unknown>>[] | null {
  if (!Array.isArray(value) || value.length === 0 || value.length > LIST_MAX) return null;
  const names = new Set<string>();
  for (const item of value as readonly unknown[]) {
    const name = isRecord(item) ? item[key] : null;
    if (typeof name !== "string" || name.trim() === "" || name.length > max) return null;
    names.add(name);
  }
  return names.size === value.length ? (value as Record<string, unknown>[]) : null;
}

const isOptional = (value: unknown, type: "string" | "boolean"): boolean =>
  value === undefined || typeof value === type;

/** The questions of an AI that asks the user; null when they cannot be shown as a whole. */
export function questionSet(input: unknown): readonly ApprovalQuestion[] | null {
  const items = isRecord(input)
    ? distinctRecords(input.questions, "question", QUESTION_TEXT_MAX)
    : null;
  if (!items) return null;
  const questions: ApprovalQuestion[] = [];
  for (const { question, header, options, multiSelect } of items) {
    const choices = distinctRecords(options, "label", LABEL_MAX);
    if (!choices || !isOptional(header, "string") || !isOptional(multiSelect, "boolean"))
      return null;
    if (!choices.every(({ description }) => isOptional(description, "string"))) return null;
    questions.push({
      question: question as string,
      ...(typeof header === "string" && { header: cutUnits(header, HEADER_MAX) }),
      options: choices.map(({ label, description }) => ({
        label: label as string,
        ...(typeof description === "string" && {
          description: cutUnits(description, QUESTION_DESCRIPTION_MAX),
        }),
      })),
      multiSelect: multiSelect === true,
    });
  }
  return questions;
}

/** The answers by question, when they answer exactly these questions. */
export function checkedAnswers(
  questions: readonly string[],
  answers: unknown,
): Readonly<Record<string, string>> | null {
  if (!isRecord(answers) || Object.keys(answers).length !== questions.length) return null;
  const checked: [string, string][] = [];
  for (const question of questions) {
    const answer = Object.hasOwn(answers, question) ? answers[question] : null;
    const text = typeof answer === "string" ? answer.trim() : "";
    if (text === "" || text.length > QUESTION_ANSWER_MAX) return null;
    checked.push([question, text]);
  }
  return Object.fromEntries(checked);
}
