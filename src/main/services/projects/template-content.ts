import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { isRecord } from "@app/shared/ipc/guard-kit";
import { cutUnits } from "@app/shared/cut-text";
import { TEXT_ANSWER_KEYS } from "@app/shared/ipc/projects";
import type { TemplateAnswers } from "./template-answers.ts";
import { vietqrImageUrl, vietqrPrefix } from "./vietqr.ts";
import type { ShopSite } from "./vietqr.ts";

type Values = Readonly<Record<string, string>>;

/** What a template says in one language. */
export interface TemplateContent {
  readonly firstCommit: string;
  /** How prices are written, as "vi-VN" and "₫". */
  readonly locale?: string;
  readonly currency?: string;
  readonly values: Values;
}

export async function readTemplateContent(
  brandDir: string,
  templateId: string,
  locale: string,
): Promise<TemplateContent> {
  const file = join(brandDir, "templates", templateId, `content.${locale}.json`);
  const content: unknown = JSON.parse(await readFile(file, "utf8"));
  if (!isRecord(content) || typeof content.firstCommit !== "string" || !isRecord(content.values))
    throw new Error("template_content_invalid");
  return content as unknown as TemplateContent;
}

const PAGE_TITLE_MAX = 190;

/** A sales page's values; nothing of it uses the project's own title. */
export function shopValues(
  { values, locale, currency = "" }: TemplateContent,
  site: ShopSite,
): Values {
  const price = new Intl.NumberFormat(locale).format(site.price);
  return {
    ...values,
    shopName: site.shopName,
    product: site.product,
    price: `${price} ${currency}`,
    currencySymbol: currency,
    bankBin: site.bankBin,
    accountNumber: site.accountNumber,
    accountName: site.accountName,
    vietqrUrl: vietqrImageUrl(site),
    vietqrPrefix: vietqrPrefix(site),
    pageTitle: cutUnits(site.shopName, PAGE_TITLE_MAX),
  };
}

/** A company's website, or a folder of notes and sheets. */
export function projectValues(
  content: TemplateContent,
  title: string,
  answers: TemplateAnswers,
  today: Date,
): Values {
  const texts = TEXT_ANSWER_KEYS.map((key) => [key, (answers[key] ?? "").trim()] as const);
  const values = { ...content.values, ...Object.fromEntries(texts), title };
  const { companyName, idea = "" } = answers;
  return companyName === undefined
    ? { ...values, idea: idea.trim(), createdDate: localDay(today) }
    : { ...values, companyName: companyName.trim() };
}

function localDay(date: Date): string {
  const two = (value: number) => String(value).padStart(2, "0");
  return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
}
