/*
 * Pins down the argument lists and standard input built for the three tools, and which permission
 * arguments are refused. `run` supplies a complete editing run and `args` builds its arguments, so
 * a case states only what differs. The helpers in the middle make valid permission lists; the
 * refusal table spoils such lists in one place or another. Both the mode lists and the denied
 * rules come from the shared constants, so a change there is tested here as well.
 */
import type { RunOptions } from "@app/shared/runs/adapter";
import type { ProviderId } from "@app/shared/runs/run-events";
import { RUN_MODES } from "@app/shared/runs/run-modes";
import { CLAUDE_HARD_DENY } from "@app/shared/runs/tool-facts";
import { expect, test } from "vitest";
import { ArgsError } from "./permission-args.ts";
import { buildRunArgs, buildRunStdin } from "./run-args.ts";
import type { ArgsOptions } from "./run-args.ts";

/**
 * The options are spread last and override the defaults. A case that doesn't name `access` is an
 * editing run, which decides what modes it can take.
 */
const run = (provider: ProviderId, options: Partial<ArgsOptions>): RunOptions => ({
  provider,
  profileId: `${provider}:default`,
  role: "builder",
  access: "edit",
  cwd: "/project",
  prompt: "Do it",
  ...options,
});
const args = (provider: ProviderId, options: Partial<ArgsOptions>, schema?: string) =>
  buildRunArgs(provider, run(provider, options), schema);

/**
 * Every Claude run starts with these four arguments, whatever its options.
 */
const CLAUDE = ["-p", "--output-format", "stream-json", "--verbose"];
const AGY = ["--input-format", "stream-json", "--output-format", "stream-json", "-p="];

// Whole lists are compared, so order counts. In the resumed Codex run the sandbox options stand
// before `resume`, and the thread id comes right before the closing dash.
test.each<[string, ProviderId, Partial<ArgsOptions>, readonly string[]]>([
  [
    "a read-only run",
    "claude",
    { access: "read-only", model: "m" },
    [...CLAUDE, "--model", "m", "--allowedTools", "Read,Grep,Glob"],
  ],
  [
    "an allowed command",
    "claude",
    { allowedCommands: ["npm test"] },
    [
      ...CLAUDE,
      "--permission-mode",
      "acceptEdits",
      "--allowedTools",
      "Bash(npm test),PowerShell(npm test)",
    ],
  ],
  [
    "a resumed run with everything",
    "codex",
    {
      resumeId: "t1",
      model: "m",
      effort: "high",
      jsonSchemaPath: "/s.json",
      codexWindowsSandbox: "mxc",
    },
    (
      'exec -s workspace-write -c windows.sandbox="mxc" resume --json -m m' +
      " -c model_reasoning_effort=high --output-schema /s.json t1 -"
    ).split(" "),
  ],
  [
    "a plan",
    "antigravity",
    { access: "read-only", runMode: "plan", resumeId: "c1" },
    [...AGY, "--conversation", "c1", "--mode", "plan", "--sandbox"],
  ],
])("%s of %s", (_name, provider, options, expected) => {
  expect(args(provider, options)).toEqual(expected);
});

test("a run that asks is a conversation, unless it needs a structured result", () => {
  // Only the presence of this object matters for the arguments; nothing here calls
  // `confirmVersion`.
  const agyApproval = { pipe: "p", token: "t", confirmVersion: () => Promise.resolve(true) };
  expect(args("antigravity", { agyApproval })).toEqual(["acp"]);
  expect(buildRunStdin("antigravity", run("antigravity", { agyApproval }))).toBe("");
  // A schema path alone turns the conversation back into a stream. The text "{}" is passed
  // separately, because the arguments carry the schema itself and not its path.
  const structured = { agyApproval, jsonSchemaPath: "/s.json" };
  expect(args("antigravity", structured, "{}")).toContain("--json-schema");
  // Antigravity gets no flag for the added system prompt, so it has to show up in front of the
  // prompt, with an empty line between them.
  const input = buildRunStdin("antigravity", run("antigravity", { appendSystemPrompt: "Be kind" }));
  expect(JSON.parse(input)).toEqual({
    event: "user",
    message: { role: "user", content: "Be kind\n\nDo it" },
  });
});

/**
 * The tool's name stays the same when the server's changes: `bridge("other")` asks for
 * `mcp__approver__approve` although only "other" is started, which is the mismatch one case needs.
 */
const bridge = (server: string, tool = "mcp__approver__approve") => [
  "--mcp-config",
  JSON.stringify({ mcpServers: { [server]: { command: "node", args: ["a.js"] } } }),
  "--permission-prompt-tool",
  tool,
];
/**
 * Joined by commas, the form that `claudeGuardSafe` splits again.
 */
const deny = (rules: readonly string[] = CLAUDE_HARD_DENY) => ["--disallowedTools", rules.join()];
const guarded = (mode = "manual") => ["--permission-mode", mode, ...deny(), ...bridge("approver")];
/**
 * `JSON.stringify` writes the compact spelling that `isAgySettings` insists on; a single blank
 * after it is enough for a refusal.
 */
const allow = (command: string) =>
  JSON.stringify({ permissions: { allow: [`command(${command})`] } });
