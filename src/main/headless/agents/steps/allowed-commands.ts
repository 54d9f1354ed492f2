/**
 * The project's own checks, which the AI tools may run unasked. Three filters stand here side by side,
 * one for each place that a command passes, with the words that are always refused. They differ on
 * purpose: each keeps to what its reader understands.
 */
import { BANNED_ARGUMENT, PATH_ESCAPE } from "@app/shared/runs/tool-facts";

const CHECKLIST_COMMAND = /^[A-Za-z0-9 ._\-:/\\=@+]+$/;

/** No shell could read it as more than one command. For the runner, which hands the commands on. */
export const isSafeCommand = (command: string): boolean => CHECKLIST_COMMAND.test(command);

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
