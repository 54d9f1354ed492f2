import { spawn } from "node:child_process";
import { buildChildEnv } from "../environment.ts";
import { realFs } from "../files.ts";
import type { ConsoleHandle, ConsoleRequest, Env } from "../port.ts";
import { capture } from "./capture.ts";
import type { Run } from "./capture.ts";
import { powershellPath } from "./environment.ts";
import { killPidTreeIfImage } from "./left-over-tree.ts";
import { encodeCommand, psQuote } from "./powershell.ts";
import { refusalOf } from "./spawn.ts";

/** Runs a command in a console window that stays open until the user presses Enter. */
export function openVisibleConsole(
  request: ConsoleRequest,
  env: Env = process.env,
  run: Run = capture,
): ConsoleHandle {
  const refusal = refusalOf(request, { isFile: realFs.isFileOrAlias, isDir: realFs.isDir });
  if (refusal !== null) throw new Error(`spawn_refused:${refusal}`);
  const powershell = powershellPath(env);
  if (powershell === null) throw new Error("spawn_refused:powershell_missing");

  const launcher = spawn(powershell, consoleLaunch(powershell, request), {
    cwd: request.cwd,
    env: buildChildEnv(env, request.env),
    shell: false,
    windowsHide: true,
    stdio: "ignore",
  });
  const exit = new Promise<number | null>((resolve, reject) => {
    launcher.on("error", reject);
    launcher.once("close", resolve);
  });
  exit.catch(() => {}); // whoever waits for the console gets the failure; nobody has to wait
  return { exit, cancel: () => cancelConsoleTree(launcher.pid, env, run) };
}

export async function cancelConsoleTree(
  pid: number | undefined,
  env: Env,
  run: Run,
): Promise<"killed" | "gone" | "partly"> {
  if (pid === undefined) return "gone";
  try {
    return (await killPidTreeIfImage(pid, "powershell.exe", env, run)) === "killed"
      ? "killed"
      : "gone";
  } catch {
    return "partly"; // the caller's word for every way in which something may be left
  }
}

/**
 * The arguments of a hidden PowerShell that starts a second one in a console of its own: started
 * straight from here, where there is no console, that one would have no streams to write to.
 */
export function consoleLaunch(powershell: string, request: ConsoleRequest): string[] {
  const inner = ["-NoProfile", "-EncodedCommand", encodeCommand(consoleScript(request))];
  const outer =
    `$p = Start-Process -FilePath ${psQuote(powershell)} ` +
    `-ArgumentList ${inner.map(psQuote).join(",")} ` +
    `-WorkingDirectory ${psQuote(request.cwd)} -Wait -PassThru; exit $p.ExitCode`;
  return ["-NoProfile", "-EncodedCommand", encodeCommand(outer)];
}

export function consoleScript(request: ConsoleRequest): string {
  const command = [request.exe, ...request.args].map(psQuote).join(" ");
  const [before = "", ...rest] = request.failedLine.split("{code}");
  const failed =
    rest.length === 0
      ? psQuote(before)
      : `(${psQuote(before)} + $code + ${psQuote(rest.join("{code}"))})`;
  return [
    "[Console]::OutputEncoding = [System.Text.Encoding]::UTF8",
    "$code = 1",
    `try { & ${command}; $code = if ($null -ne $LASTEXITCODE) { $LASTEXITCODE } else { 0 } } catch { Write-Host $_.Exception.Message }`,
    `if ($code -eq 0) { Write-Host ${psQuote(request.doneLine)} } else { Write-Host ${failed} }`,
    "[void][Console]::ReadLine()",
    "exit $code",
  ].join("\n");
}
