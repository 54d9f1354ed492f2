/*
 * Builds a small Codex home in a temporary folder and reads it back through both public readers of
 * the thread log. One log file serves all the expectations, so its lines have to cover the good
 * and the unusable entries together.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { spentTokens, threadContext } from "./codex-thread-log.ts";

test("the last count in Codex's own log tells how full the context is, and what was spent", async () => {
  const home = mkdtempSync(join(tmpdir(), "codex-"));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const day = join(home, "sessions", "2026", "06", "01");
  mkdirSync(day, { recursive: true });
  const line = (payload: object) => JSON.stringify({ type: "event_msg", payload });
  const count = (input_tokens: number) =>
    line({
      type: "token_count",
      info: {
        model_context_window: 200_000,
        last_token_usage: { input_tokens },
        total_token_usage: { input_tokens: 5_000, cached_input_tokens: 4_000, output_tokens: 60 },
      },
    });
  // The log is read from its end: the cut line, the count without info and the one with null info
  // are passed over, so 1,234 wins over the older 900.
  const lines = [
    count(900),
    count(1_234),
    line({ type: "token_count", info: null }),
    line({ type: "token_count" }),
    '{"token_count"',
  ];
  writeFileSync(join(day, "rollout-x-0199-thread.jsonl"), lines.join("\n"));
  expect(await threadContext(home, "0199-thread")).toEqual({
    type: "context",
    usedTok: 1_234,
    windowTok: 200_000,
  });
  // The log has no cache write count, which must come out as 0.
  expect(await spentTokens(home, "0199-thread")).toEqual({
    input: 5_000,
    cachedInput: 4_000,
    cacheWrite: 0,
    output: 60,
  });
  // The first id is well formed but no file name ends with it; the second has dots and a slash,
  // which the id pattern refuses before a folder is opened.
  for (const thread of ["0199-others", "../0199-thread"])
    expect(await threadContext(home, thread)).toBeNull();
});
