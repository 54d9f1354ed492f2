/*
 * Checks that the last tagged block is cut out of a text or the text stays as it was, and that the
 * values of secret settings are masked.
 */
import { expect, test } from "vitest";
import { redact } from "./redact.ts";
import { splitTagged } from "./tagged-block.ts";

const read = (body: string) => (body.startsWith("no") ? null : body);

test.each([
  ["the last of two", "a\n```t\n1\n```\nb\n```t\n2\n```\n", "2", "a\n```t\n1\n```\nb"],
  ["a fence inside a longer one", "````t\n```\nx\n```\n````", "```\nx\n```", ""],
  ["Windows line ends", "a\r\n~~~ t more\r\n1\r\n~~~\r\n", "1", "a"],
  ["a tag inside another block", "```md\n```t\n1\n```", null, null],
  ["a block that never ends", "```t\n1\n", null, null],
  ["another case", "```T\n1\n```", null, null],
  ["a last block that cannot be read", "```t\n1\n```\n```t\nno\n```", null, null],
])("%s", (_case, text, value, shown) => {
  // A null in the last column stands for the unchanged text.
  expect(splitTagged(text, "t", read)).toMatchObject({ value, shown: shown ?? text });
});

test("values of secret settings are masked", () => {
  // A value ends at the next white space, so "ba," stays; "monkeys" is masked because it contains
  // "key".
  expect(redact("MY_API_KEY=abc x\nPassword: hai ba, monkeys: 3, tokens")).toBe(
    "MY_API_KEY=*** x\nPassword: *** ba, monkeys: *** tokens",
  );
  expect(redact("a".repeat(200_000))).toHaveLength(200_000);
});
