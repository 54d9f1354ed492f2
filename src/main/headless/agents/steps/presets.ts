/*
 * Turns a safety preset, a tool, an access and an optional run mode into the permission arguments
 * for the command line. presetArgs checks the mode, drops the project's commands unless the preset
 * allows them, lets the builder of the tool make the list, and has assertSafe look it over before
 * it is returned. Whatever cannot be built is refused with a PresetError, never by a weaker list.
 * presetCommands builds on those refusals: it finds out which commands fit by trying them. Nothing
 * is kept between calls.
 */
import { parseRecord } from "@app/shared/foreign-json";
import type { SafetyPreset } from "@app/shared/ipc/settings";
import type { RunAccess } from "@app/shared/runs/adapter";
import type { ProviderId } from "@app/shared/runs/run-events";
import { findRunMode } from "@app/shared/runs/run-modes";
import type { RunMode } from "@app/shared/runs/run-modes";
import { AGY_SETTINGS_MAX, CLAUDE_HARD_DENY } from "@app/shared/runs/tool-facts";
import { claudeCommand, hasUnsafeFlag, isAgyCommand, isPresetCommand } from "./allowed-commands.ts";

/**
 * Two codes cover more than their names say: "preset_bad_run_mode" also stands for mode settings
 * that do not parse, and "preset_bad_command" for settings that grow too long.
 */
export type PresetRefusal =
  | "preset_bad_run_mode"
  | "preset_unguarded_mode"
  | "preset_unsafe_flag"
  | "preset_bad_command";

/**
 * A type of its own lets callers tell a refusal from a defect: presetCommands and the permission
 * step catch this one and throw anything else on.
 */
export class PresetError extends Error {
  override readonly name = "PresetError";
  readonly code: PresetRefusal;

  constructor(code: PresetRefusal) {
    super(code);
    this.code = code;
  }
}

/**
 * Antigravity is touched by allowProjectCommands alone. The other two fields are defaults: a
 * Claude mode replaces claudeMode, and a Codex mode other than the default one leaves codexNetwork
 * unused.
 */
interface Preset {
  /** Claude Code's mode for a run that has none of its own. */
  readonly claudeMode: "manual" | "acceptEdits";
  /** The project's own checks run unasked. */
  readonly allowProjectCommands: boolean;
  /** Codex's commands may reach the network. */
  readonly codexNetwork: boolean;
}

/**
 * "safe" and "balanced" differ only in Claude's mode, so Codex and Antigravity get the same
 * arguments under both.
 */
export const PRESETS: Readonly<Record<SafetyPreset, Preset>> = {
  safe: { claudeMode: "manual", allowProjectCommands: false, codexNetwork: false },
  balanced: { claudeMode: "acceptEdits", allowProjectCommands: false, codexNetwork: false },
  free: { claudeMode: "acceptEdits", allowProjectCommands: true, codexNetwork: true },
};

export const CLAUDE_QUESTION_TOOL = "AskUserQuestion";
/**
 * Goes by the spelling of the rule. One written otherwise lands among the destructive rules and is
 * still denied, as CLAUDE_DENY holds both halves.
 */
const isEnvRule = (rule: string): boolean => rule.includes("(**/.env*)");
export const CLAUDE_ENV_DENY = CLAUDE_HARD_DENY.filter(isEnvRule);
export const CLAUDE_DESTRUCTIVE_DENY = CLAUDE_HARD_DENY.filter((rule) => !isEnvRule(rule));
export const CLAUDE_DENY = [...CLAUDE_ENV_DENY, CLAUDE_QUESTION_TOOL, ...CLAUDE_DESTRUCTIVE_DENY];

export interface PresetOptions {
  /**
   * Must belong to the same access as the run, or presetArgs refuses it.
   */
  readonly runMode?: string;
  /**
   * Counts only under a preset that allows project commands. Codex and read-only runs ignore the
   * list without checking it.
   */
  readonly allowedCommands?: readonly string[];
  /** What makes Claude Code ask the approval bridge; empty without one. */
  readonly approvalArgs?: readonly string[];
}

/** The permission arguments of one run, by the user's one choice of how freely the AI may act. */
export function presetArgs(
  preset: SafetyPreset,
  provider: ProviderId,
  access: RunAccess,
  options: PresetOptions = {},
): readonly string[] {
  // No mode and an unknown mode must stay apart: the first is fine, the second has no access to
  // match and is refused by the next check.
  const mode = options.runMode === undefined ? null : findRunMode(provider, options.runMode);
  if (options.runMode !== undefined && mode?.access !== access)
    throw new PresetError("preset_bad_run_mode");
  // Dropped before they are checked, so a malformed command refuses nothing under "safe" or
  // "balanced".
  const commands = PRESETS[preset].allowProjectCommands ? (options.allowedCommands ?? []) : [];
  const args = ((): readonly string[] => {
    switch (provider) {
      case "claude":
        return claudeArgs(preset, access, mode, commands, options.approvalArgs ?? []);
      case "codex":
        return codexArgs(preset, access, mode);
      case "antigravity":
        return agyArgs(access, mode, commands);
    }
  })();
  // The one way out for all three tools; a builder called directly would skip this check.
  assertSafe(args, mode);
  return args;
}

