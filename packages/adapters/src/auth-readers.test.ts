/*
 * Checks how the exit code and output of each tool's status command are read as a login state.
 * Every case runs one reader on a fixed result and compares the whole status.
 */
import type { ProviderId } from "@app/shared/runs/run-events";
import { expect, test } from "vitest";
import { AUTH_READERS } from "./auth-readers.ts";

/**
 * Builds the JSON that the Antigravity cases use as standard output; only the list of groups
 * differs between them.
 */
const usage = (groups: unknown, turns = 0) =>
  JSON.stringify({ status: "SUCCESS", num_turns: turns, command: { data: { groups } } });

// Code and text must agree: "Not logged in" with code 1 is logged out, but with code 0 it is
// unknown. Antigravity needs at least one group to count as logged in.
test.each<[ProviderId, number | null, string, string, object]>([
  [
    "claude",
    0,
    '{\n "loggedIn": true, "authMethod": "claude.ai", "email": " an@example.com ", "subscriptionType": "max"\n}',
    "",
    { state: "logged_in", email: "an@example.com", plan: "max", mode: "claude.ai" },
  ],
  ["claude", 0, '{"loggedIn":true,"email":null}', "", { state: "logged_in" }],
  ["claude", 1, '{"loggedIn":false}', "", { state: "logged_out" }],
  ["claude", 0, '{"loggedIn":false}', "", { state: "unknown" }],
  ["claude", null, "", "", { state: "unknown" }],
  ["codex", 0, "", "Logged in using ChatGPT\n", { state: "logged_in", mode: "ChatGPT" }],
  ["codex", 0, "", "API key configured - sk-x***-0000\n", { state: "logged_in", mode: "API key" }],
  ["codex", 1, "Not logged in", "", { state: "logged_out" }],
  ["codex", 0, "Not logged in", "", { state: "unknown" }],
  ["antigravity", 0, usage([{}]), "", { state: "logged_in" }],
  ["antigravity", 0, usage([]), "", { state: "unknown" }],
  ["antigravity", 1, "", 'AGY_ERROR: {"message":"Please sign in"}', { state: "logged_out" }],
  ["antigravity", 1, "", 'AGY_ERROR: {"message":"network"}', { state: "unknown" }],
])("%s ends with %s, says '%s' and '%s'", (provider, code, stdout, stderr, status) => {
  // `toEqual` ignores keys that are undefined, so a missing email may be absent or undefined.
  expect(AUTH_READERS[provider]({ code, stdout, stderr })).toEqual(status);
});
