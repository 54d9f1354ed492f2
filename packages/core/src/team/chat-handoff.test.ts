/*
 * Checks the path from a chat's reply to the team's accounts: the JSON body is read, its block is
 * cut out of the reply, and planner, builder and checker are chosen from a list of accounts. A
 * helper turns short strings into those accounts, and the chat runs on "claude:a" in each case.
 * The last column of the second table holds the ids of planner, builder and checker in that order,
 * or the code of the refusal.
 */
import { expect, test } from "vitest";
import { readHandoff, resolveHandoffRoles, splitTeamHandoff } from "./chat-handoff.ts";
import type { RoleCandidate, TeamHandoff } from "./chat-handoff.ts";

// A bad optional field costs only that field, as "light" and "gpt" show. A blank brief, one of
// 8,001 characters against the limit of 8,000, or a body that is no object refuses the whole
// hand-off.
test.each<[string, TeamHandoff | null]>([
  ['{"brief": " Làm shop ", "weight": "light", "builder": "gpt"}', { brief: "Làm shop" }],
  [
    '{"brief": "Shop", "weight": "heavy", "builder": "codex", "checker": "claude", "x": 1}',
    { brief: "Shop", weight: "heavy", builder: "codex", checker: "claude" },
  ],
  ['{"brief": "   "}', null],
  [`{"brief": "${"a".repeat(8_001)}"}`, null],
  ['[{"brief": "Shop"}]', null],
  ["Shop", null],
])("a hand-off reads or the reply stays whole: %.40s", (body, handoff) => {
  expect(readHandoff(body)).toEqual(handoff);
  const reply = `Để đội làm.\n\`\`\`acme-team json\n${body}\n\`\`\`\n`;
  // Without a hand-off the reply comes back unchanged, with its fence and its last line break.
  expect(splitTeamHandoff(reply, "acme-team").shown).toBe(handoff ? "Để đội làm." : reply);
});

/** "claude:a" is logged in and in use; "-" takes the login away, "!" the quota, "+" the use. */
const candidates = (names: string): readonly RoleCandidate[] =>
  names.split(" ").map((name) => {
    // The marks go first, so "codex:a!" gets the id "codex:a" and the provider "codex".
    const id = name.replace(/[-!+]/g, "");
    return {
      id,
      provider: id.split(":")[0] as RoleCandidate["provider"],
      loggedIn: !name.includes("-"),
      inUse: !name.includes("+"),
      outOfQuota: name.includes("!"),
    };
  });

test.each([
  ["the chat's tool plans and builds", {}, "claude:a codex:a", "claude:a claude:a codex:a"],
  ["the account in use plans", {}, "claude:a+ claude:b codex:a", "claude:b claude:b codex:a"],
  ["a proposed builder", { builder: "codex" }, "claude:a codex:a", "claude:a codex:a claude:a"],
  [
    "a proposed builder without quota",
    { builder: "codex" },
    "claude:a codex:a! antigravity:a",
    "claude:a claude:a antigravity:a",
  ],
  [
    "a proposed checker of the builder's tool",
    { checker: "claude" },
    "claude:a antigravity:a codex:a",
    "claude:a claude:a codex:a",
  ],
  [
    "a proposed checker",
    { checker: "antigravity" },
    "claude:a antigravity:a codex:a",
    "claude:a claude:a antigravity:a",
  ],
  [
    "any checker with quota before the proposed one without",
    { checker: "antigravity" },
    "claude:a antigravity:a! codex:a",
    "claude:a claude:a codex:a",
  ],
  [
    "the proposed one when none has quota",
    { checker: "antigravity" },
    "claude:a antigravity:a! codex:a!",
    "claude:a claude:a antigravity:a",
  ],
  ["only Claude at all", {}, "claude:a", "claude:a claude:a claude:a"],
  ["another tool that is not logged in", {}, "claude:a codex:a-", "TESTER_IS_BUILDER"],
  ["only Codex", {}, "claude:a- codex:a", "claude:a claude:a codex:a"],
  ["an unknown chat account", {}, "codex:a", "UNKNOWN_PROFILE"],
] as const)("%s", (_case, proposal, names, expected) => {
  const answer = resolveHandoffRoles("claude:a", proposal, candidates(names));
  const { pm, builder, tester } = answer.ok ? answer.roles : { pm: "", builder: "", tester: "" };
  expect(answer.ok ? `${pm} ${builder} ${tester}` : answer.code).toBe(expected);
  // The two ids can stand in for the providers because no row ends with two different accounts of
  // one tool as builder and checker.
  if (answer.ok) expect(answer.sameFamily).toBe(builder === tester);
});
