/*
 * Runs validAnswers over a table of expected result, answers and form fields. Most shop rows spoil
 * one answer of a valid base.
 */
import { expect, test } from "vitest";
import { validAnswers } from "./template-answers.ts";
import type { TemplateAnswers } from "./template-answers.ts";
import { SHOP_FIELDS } from "./template-list.ts";

/**
 * With companyName among the fields, trade and the showcases may be missing, so the name alone
 * passes.
 */
const WEBSITE = ["title", "companyName", "trade", "showcase1", "showcase2", "showcase3"];
const shop = {
  shopName: "a",
  product: "b",
  price: 0,
  bankBin: "970436",
  accountNumber: "A1",
  accountName: "c",
};

// One bankBin starts with a full-width digit, which [0-9] doesn't match; 20 digits are one too
// many, and 1e13 is the first price refused.
test.each<[boolean, TemplateAnswers, readonly string[]]>([
  [true, shop, SHOP_FIELDS],
  [false, { ...shop, bankBin: "97043" }, SHOP_FIELDS],
  [false, { ...shop, bankBin: "９70436" }, SHOP_FIELDS],
  [false, { ...shop, accountNumber: "1".repeat(20) }, SHOP_FIELDS],
  [false, { ...shop, price: -1 }, SHOP_FIELDS],
  [false, { ...shop, price: 1e13 }, SHOP_FIELDS],
  [false, { ...shop, idea: "a" }, SHOP_FIELDS],
  [true, { companyName: "Bếp Mây" }, WEBSITE],
  [false, { companyName: " " }, WEBSITE],
  [false, { companyName: "Bếp Mây", idea: "a" }, WEBSITE],
  [false, { trade: "a" }, ["title", "trade", "customer"]],
  [false, { trade: " " }, ["title", "trade"]],
  [false, { trade: "a".repeat(201) }, ["title", "trade"]],
])("%s for the answers %o", (expected, answers, fields) => {
  expect(validAnswers(answers, fields)).toBe(expected);
});
