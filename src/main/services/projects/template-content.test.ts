/*
 * Checks shopValues together with fillPlaceholders, from the cut title to the payment address.
 */
import { expect, test } from "vitest";
import { shopValues } from "./template-content.ts";
import { fillPlaceholders } from "./template-files.ts";

test("a long shop name is cut before it is written into the page, never through a sign", () => {
  const site = {
    shopName: "&".repeat(200),
    product: "Trà",
    price: 0,
    bankBin: "970436",
    accountNumber: "1",
    accountName: "Đào",
  };
  const values = shopValues({ firstCommit: "", locale: "vi-VN", currency: "₫", values: {} }, site);
  // The cut to 190 comes before escaping, so 190 whole entities remain and none is broken.
  const title = fillPlaceholders("<title>{{pageTitle}}</title>", ".html", values);
  expect(title).toBe(`<title>${"&amp;".repeat(190)}</title>`);
  expect(values.vietqrUrl).toContain("?amount=&addInfo=Tra&accountName=DAO"); // the payer fills it in
  // An inherited name counts as missing: only the values' own properties are looked up.
  expect(() => fillPlaceholders("{{constructor}}", ".md", values)).toThrow("constructor");
});
