import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { isRecord } from "@app/shared/ipc/guard-kit";
import { cutUnits } from "@app/shared/text-length";
import { TEXT_ANSWER_KEYS } from "@app/shared/ipc/projects";
import { foldToAscii } from "./folder-name.ts";
import type { TemplateAnswers } from "./template-answers.ts";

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

/** What a shop's payment code is made of, as the shop's page reads it. */
export interface ShopSite {
  readonly shopName: string;
  readonly product: string;
  readonly price: number;
  readonly bankBin: string;
  readonly accountNumber: string;
  readonly accountName: string;
}

/** The public service that draws VietQR codes. Only the shop's page calls it, once it is opened. */
const IMAGES = "https://img.vietqr.io";
const NOTE_MAX = 50;

/** The part of the code's address that tells the account; a page adds its own amount and note. */
function vietqrPrefix({ bankBin, accountNumber }: ShopSite): string {
  return `${IMAGES}/image/${encodeURIComponent(bankBin)}-${encodeURIComponent(accountNumber)}-`;
}

/** The address of the payment code's image; banks read its note and name in plain letters only. */
function vietqrImageUrl(site: ShopSite): string {
  const amount =
    site.price > 0 && Number.isFinite(site.price) ? String(Math.round(site.price)) : "";
  const note = foldToAscii(site.product)
    .replace(/[^A-Za-z0-9 ]+/g, " ")
    .replace(/ +/g, " ")
    .trim()
    .slice(0, NOTE_MAX);
  const query = { amount, addInfo: note, accountName: foldToAscii(site.accountName).toUpperCase() };
  const pairs = Object.entries(query).map(([key, value]) => `${key}=${encodeURIComponent(value)}`);
  return `${vietqrPrefix(site)}compact2.png?${pairs.join("&")}`;
}
