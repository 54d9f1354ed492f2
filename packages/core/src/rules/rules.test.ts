/*
 * Follows rules from their files into the prompt, and the user's changes from a reply's JSON into
 * the text of the rules file. Pack tests cover parsing, the choice by role and weight, and the cut
 * of user rules; the change tests compare either the whole new file text or the refusal code.
 */
import { expect, test } from "vitest";
import { packBlock, parseRulePack, rulesBlock } from "./rule-pack.ts";
import { applyRuleChange, readChange } from "./user-rules.ts";

/**
 * An empty string is a pillar without rules, whereas a pillar left out makes the pack invalid.
 */
const empty = { core: "", correct: "", save: "", safe: "", remember: "", guide: "" };

test("a run gets the rules of its role up to its weight, by pillar", () => {
  // "safe" stands first here yet comes out after "core", as PILLARS sets the order. For a medium
  // checker, [a] is too heavy and [c] belongs to the builder.
  const pack = parseRulePack({
    ...empty,
    safe: "- [s] [light] [all] Ask first.\r\n",
    core: "# About\n\n- [a] [heavy] [all] Heavy.\n- [b] [medium] [checker] Check.\n- [c] [light] [builder] Build.",
  });
  expect(packBlock(pack, "checker", "medium").split("\n").slice(1)).toEqual([
    "Core:",
    "- Check.",
    "Safety:",
    "- Ask first.",
  ]);
});

test.each([
  ["a missing pillar", { core: "" }],
  ["an id used twice", { ...empty, core: "- [a] [light] [all] x", safe: "- [a] [light] [all] y" }],
  ["a tab in a rule", { ...empty, core: "- [a] [light] [all] x\ty" }],
  ["a line that is no rule", { ...empty, core: "- Be kind" }],
])("%s makes the pack invalid", (_case, files) => {
  expect(() => parseRulePack(files)).toThrow(new RangeError("rule_pack"));
});

test("the user's rules that fit follow, and the AI is told when some do not", () => {
  // Each rule has 999 characters, so six with the line breaks between them make 5,999 and fit into
  // 6,000; a seventh would make 6,999. "-short" lacks the space after its hyphen and is no rule.
  const rule = (n: number) => `- ${n} ${"x".repeat(995)}`;
  const file = `# Rules\n${[1, 2, 3, 4, 5, 6, 7].map(rule).join("\n")}\n-short`;
  const block = rulesBlock(parseRulePack(empty), "lead", "light", file).split("\n");
  expect(block.slice(3, -1)).toEqual([1, 2, 3, 4, 5, 6].map(rule));
  expect(block.at(-1)).toContain("left out");
});

const add = (text: string) => ({ op: "add", text }) as const;
const remove = (text: string) => ({ op: "remove", text }) as const;
const forty = Array.from({ length: 40 }, (_, n) => `- r${n}\n`).join("");

// In the last case 5,991 characters plus the 11 of the new line make 6,002, over the limit of
// 6,000. The long line is no rule, so the count of rules plays no part.
test.each([
  ["a secret is masked", null, add(" api_key=abc dùng "), "- api_key=*** dùng\n"],
  ["written by an editor that marks its files", "\ufeff- a\r\n", remove("a"), ""],
  ["removed by the words that were masked", "- api_key=***\n", remove("api_key=abc"), ""],
  ["headings stay, blank lines go", "# My rules  \r\n\n- a\r\n", remove("a"), "# My rules\n"],
  ["there already", "- a\n", add("a"), "RULE_EXISTS"],
  ["not there", "- a\n", remove("b"), "RULE_NOT_FOUND"],
  ["a second line", null, add("a\n- b"), "RULE_BAD_TEXT"],
  ["a fence", null, add("a ``` b"), "RULE_BAD_TEXT"],
  ["too long", null, add("x".repeat(301)), "RULE_BAD_TEXT"],
  ["the 41st", forty, add("x"), "RULE_LIMIT"],
  ["a file that would grow too long", `${"n".repeat(5_990)}\n`, add("12345678"), "RULE_LIMIT"],
])("a rule change: %s", (_case, file, change, expected) => {
  const result = applyRuleChange(file, change);
  expect(result.ok ? result.text : result.code).toBe(expected);
});

// An unknown op, an array around the change and broken JSON all give null instead of an error.
test.each([
  ['{"rule_change":{"op":"add","text":"a"}}', { op: "add", text: "a" }],
  ['{"rule_change":{"op":"replace","text":"a"}}', null],
  ['[{"rule_change":{"op":"add","text":"a"}}]', null],
  ["{", null],
])("reads %s", (body, change) => expect(readChange(body)).toEqual(change));
