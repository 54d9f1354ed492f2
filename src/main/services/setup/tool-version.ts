/*
 * Asks a command-line tool for its version and reads the number from the first non-blank line it
 * prints.
 */
import type { PlatformPort, ToolId } from "@app/platform/port";
import { runCapture } from "@app/platform/process-runs";
import type { CheckResult } from "./check-result.ts";

/** The first line that says something. */
export const firstLine = (lines: readonly string[]): string =>
  lines.find((line) => line.trim() !== "")?.trim() ?? "";

/** The first run of numbers joined by dots. */
export const versionIn = (text: string): { readonly version?: string } => {
  // "v20.11.1" gives "20.11.1", cut at 200 characters.
  const version = /\d+(?:\.\d+)*/.exec(text)?.[0].slice(0, 200);
  return version === undefined ? {} : { version };
};

export async function toolVersion(
  platform: Pick<PlatformPort, "resolveCli" | "spawn">,
  tool: ToolId,
  cwd: string,
): Promise<CheckResult> {
  const exe = platform.resolveCli(tool);
  if (exe === null) return { state: "missing" };
  const run = await runCapture(platform, { exe, args: ["--version"], cwd });
  // A tool that was found but fails or runs out of time counts as broken, not missing.
  if (run.code !== 0 || run.timedOut) return { state: "error" };
  return { state: "ok", ...versionIn(firstLine(run.lines)) };
}
