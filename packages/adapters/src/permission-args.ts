/*
 * Decides whether a prepared list of permission arguments may go to a tool, and throws an
 * `ArgsError` if not. `runModeOf` settles the mode first; `permissionFragment` then takes that
 * mode and runs the checks of the provider. The checks compare against an expected form instead of
 * searching for bad parts, with a list of banned arguments on top. A list that passes is returned
 * as it came, never repaired.
 */
import { parseRecord } from "@app/shared/foreign-json";
import { isRecord } from "@app/shared/ipc/guard-kit";
import type { RunAccess, RunOptions } from "@app/shared/runs/adapter";
import type { ProviderId } from "@app/shared/runs/run-events";
import { findRunMode } from "@app/shared/runs/run-modes";
import type { RunMode } from "@app/shared/runs/run-modes";
import {
  AGY_SETTINGS_MAX,
  BANNED_ARGUMENT,
  CLAUDE_HARD_DENY,
  PATH_ESCAPE,
} from "@app/shared/runs/tool-facts";

/** Arguments that must not reach a tool. Thrown before anything starts. */
export class ArgsError extends Error {
  override readonly name = "ArgsError";
  readonly detail: "bad_permission_args" | "bad_allowed_command";
  /** A mode that must ask the user came without the means to ask. */
  readonly unguarded: boolean;

  constructor(detail: ArgsError["detail"], unguarded = false) {
    super(detail);
    this.detail = detail;
    this.unguarded = unguarded;
  }
}

/**
 * Takes `command(npm test)` and captures "npm test". Quotes, parentheses and shell operators are
 * outside the set, so a rule holds one plain command of 1 to 100 characters.
 */
const AGY_ALLOW_RULE = /^command\(([A-Za-z0-9 ._:/=-]{1,100})\)$/;
/**
 * `sandbox_workspace_write.network_access=true` fits, while `a=b c` fails at the blank.
 */
const CODEX_PAIR = /^[A-Za-z0-9_.]+=[A-Za-z0-9_.]+$/;
const SERVER_NAME = /^[\w-]+$/;
/**
 * `claudeGuardSafe` counts flags by their exact spelling as separate arguments. A value glued on
 * with `=`, or the hyphenated names of the tool lists, would escape that count, so these forms are
 * refused outright.
 */
const GLUED =
  /^(?:--(?:permission-mode|permission-prompt-tool|mcp-config|allowedTools|disallowedTools)=|--(?:dis)?allowed-tools(?:=|$))/;

/**
 * A list that is too short yields undefined at the missing place and fails; an empty head fits
 * everywhere.
 */
const startsWith = (list: readonly string[], head: readonly string[], at = 0): boolean =>
  head.every((part, index) => list[at + index] === part);

/** The run's mode; refused when it is unknown or of the other access. */
export function runModeOf(
  provider: ProviderId,
  options: Pick<RunOptions, "runMode" | "access">,
): RunMode | null {
  if (options.runMode === undefined) return null;
  const mode = findRunMode(provider, options.runMode);
  if (!mode || mode.access !== options.access) throw new ArgsError("bad_permission_args");
  return mode;
}

function isAllowList(value: unknown): boolean {
  // Joining the keys also rules out extra ones: a second key "deny" would give "allow,deny".
  if (!isRecord(value) || Object.keys(value).join() !== "allow") return false;
  const { allow } = value;
  if (!Array.isArray(allow) || allow.length === 0) return false;
  return allow.every((rule) => {
    const command = typeof rule === "string" ? AGY_ALLOW_RULE.exec(rule)?.[1] : undefined;
    // Blanks are in the rule's character set, so a command of one blank gets this far; it fails
    // because its trimmed form is empty and differs.
    return (
      command !== undefined &&
      command === command.trim() &&
      !/^regex:/i.test(command) &&
      !PATH_ESCAPE.test(command)
    );
  });
}

/** Settings that hold the mode and allowed commands, and nothing else in any other spelling. */
function isAgySettings(value: string | undefined, agentMode: boolean): boolean {
  if (value === undefined || value.length > AGY_SETTINGS_MAX) return false;
  const settings = parseRecord(value);
  if (!settings) return false;
  const keys = Object.keys(settings).join();
  // Key order counts as well: `permissions` before `agentMode` is refused.
  const known = agentMode
    ? settings.agentMode === "" && (keys === "agentMode" || keys === "agentMode,permissions")
    : keys === "permissions";
  if (!known || ("permissions" in settings && !isAllowList(settings.permissions))) return false;
  // Parsing hides blanks, escapes and repeated keys, of which the last one wins. Writing the
  // settings out again brings the difference to light, so only the compact spelling gets through.
  return JSON.stringify(settings) === value;
}

function agyFragmentSafe(
  fragment: readonly string[],
  access: RunAccess,
  mode: RunMode | null,
): boolean {
  const plain = ["--mode", access === "edit" ? "accept-edits" : "plan", "--sandbox"];
  const head = mode?.flags ?? plain;
  const settingsAt = head.indexOf("--settings");
  // When the mode brings its own settings, their value may differ from the mode's, because allowed
  // commands can be added. So the flags up to `--settings` are compared literally, the value goes
  // through `isAgySettings`, and the equal length keeps out anything further.
  if (settingsAt >= 0)
    return (
      fragment.length === head.length &&
      startsWith(fragment, head.slice(0, settingsAt + 1)) &&
      isAgySettings(fragment[settingsAt + 1], true)
    );
  if (!startsWith(fragment, head)) return false;
  // Behind the fixed flags there may be one `--settings` pair, and only on an editing run.
  const rest = fragment.slice(head.length);
  if (rest.length === 0) return true;
  return (
    access === "edit" &&
    rest.length === 2 &&
    rest[0] === "--settings" &&
    isAgySettings(rest[1], false)
  );
}

