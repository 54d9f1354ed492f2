/*
 * Reads the brand's templates.json and turns its entries into what the picker and the form need.
 * An entry without its id, title key or description key fails the whole list, while a malformed
 * optional part falls back to a default or is dropped.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { isRecord } from "@app/shared/ipc/guard-kit";
import { TEMPLATE_GROUPS } from "@app/shared/ipc/projects";
import type { TemplateGroup, TemplateView } from "@app/shared/ipc/projects";

/** A template of the brand's list, as the picker gets it and with what it needs. */
export interface TemplateEntry {
  readonly view: TemplateView;
  /**
   * False only when the entry says picker: false; a missing value counts as true.
   */
  readonly inPicker: boolean;
  readonly needsPython: boolean;
}

/**
 * Also the fallback when an entry's fields are missing or not all texts.
 */
export const SHOP_FIELDS = [
  "title",
  "shopName",
  "product",
  "price",
  "bankBin",
  "accountNumber",
  "accountName",
] as const;

const isText = (value: unknown): value is string => typeof value === "string";
/**
 * An empty list passes, so an entry with no fields keeps its empty list instead of getting the
 * shop's.
 */
const isTexts = (value: unknown): value is string[] => Array.isArray(value) && value.every(isText);
const isGroup = (value: unknown): value is TemplateGroup =>
  (TEMPLATE_GROUPS as readonly unknown[]).includes(value);

/** The brand's templates in their order, read afresh for each form. */
export async function readTemplates(brandDir: string): Promise<readonly TemplateEntry[]> {
  const document: unknown = JSON.parse(await readFile(join(brandDir, "templates.json"), "utf8"));
  const entries = isRecord(document) ? document.templates : null;
  if (!Array.isArray(entries)) throw new Error("template_list_invalid");
  return entries.map(readEntry);
}

function readEntry(entry: unknown): TemplateEntry {
  if (!isRecord(entry)) throw new Error("template_list_invalid");
  const { id, titleKey, descriptionKey, fields, group, labels, picker, requires } = entry;
  if (!isText(id) || !isText(titleKey) || !isText(descriptionKey))
    throw new Error("template_list_invalid");
  // Labels are dropped singly: { title: "a", price: 3 } keeps title and loses price.
  const named = Object.entries(isRecord(labels) ? labels : {});
  return {
    view: {
      id,
      titleKey,
      descriptionKey,
      fields: isTexts(fields) ? fields : SHOP_FIELDS,
      group: isGroup(group) ? group : "start",
      labels: Object.fromEntries(
        named.flatMap(([field, key]) => (isText(key) ? [[field, key]] : [])),
      ),
    },
    inPicker: picker !== false,
    needsPython: Array.isArray(requires) && requires.includes("python"),
  };
}
