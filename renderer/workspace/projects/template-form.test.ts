/*
 * Checks how typed text becomes either errors by field or a request, and that each field in the
 * templates data has a rule. The form tests pass an empty template list, so the default fields are
 * asked for.
 */
import { expect, test } from "vitest";
import templates from "../../../brand/templates.json";
import { EMPTY_TEMPLATE_FORM, isFormField, validateTemplateForm } from "./template-form.ts";

/**
 * No list holds this id, and it still passes: only an empty `templateId` is an error. `idea` stays
 * empty without harm, as it is no default field.
 */
const shop = {
  ...EMPTY_TEMPLATE_FORM,
  templateId: "gone",
  title: " Bếp Mây ",
  shopName: "Bếp Mây",
  product: "Hộp 6 bánh hạnh nhân",
  price: "300.000",
  bankBin: "970436",
  accountNumber: "0071 0009 12345",
  accountName: "Nguyễn Thị Mây",
};

test.each([
  ["all well", {}, []],
  ["no template", { templateId: "" }, ["templateId"]],
  ["a blank name", { title: "  " }, ["title"]],
  ["a price in words", { price: "ba trăm" }, ["price"]],
  ["a price of nothing", { price: "0" }, ["price"]],
  ["an unknown bank", { bankBin: "123456" }, ["bankBin"]],
  ["an account number with letters", { accountNumber: "VN1234" }, ["accountNumber"]],
  ["a shop name that fits nowhere", { shopName: "x".repeat(201) }, ["shopName"]],
])("%s", (_, typed, wrong) => {
  const { errors, request } = validateTemplateForm({ ...shop, ...typed }, []);
  expect(Object.keys(errors)).toEqual(wrong);
  expect(request === undefined).toBe(wrong.length > 0);
});

test("sends what was meant, not what was typed", () => {
  // The dot in "300.000" goes before the number is read, which gives 300000.
  expect(validateTemplateForm(shop, []).request).toMatchObject({
    title: "Bếp Mây",
    price: 300_000,
    accountNumber: "0071000912345",
  });
});

test("can ask for every field of every template", () => {
  const fields = templates.templates.flatMap((template) => template.fields);
  expect(fields.filter((field) => !isFormField(field))).toEqual([]);
  expect(templates.templates.filter(({ fields: own }) => !own.includes("title"))).toEqual([]);
});
