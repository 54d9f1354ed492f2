import { TEMPLATE_GROUPS, TEXT_ANSWER_KEYS } from "@app/shared/ipc/projects";
import type { TemplateView } from "@app/shared/ipc/projects";
import type { TemplateCreateRequest } from "./projects-state.ts";

/** The banks whose payment codes a shop page can show, by their number. */
export const BANK_BINS = [
  "970436",
  "970415",
  "970418",
  "970405",
  "970407",
  "970422",
  "970416",
  "970432",
  "970423",
  "970403",
] as const;

/** Asked when the chosen template is not in the list. */
export const DEFAULT_TEMPLATE_FIELDS: readonly string[] = [
  "title",
  "shopName",
  "product",
  "price",
  "bankBin",
  "accountNumber",
  "accountName",
];

/** What was typed, by field; a template adds fields of its own. */
export type TemplateForm = Readonly<Record<string, string>>;

export const EMPTY_TEMPLATE_FORM: TemplateForm = {
  templateId: "",
  title: "",
  idea: "",
  shopName: "",
  product: "",
  price: "",
  bankBin: "",
  accountNumber: "",
  accountName: "",
};

export const IDEA_MAX = 2_000;
const TEXT_MAX = 200;
const PRICE_MAX = 1_000_000_000_000;

/** The fields that are asked for the template. */
export function formFieldsOf(
  templateId: string,
  templates: readonly TemplateView[],
): readonly string[] {
  return templates.find(({ id }) => id === templateId)?.fields ?? DEFAULT_TEMPLATE_FIELDS;
}

export function templateGroupOf({ group }: TemplateView): (typeof TEMPLATE_GROUPS)[number] {
  return group ?? "start";
}

export function sortTemplatesByGroup(templates: readonly TemplateView[]): readonly TemplateView[] {
  const place = (template: TemplateView) => TEMPLATE_GROUPS.indexOf(templateGroupOf(template));
  return templates.toSorted((a, b) => place(a) - place(b));
}

type FieldRule = (typed: string) => string | number | undefined;

const words =
  (max: number): FieldRule =>
  (typed) => {
    const text = typed.trim();
    return text.length >= 1 && text.length <= max ? text : undefined;
  };

/** People write 300.000 as well as 300000. */
function wholePrice(typed: string): number | undefined {
  const digits = typed.replace(/[.,\s]/g, "");
  const price = /^\d+$/.test(digits) ? Number(digits) : 0;
  return price >= 1 && price <= PRICE_MAX ? price : undefined;
}

function accountNumber(typed: string): string | undefined {
  const digits = typed.replace(/\s/g, "");
  return /^\d{4,40}$/.test(digits) ? digits : undefined;
}

/** What each field takes: its value, or nothing when that won't do. */
const FIELD_RULES: Readonly<Record<string, FieldRule>> = {
  title: words(TEXT_MAX),
  idea: words(IDEA_MAX),
  shopName: words(TEXT_MAX),
  product: words(TEXT_MAX),
  accountName: words(TEXT_MAX),
  companyName: words(TEXT_MAX),
  price: wholePrice,
  bankBin: (typed) => BANK_BINS.find((bin) => bin === typed),
  accountNumber,
  ...Object.fromEntries(TEXT_ANSWER_KEYS.map((key) => [key, words(TEXT_MAX)])),
};

/** Whether the form knows how to ask for it. */
export const isFormField = (field: string): boolean => Object.hasOwn(FIELD_RULES, field);

const OWN_ERROR_FIELDS = new Set([...DEFAULT_TEMPLATE_FIELDS, "idea"]);

export interface TemplateFormCheck {
  readonly errors: Readonly<Record<string, string>>;
  /** Only when there are no errors. */
  readonly request?: TemplateCreateRequest;
}

export function validateTemplateForm(
  form: TemplateForm,
  templates: readonly TemplateView[],
): TemplateFormCheck {
  const templateId = form.templateId ?? "";
  const errors: Record<string, string> = {};
  const answers: Record<string, string | number> = {};
  if (!templateId) errors.templateId = "ui.projects.form.error.templateId";
  for (const field of new Set(["title", ...formFieldsOf(templateId, templates)])) {
    if (!isFormField(field)) continue; // nobody was asked for it
    const answer = FIELD_RULES[field]!(form[field] ?? "");
    if (answer !== undefined) answers[field] = answer;
    else errors[field] = `ui.projects.form.error.${OWN_ERROR_FIELDS.has(field) ? field : "text"}`;
  }
  if (Object.keys(errors).length > 0) return { errors };
  return { errors, request: { ...answers, templateId } as TemplateCreateRequest };
}
