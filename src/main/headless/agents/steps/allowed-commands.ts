/**
 * The project's own checks, which the AI tools may run unasked. Three filters stand here side by side,
 * one for each place that a command passes, with the words that are always refused. They differ on
 * purpose: each keeps to what its reader understands.
 */
import { BANNED_ARGUMENT, PATH_ESCAPE } from "@app/shared/runs/tool-facts";
import type { RunStep } from "./run-steps.ts";

const CHECKLIST_COMMAND = /^[A-Za-z0-9 ._\-:/\\=@+]+$/;

/**
 * Lets a run that builds use the commands by which its work will be checked, given as argument lists:
 * those that no shell could read as more than one command.
 */
export const allowChecks =
  (commands: readonly (readonly string[])[]): RunStep =>
  (options) => {
    if (options.role !== "builder" || options.access !== "edit") return options;
    const texts = commands.map((command) => command.join(" ").trim());
    const safe = texts.filter((text) => CHECKLIST_COMMAND.test(text));
    return { ...options, allowedCommands: [...new Set(safe)] };
  };

const SAFE_COMMAND = /^[A-Za-z0-9 ._:/=-]{1,100}$/;

/** It can stand in an allow rule of Claude Code. */
export const isPresetCommand = (command: string): boolean =>
  SAFE_COMMAND.test(command) && command === command.trim() && !/^regex:/i.test(command);

/** It can stand in Antigravity's settings too. */
export const isAgyCommand = (command: string): boolean =>
  !PATH_ESCAPE.test(command) && !BANNED_ARGUMENT.test(command);

export const claudeCommand = (command: string): readonly string[] => [
  `Bash(${command} *)`,
  `PowerShell(${command} *)`,
];

const UNSAFE_FLAG = /bypass|dangerously|danger-full-access/i;

/** Always refused, whoever asks for it. */
export const hasUnsafeFlag = (arg: string): boolean => UNSAFE_FLAG.test(arg);
