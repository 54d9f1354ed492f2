/*
 * Compares the whole diagnostics text with facts that carry an address, a path and a foreign time
 * zone.
 */
import { expect, test } from "vitest";
import { diagnosticsBlock } from "./diagnostics.ts";

test("the text for the testers' group holds nothing that a person or a path could have left", () => {
  const at = "2026-12-01T08:00:00+07:00";
  // The codex version holds a blank and an "@", and the run state holds slashes, so both turn into
  // "-". The node result drops out because its time ends in "Z", and the missing exit code of
  // `cli_claude` prints as "none".
  const text = diagnosticsBlock({
    version: "0.1.0",
    buildId: "dev",
    systemVersion: "10.0.22631",
    cliVersions: { claude: "2.1.9", codex: "codex-cli 0.9 (an@bench.vn)", antigravity: null },
    run: { runId: "team-1", state: "/home/an/Shop" },
    installs: [
      { item: "git", code: 0, missing: false, at },
      { item: "cli_claude", missing: true, at },
      { item: "node", code: 1, missing: false, at: "2026-12-01T01:00:00Z" },
    ],
  });
  expect(text).toBe(`app_version: 0.1.0
build_id: dev
windows: 10.0.22631
cli_claude: 2.1.9
cli_codex: -
cli_antigravity: -
run_id: team-1
run_state: -
last_error: none
setup_git: exit=0 missing=no at=${at}
setup_cli_claude: exit=none missing=yes at=${at}`);
});
