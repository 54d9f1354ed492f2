import type { IpcRequest } from "@app/shared/ipc/channels";
import { TEXT_ANSWER_KEYS } from "@app/shared/ipc/projects";

/** What the user filled into a template's form. */
export type TemplateAnswers = Omit<
  IpcRequest<"projects.createFromTemplate">,
  "templateId" | "title"
>;

const NAMES = ["shopName", "product", "accountName", "companyName"] as const;
const ANSWER_KEYS = [
  "idea",
  ...NAMES,
  "price",
  "bankBin",
  "accountNumber",
  ...TEXT_ANSWER_KEYS,
] as const;

/** A company can tell its trade and what it shows later. */
const LEFT_OPEN: ReadonlySet<string> = new Set(["trade", "showcase1", "showcase2", "showcase3"]);

const PRICE_END = 1e13;

const trimmedWithin = (text: string, max: number): boolean =>
  text.trim() !== "" && text.trim().length <= max;

/** Whether the answers are those that the form asks for, each as the template can use it. */
export function validAnswers(answers: TemplateAnswers, fields: readonly string[]): boolean {
  const known: ReadonlySet<string> = new Set(ANSWER_KEYS);
  if (!Object.keys(answers).every((key) => known.has(key))) return false;
  const isCompany = fields.includes("companyName");
  for (const key of ANSWER_KEYS) {
    const isGiven = answers[key] !== undefined;
    const mayMiss = isCompany && LEFT_OPEN.has(key);
    if (isGiven !== fields.includes(key) && (isGiven || !mayMiss)) return false;
  }

  const { idea, companyName, bankBin, accountNumber, price } = answers;
  if (companyName !== undefined && companyName.trim() === "") return false;
  if (idea !== undefined && !trimmedWithin(idea, 2_000)) return false;
  if (bankBin !== undefined && !/^[0-9]{6}$/.test(bankBin)) return false;
  if (accountNumber !== undefined && !/^[A-Za-z0-9]{1,19}$/.test(accountNumber)) return false;
  if (price !== undefined && !(price >= 0 && price < PRICE_END)) return false;
  return TEXT_ANSWER_KEYS.every((key) => trimmedWithin(answers[key] ?? "-", 200));
}
