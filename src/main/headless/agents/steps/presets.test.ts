/*
 * Pins the exact arguments that the presets give each tool, the code of each refusal tried here,
 * and the reasons by which bridgeArgvMismatch turns an argument list down. Tables of cases drive
 * most tests, with the bridge, deny list and command rules below shared between them. Two tests go
 * further: one feeds the arguments of every mode to buildRunArgs, the other checks which commands
 * presetCommands keeps.
 */
import { buildRunArgs } from "@app/adapters/run-args";
import { SAFETY_PRESETS } from "@app/shared/ipc/settings";
import { RUN_MODES } from "@app/shared/runs/run-modes";
import { PROVIDERS } from "@app/shared/runs/run-events";
import { expect, test } from "vitest";
import { bridgeArgvMismatch } from "./bridge-args.ts";
import { CLAUDE_DENY, presetArgs, presetCommands } from "./presets.ts";

/**
 * Two flags with their values. The tool name repeats the server key "approver" from the JSON, so
 * the two must change together.
 */
const bridge = [
  "--mcp-config",
  '{"mcpServers":{"approver":{"command":"node","args":["a.mjs"]}}}',
  "--permission-prompt-tool",
  "mcp__approver__approve",
];
/**
 * Joined by commas as claudeArgs does it, so the order of CLAUDE_DENY counts in the comparison.
 */
const deny = CLAUDE_DENY.join();
/**
 * What stays denied once approval arguments are given: only the question tool comes off the list.
 */
const denyAsking = CLAUDE_DENY.filter((rule) => rule !== "AskUserQuestion").join();
const commands = ["cargo test"];
/**
 * One command becomes two rules, one for each shell.
 */
const rules = "Bash(cargo test *),PowerShell(cargo test *)";
/**
 * The tail of the settings JSON. Its last brace closes the outer object, which each row opens
 * itself, with or without a field of the mode in front.
 */
const agyRules = '"permissions":{"allow":["command(cargo test)"]}}';

// toEqual compares order as well as content. The "safe" row passes a command on purpose: none
// comes out, because that preset does not let project commands run unasked.
test.each([
  [
    "balanced",
    "claude",
    "read-only",
    {},
    ["--allowedTools", "Read,Grep,Glob", "--disallowedTools", deny],
  ],
  [
    "safe",
    "claude",
    "edit",
    { allowedCommands: commands },
    ["--permission-mode", "manual", "--disallowedTools", deny],
  ],
  [
    "free",
    "claude",
    "edit",
    { runMode: "plan", allowedCommands: commands, approvalArgs: bridge },
    [
      "--permission-mode",
      "plan",
      "--allowedTools",
      rules,
      "--disallowedTools",
      denyAsking,
      ...bridge,
    ],
  ],
  [
    "free",
    "codex",
    "edit",
    {},
    ["-s", "workspace-write", "-c", "sandbox_workspace_write.network_access=true"],
  ],
  ["free", "codex", "edit", { runMode: "approveForMe" }, ["--approve-for-me"]],
  ["free", "codex", "read-only", { runMode: "plan" }, ["-s", "read-only"]],
  [
    "free",
    "antigravity",
    "edit",
    { runMode: "default", allowedCommands: commands },
    ["--sandbox", "--settings", `{"agentMode":"",${agyRules}`],
  ],
  [
    "free",
    "antigravity",
    "edit",
    { allowedCommands: commands },
    ["--mode", "accept-edits", "--sandbox", "--settings", `{${agyRules}`],
  ],
] as const)("%s %s %s %j", (preset, provider, access, options, args) =>
  expect(presetArgs(preset, provider, access, options)).toEqual(args),
);

// "auto" is refused because no approvalArgs come with it. "x --dangerously" gets past the command
// check and is stopped only by assertSafe, which finds the flag inside the finished rule. toThrow
// matches the message, which PresetError sets to its code.
test.each([
  ["claude", "edit", { runMode: "auto" }, "preset_unguarded_mode"],
  ["claude", "edit", { runMode: "later" }, "preset_bad_run_mode"],
  ["codex", "read-only", { runMode: "default" }, "preset_bad_run_mode"],
  ["claude", "edit", { allowedCommands: ["npm test; rm x"] }, "preset_bad_command"],
  ["claude", "edit", { allowedCommands: ["x --dangerously"] }, "preset_unsafe_flag"],
] as const)("%s %s %j is refused", (provider, access, options, code) =>
  expect(() => presetArgs("free", provider, access, options)).toThrow(code),
);

// The access is taken from the mode itself, since presetArgs refuses a mode under any other
// access.
test("the adapters take the arguments of every mode under every preset", () => {
  const base = { profileId: "x", role: "builder", cwd: ".", prompt: "x" } as const;
  for (const provider of PROVIDERS)
    for (const preset of SAFETY_PRESETS)
      for (const { id: runMode, access } of RUN_MODES[provider]) {
        // The bridge is passed for every mode because guarded Claude modes are refused without it;
        // the other tools' builders never receive it.
        const options = { runMode, approvalArgs: bridge, allowedCommands: commands };
        const permissionArgs = presetArgs(preset, provider, access, options);
        const args = buildRunArgs(provider, { ...base, provider, access, runMode, permissionArgs });
        // Checks only that each argument is there, not its place or how often it occurs.
        expect(args).toEqual(expect.arrayContaining([...permissionArgs]));
      }
});

test("a check that a tool's rules cannot carry is asked about like any other command", () => {
  // The first is fit for both tools, the second for Claude only, the last two for neither. A
  // command that is unfit drops out alone and does not take the others with it.
  const checks = ["npm test", "go test ./...", "REGEX: x", "a | b"];
  const kept = (provider: "claude" | "antigravity") =>
    presetCommands("free", provider, "edit", checks);
  expect(kept("claude")).toEqual(["npm test", "go test ./..."]);
  expect(kept("antigravity")).toEqual(["npm test"]);
  // 200 different commands of 86 to 88 characters, over 17,000 in all before the JSON around them,
  // to press on the limit for the settings.
  const many = Array.from({ length: 200 }, (_, n) => `make ${"x".repeat(80)}${n}`);
  const some = presetCommands("free", "antigravity", "edit", many);
  expect(some.length).toBeGreaterThan(50);
  // However many commands are kept, they share one settings value: "--mode", "accept-edits",
  // "--sandbox", "--settings" and the JSON make five.
  expect(presetArgs("free", "antigravity", "edit", { allowedCommands: some })).toHaveLength(5);
});

/**
 * Serves both as a good argument list and as the expected one in every row, so each failing row
 * departs from it in args or producer alone. In the last row the bridge part is intact and only
 * the mode differs.
 */
const sound = ["--permission-mode", "auto", ...bridge];
test.each([
  [sound, bridge, null],
  [sound, [], "no_bridge"],
  [["--permission-mode=auto", ...bridge], bridge, "glued_flag"],
  [["--mcp-config", "{}", ...bridge], bridge, "mcp_config_count"],
  [["--permission-prompt-tool", "x", ...bridge], bridge, "prompt_tool_count"],
  [[...sound.slice(0, -1), "mcp__other__yes"], bridge, "bridge_argv_differs"],
  [["--permission-mode", "plan", ...bridge], bridge, "fragment_differs"],
])("the arguments %#: %s", (args, producer, reason) =>
  expect(bridgeArgvMismatch(args, producer, sound)).toBe(reason),
);