/** The prompt tool belongs to a tool server that the same list starts. */
function bridgeSafe(tool: string | null, config: string | null): boolean {
  const servers = parseRecord(config)?.mcpServers;
  if (tool === null || !isRecord(servers)) return false;
  return Object.entries(servers).some(([name, server]) => {
    // For the server "approver" the tool `mcp__approver__approve` has the prefix
    // `mcp__approver__`, which leaves "approve" as the name to check.
    const prefix = `mcp__${name}__`;
    return (
      SERVER_NAME.test(name) &&
      isRecord(server) &&
      typeof server.command === "string" &&
      server.command !== "" &&
      Array.isArray(server.args) &&
      server.args.length > 0 &&
      server.args.every((arg) => typeof arg === "string" && arg !== "") &&
      tool.startsWith(prefix) &&
      SERVER_NAME.test(tool.slice(prefix.length))
    );
  });
}

function claudeGuardSafe(fragment: readonly string[]): boolean {
  const count = (flag: string): number => fragment.filter((arg) => arg === flag).length;
  if (fragment.some((arg) => GLUED.test(arg)) || count("--allowedTools") > 1) return false;
  // Behind a bare `--` a flag is no longer an option, so guards that stand there don't count.
  const end = fragment.includes("--") ? fragment.indexOf("--") : fragment.length;
  const valueOf = (flag: string): string | null => {
    const at = fragment.indexOf(flag);
    const value = fragment[at + 1];
    // A flag that is missing, repeated, behind the end or followed by another flag has no value
    // here. An absent flag gives index -1, but its count of 0 already leads to null.
    return count(flag) === 1 && at < end && value && !value.startsWith("-") ? value : null;
  };
  // Without a usable list the set is empty, and the hard rules below are then missing from it.
  const denied = new Set(valueOf("--disallowedTools")?.split(","));
  return (
    fragment.findIndex((arg) => arg.startsWith("--permission-mode")) < end &&
    bridgeSafe(valueOf("--permission-prompt-tool"), valueOf("--mcp-config")) &&
    CLAUDE_HARD_DENY.every((rule) => denied.has(rule))
  );
}

/** Where the mode's own flags stand in the fragment, or -1. */
function modeFlagsAt(
  fragment: readonly string[],
  provider: ProviderId,
  access: RunAccess,
  mode: RunMode,
): number {
  switch (provider) {
    case "claude": {
      // Compares the beginning only, so `--permission-mode=auto` also counts as a second mode.
      const isModeFlag = (arg: string): boolean => arg.startsWith("--permission-mode");
      const at = fragment.findIndex(isModeFlag);
      const once = fragment.filter(isModeFlag).length === 1;
      return once && startsWith(fragment, mode.flags, at) ? at : -1;
    }
    case "antigravity":
      return agyFragmentSafe(fragment, access, mode) ? 0 : -1;
    case "codex": {
      const rest = fragment.slice(mode.flags.length);
      const pairs =
        rest.length % 2 === 0 &&
        rest.every((arg, at) => (at % 2 === 0 ? arg === "-c" : CODEX_PAIR.test(arg)));
      // Extra `-c` pairs are open to the default mode alone; every other Codex mode must match its
      // flags and end there.
      const sound = rest.length === 0 || (mode.id === "default" && pairs);
      return startsWith(fragment, mode.flags) && sound ? 0 : -1;
    }
  }
}

/**
 * The permission arguments that the safety preset has made, when there are any. They are checked
 * here once more, so that no mistake above can widen what the run may do.
 */
export function permissionFragment(
  options: Pick<RunOptions, "permissionArgs" | "access">,
  provider: ProviderId,
  mode: RunMode | null,
): readonly string[] | null {
  // No list is fine for most runs, but a guarded mode would then have nobody to ask, and
  // `unguarded` lets the caller tell this case apart.
  if (options.permissionArgs === undefined) {
    if (mode?.guarded) throw new ArgsError("bad_permission_args", true);
    return null;
  }
  const refuse = (): never => {
    throw new ArgsError("bad_permission_args");
  };
  // Copied before the checks, so that the list that was checked is the one returned, even if the
  // caller changes its own later.
  const fragment = [...options.permissionArgs];
  // Comes first, because the checks below call string methods on each argument.
  if (fragment.length === 0 || fragment.some((arg) => typeof arg !== "string")) refuse();
  const flagsAt = mode ? modeFlagsAt(fragment, provider, options.access, mode) : 0;
  if (flagsAt < 0) refuse();
  if (provider === "claude" && mode?.guarded && !claudeGuardSafe(fragment)) refuse();
  const own = mode?.flags.length ?? 0;
  // A mode's own flags may contain a banned argument. With `flagsAt` 4 and two flags, places 4 and
  // 5 are exempt; without a mode nothing is.
  const isOwn = (at: number): boolean => at >= flagsAt && at < flagsAt + own;
  if (fragment.some((arg, at) => BANNED_ARGUMENT.test(arg) && !isOwn(at))) refuse();
  // Without a mode there are no flags to compare with, so a Codex list must at least open with its
  // sandbox flag.
  if (!mode && provider === "codex" && fragment[0] !== "-s") refuse();
  if (!mode && provider === "antigravity" && !agyFragmentSafe(fragment, options.access, null))
    refuse();
  return fragment;
}
