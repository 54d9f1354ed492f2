/*
 * Translates the options of a run into the command line and standard input of the chosen tool.
 * `buildRunArgs` and `buildRunStdin` are separate calls and must get the same provider and
 * options, because both ask `usesAcp` whether an Antigravity run is a conversation. Each argument
 * builder settles the mode first, then has the permission list checked, and uses its own flags
 * only when there is no list. A refused option throws before any arguments are returned.
 */
import type { RunOptions } from "@app/shared/runs/adapter";
import type { ProviderId } from "@app/shared/runs/run-events";
import { findRunMode } from "@app/shared/runs/run-modes";
import type { CodexSandboxDecision } from "./deps.ts";
import { ArgsError, permissionFragment, runModeOf } from "./permission-args.ts";

export const CLAUDE_READ_ONLY_TOOLS = "Read,Grep,Glob";

/**
 * The inner quotes belong to the argument and must reach Codex.
 */
const CODEX_WINDOWS_SANDBOX = 'windows.sandbox="unelevated"';
export const CODEX_WINDOWS_SANDBOX_MXC = 'windows.sandbox="mxc"';

/**
 * An allowed command ends up inside `Bash(...)` in a list separated by commas. Without this check,
 * `a),Bash(b` would close its rule and open a second one; the other characters could chain,
 * redirect or widen a command.
 */
const UNSAFE_COMMAND = /[,()*&|;<>`\r\n]|\$\(/;

export type ArgsOptions = RunOptions & { readonly codexWindowsSandbox?: CodexSandboxDecision };

/** True for Antigravity runs that ask for permission: they are a conversation, not one stream. */
export function usesAcp(provider: ProviderId, options: RunOptions): boolean {
  // A structured result needs the stream, so a schema path rules the conversation out even when
  // approval is at hand.
  return (
    provider === "antigravity" &&
    options.agyApproval !== undefined &&
    options.access === "edit" &&
    options.jsonSchemaPath === undefined
  );
}

/**
 * Refuses nothing, unlike `runModeOf`: a mode without an `acp` name becomes accept-edits.
 */
export const acpModeId = (options: RunOptions): string =>
  findRunMode("antigravity", options.runMode)?.acp ?? "accept-edits";

/** The prompt; `inline` puts the system prompt's addition in front, for tools without a place for it. */
export function promptText(options: RunOptions, inline: boolean): string {
  const { prompt, appendSystemPrompt } = options;
  return inline && appendSystemPrompt ? `${appendSystemPrompt}\n\n${prompt}` : prompt;
}

/** The flag and its value, or nothing without a value. */
const pair = (flag: string, value: string | undefined): readonly string[] =>
  value === undefined ? [] : [flag, value];

function claudeEditTools(commands: readonly string[]): string {
  return commands
    .flatMap((command) => {
      if (command.trim() === "" || UNSAFE_COMMAND.test(command))
        throw new ArgsError("bad_allowed_command");
      // One command makes two rules: "npm test" gives `Bash(npm test)` and `PowerShell(npm test)`.
      return [`Bash(${command})`, `PowerShell(${command})`];
    })
    .join(",");
}

function claudePermissions(options: RunOptions): readonly string[] {
  const mode = runModeOf("claude", options);
  const fragment = permissionFragment(options, "claude", mode);
  // A checked list replaces the flags below completely, and `allowedCommands` is then not read.
  if (fragment) return fragment;
  if (options.access === "read-only") return ["--allowedTools", CLAUDE_READ_ONLY_TOOLS];
  const commands = options.allowedCommands ?? [];
  return [
    ...(mode?.flags ?? ["--permission-mode", "acceptEdits"]),
    ...(commands.length > 0 ? ["--allowedTools", claudeEditTools(commands)] : []),
  ];
}

/**
 * `pair` leaves a flag out only for undefined, so an empty system prompt is turned into undefined
 * first.
 */
const claudeArgs = (options: RunOptions, schemaJson?: string): readonly string[] => [
  "-p",
  "--output-format",
  "stream-json",
  "--verbose",
  ...pair("--model", options.model),
  ...pair("--effort", options.effort),
  ...pair("--resume", options.resumeId),
  ...pair("--json-schema", schemaJson),
  ...pair("--append-system-prompt", options.appendSystemPrompt || undefined),
  ...claudePermissions(options),
];

function codexArgs(options: ArgsOptions): readonly string[] {
  const mode = runModeOf("codex", options);
  // Both true and "unelevated" lead to the unelevated setting, "mxc" to its own; false and absent
  // add nothing.
  const { codexWindowsSandbox: sandbox, resumeId, effort } = options;
  // The order matters: sandbox flags belong to `exec` and stand before `resume`, the thread id
  // follows the options, and the last dash makes Codex read the prompt from standard input.
  return [
    "exec",
    ...(permissionFragment(options, "codex", mode) ??
      mode?.flags ?? ["-s", options.access === "edit" ? "workspace-write" : "read-only"]),
    ...(sandbox
      ? ["-c", sandbox === "mxc" ? CODEX_WINDOWS_SANDBOX_MXC : CODEX_WINDOWS_SANDBOX]
      : []),
    ...(resumeId === undefined ? [] : ["resume"]),
    "--json",
    ...pair("-m", options.model),
    ...pair("-c", effort === undefined ? undefined : `model_reasoning_effort=${effort}`),
    ...pair("--output-schema", options.jsonSchemaPath),
    ...(resumeId === undefined ? [] : [resumeId]),
    "-",
  ];
}

function agyArgs(options: RunOptions, schemaJson?: string): readonly string[] {
  const mode = runModeOf("antigravity", options);
  const fragment = permissionFragment(options, "antigravity", mode);
  // Stands behind the two checks, so that a conversation with a wrong mode or permission list is
  // refused too.
  if (usesAcp("antigravity", options)) return ["acp"];
  return [
    "--input-format",
    "stream-json",
    "--output-format",
    "stream-json",
    "-p=",
    ...pair("--model", options.model),
    ...pair("--effort", options.effort),
    ...pair("--conversation", options.resumeId),
    ...pair("--json-schema", schemaJson),
    ...(fragment ??
      mode?.flags ?? ["--mode", options.access === "edit" ? "accept-edits" : "plan", "--sandbox"]),
  ];
}

/** The tool's arguments for one run; `schemaJson` is the text of the run's schema. */
export function buildRunArgs(
  provider: ProviderId,
  options: ArgsOptions,
  schemaJson?: string,
): readonly string[] {
  // There is no default on purpose of the types: with strict null checks, a provider added to
  // `ProviderId` stops compiling here until it has a case.
  switch (provider) {
    case "claude":
      return claudeArgs(options, schemaJson);
    case "codex":
      // Codex takes the schema as a path from the options, so the text isn't handed on.
      return codexArgs(options);
    case "antigravity":
      return agyArgs(options, schemaJson);
  }
}

export function buildRunStdin(provider: ProviderId, options: RunOptions): string {
  switch (provider) {
    case "claude":
      // Claude gets the added system prompt through its own flag; putting it in front here would
      // send it twice.
      return promptText(options, false);
    case "codex":
      return promptText(options, true);
    case "antigravity": {
      // In a conversation the prompt doesn't travel as prepared input.
      if (usesAcp(provider, options)) return "";
      const message = { role: "user", content: promptText(options, true) };
      // The newline ends the message, since the stream holds one JSON value per line.
      return `${JSON.stringify({ event: "user", message })}\n`;
    }
  }
}