/**
 * The flags an editing Antigravity run must open with when it names no mode.
 */
const AGY_EDIT = ["--mode", "accept-edits", "--sandbox"];

test("every mode takes the permission arguments made for it", () => {
  // Codex modes are filtered by access, because `runModeOf` refuses a read-only mode on an editing
  // run. Claude's aren't, so a Claude mode added later must be an editing one that fits `guarded`
  // with its id, or this test fails.
  const accepted: readonly (readonly [ProviderId, string | undefined, readonly string[]])[] = [
    ...RUN_MODES.claude.map((mode) => ["claude", mode.id, guarded(mode.id)] as const),
    ...RUN_MODES.codex
      .filter((mode) => mode.access === "edit")
      .map((mode) => ["codex", mode.id, mode.flags] as const),
    [
      "codex",
      "default",
      ["-s", "workspace-write", "-c", "sandbox_workspace_write.network_access=true"],
    ],
    ["antigravity", "default", ["--sandbox", "--settings", '{"agentMode":""}']],
    ["antigravity", "accept-edits", [...AGY_EDIT, "--settings", allow("npm test")]],
    ["antigravity", undefined, [...AGY_EDIT, "--settings", allow("make test:unit")]],
  ];
  for (const [provider, runMode, permissionArgs] of accepted) {
    const mode = runMode === undefined ? {} : { runMode };
    const built = args(provider, { ...mode, permissionArgs });
    // With a NUL between the arguments, the check asks for the whole list in one unbroken run and
    // in its given order, wherever it stands.
    expect(built.join("\0")).toContain(permissionArgs.join("\0"));
  }
});

// Several lists differ from an accepted one by a single thing. Dropping the first hard rule leaves
// the mode and the bridge intact. A leading `--` puts the end of the options at place 0, so the
// mode flag at place 1 comes too late. The skipped permission check has a capital letter and no
// mode, so only the banned arguments can catch it, and they must do so in any case.
test.each<[string, ProviderId, Partial<ArgsOptions>]>([
  ["a mode of another tool", "claude", { runMode: "approveForMe" }],
  ["a read-only mode on an editing run", "codex", { runMode: "plan" }],
  [
    "a missing rule",
    "claude",
    {
      runMode: "manual",
      permissionArgs: [
        "--permission-mode",
        "manual",
        ...deny(CLAUDE_HARD_DENY.slice(1)),
        ...bridge("approver"),
      ],
    },
  ],
  [
    "a second tool server list",
    "claude",
    { runMode: "manual", permissionArgs: [...guarded(), "--mcp-config", "{}"] },
  ],
  [
    "a glued flag",
    "claude",
    { runMode: "manual", permissionArgs: [...guarded(), "--mcp-config={}"] },
  ],
  [
    "a second mode",
    "claude",
    { runMode: "manual", permissionArgs: [...guarded(), "--permission-mode", "auto"] },
  ],
  [
    "a prompt tool of another server",
    "claude",
    {
      runMode: "manual",
      permissionArgs: ["--permission-mode", "manual", ...deny(), ...bridge("other")],
    },
  ],
  [
    "rules behind the end of the options",
    "claude",
    { runMode: "manual", permissionArgs: ["--", ...guarded()] },
  ],
  ["a skipped permission check", "claude", { permissionArgs: ["--Dangerously-skip-permissions"] }],
  [
    "a wider sandbox beside the mode's own",
    "codex",
    {
      runMode: "fullAccess",
      permissionArgs: ["-s", "danger-full-access", "-s", "danger-full-access"],
    },
  ],
  [
    "a setting with a blank",
    "codex",
    { runMode: "default", permissionArgs: ["-s", "workspace-write", "-c", "a=b c"] },
  ],
  [
    "a setting in a mode without any",
    "codex",
    { runMode: "approveForMe", permissionArgs: ["--approve-for-me", "-c", "a=b"] },
  ],
  [
    "a command that leaves the project",
    "antigravity",
    { permissionArgs: [...AGY_EDIT, "--settings", allow("cat --file=/etc/passwd")] },
  ],
  [
    "a command that is a pattern",
    "antigravity",
    { permissionArgs: [...AGY_EDIT, "--settings", allow("REGEX:.+")] },
  ],
  [
    "settings in another spelling",
    "antigravity",
    { permissionArgs: [...AGY_EDIT, "--settings", `${allow("npm test")} `] },
  ],
  ["an empty list", "codex", { permissionArgs: [] }],
])("%s is refused (%s)", (_name, provider, options) => {
  expect(() => args(provider, options)).toThrow(new ArgsError("bad_permission_args"));
});

test("a mode that must ask is refused without the means to", () => {
  // The mode itself is valid; what is missing is the permission list. `unguarded` must be true,
  // which sets this apart from the refusals above.
  expect(() => args("claude", { runMode: "auto" })).toThrow(
    expect.objectContaining({ detail: "bad_permission_args", unguarded: true }),
  );
  // These runs bring no permission list, since with one the commands would not be read. The
  // semicolon and the parentheses hit the forbidden characters, and the lone blank fails as an
  // empty command.
  for (const command of ["npm test; rm x", "echo $(id)", " "])
    expect(() => args("claude", { allowedCommands: [command] })).toThrow("bad_allowed_command");
});