function claudeArgs(
  preset: SafetyPreset,
  access: RunAccess,
  mode: RunMode | null,
  commands: readonly string[],
  approvalArgs: readonly string[],
): readonly string[] {
  // Mode, commands and approval arguments play no part here, and the question tool stays denied.
  if (access === "read-only")
    return ["--allowedTools", "Read,Grep,Glob", "--disallowedTools", CLAUDE_DENY.join()];
  const asks = approvalArgs.length > 0;
  // A guarded mode relies on the bridge to ask the user, so it must not start without approval
  // arguments.
  if (mode?.guarded && !asks) throw new PresetError("preset_unguarded_mode");
  const denied = asks ? CLAUDE_DENY.filter((rule) => rule !== CLAUDE_QUESTION_TOOL) : CLAUDE_DENY;
  // The mode's flags have to come first, because assertSafe recognises them only at the start of
  // the list. For "free" without a mode and with "cargo test", this gives "--permission-mode
  // acceptEdits", then the two shell rules, the deny list and the approval arguments.
  return [
    ...(mode?.flags ?? ["--permission-mode", PRESETS[preset].claudeMode]),
    ...(commands.length > 0 ? ["--allowedTools", projectCommandRules(commands)] : []),
    "--disallowedTools",
    denied.join(),
    ...approvalArgs,
  ];
}

function checked(commands: readonly string[]): readonly string[] {
  // One bad command refuses the whole list; an empty list passes.
  if (!commands.every(isPresetCommand)) throw new PresetError("preset_bad_command");
  return commands;
}

const projectCommandRules = (commands: readonly string[]): string =>
  checked(commands).flatMap(claudeCommand).join();

function codexArgs(
  preset: SafetyPreset,
  access: RunAccess,
  mode: RunMode | null,
): readonly string[] {
  if (access === "read-only") return ["-s", "read-only"];
  // Such a mode replaces everything, the preset's network choice included: "free" with
  // approveForMe gives only "--approve-for-me".
  if (mode && !mode.default) return mode.flags;
  const network = ["-c", "sandbox_workspace_write.network_access=true"];
  return ["-s", "workspace-write", ...(PRESETS[preset].codexNetwork ? network : [])];
}

function agyArgs(
  access: RunAccess,
  mode: RunMode | null,
  commands: readonly string[],
): readonly string[] {
  if (access === "read-only") return ["--mode", "plan", "--sandbox"];
  if (mode) return agyModeArgs(mode, commands);
  return ["--mode", "accept-edits", "--sandbox", ...agyAllowSettings(commands)];
}

/** Antigravity takes allowed commands only by its settings; there is one place for those. */
export function agyAllowSettings(
  commands: readonly string[],
  base?: Readonly<Record<string, unknown>>,
): readonly string[] {
  checked(commands);
  // With no commands the mode's own settings must still be passed on, when there are any.
  if (commands.length === 0) return base ? ["--settings", JSON.stringify(base)] : [];
  // Stricter than the check above: "go test ./..." passes that one and fails here.
  if (!commands.every(isAgyCommand)) throw new PresetError("preset_bad_command");
  const permissions = { allow: commands.map((command) => `command(${command})`) };
  // permissions comes last, so it replaces a field of that name in the base.
  const settings = JSON.stringify({ ...base, permissions });
  // The limit is on the whole JSON, the base included, so a command that is fine alone can be too
  // much along with others.
  if (settings.length > AGY_SETTINGS_MAX) throw new PresetError("preset_bad_command");
  return ["--settings", settings];
}

export function agyModeArgs(mode: RunMode, commands: readonly string[]): readonly string[] {
  // Settings may be given only once, so the commands are merged into the mode's own. "--settings"
  // and its value must be the last of the mode's flags, as only what stands before them is kept.
  const at = mode.flags.indexOf("--settings");
  if (at < 0) return [...mode.flags, ...agyAllowSettings(commands)];
  const base = parseRecord(mode.flags[at + 1]);
  if (!base) throw new PresetError("preset_bad_run_mode");
  return [...mode.flags.slice(0, at), ...agyAllowSettings(commands, base)];
}

/** Nothing but the mode that the user chose may switch a tool's own care off. */
function assertSafe(args: readonly string[], mode: RunMode | null): void {
  // The exemption needs the mode's flags, unchanged, at the very start, and covers just those; all
  // later arguments are still searched.
  const own = mode?.skipsPermissions && mode.flags.every((flag, at) => args[at] === flag);
  if (args.slice(own ? mode.flags.length : 0).some(hasUnsafeFlag))
    throw new PresetError("preset_unsafe_flag");
}

/** The commands that the preset's arguments can carry together; the others are asked about as usual. */
export function presetCommands(
  preset: SafetyPreset,
  provider: ProviderId,
  access: RunAccess,
  commands: readonly string[],
): readonly string[] {
  const kept: string[] = [];
  for (const command of commands)
    try {
      // Tried along with those already kept, because the length limit counts them together. The
      // result is thrown away; only whether it throws matters. Earlier commands win, and a shorter
      // one may still fit after a longer one failed.
      presetArgs(preset, provider, access, { allowedCommands: [...kept, command] });
      kept.push(command);
    } catch (error) {
      if (!(error instanceof PresetError)) throw error;
    }
  return kept;
}
