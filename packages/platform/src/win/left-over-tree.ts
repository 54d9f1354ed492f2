/*
 * Deals with a process that an earlier run left behind and that is known by its id. One function
 * looks the id up with tasklist, compares the image name and only then has taskkill end the whole
 * tree; the other takes the creation time from the PowerShell process listing. Both accept the
 * command runner as a parameter, so a caller can answer in place of Windows.
 */
import type { Env } from "../port.ts";
import { ownStartedAt } from "../process-probe.ts";
import { capture } from "./capture.ts";
import type { Run } from "./capture.ts";
import { powershellPath, systemExe, taskkillPath } from "./environment.ts";
import { TASKKILL_OK } from "./kill-tree.ts";
import { listProcesses } from "./orphans.ts";

/** Ends a process tree of an earlier run, unless Windows has given its id to another program. */
export async function killPidTreeIfImage(
  pid: number,
  image: string,
  env: Env,
  run: Run = capture,
): Promise<"gone" | "other_image" | "killed"> {
  // Zero, negative and fractional ids count as gone before any command runs.
  if (!Number.isSafeInteger(pid) || pid <= 0) return "gone";
  const filter = ["/FI", `PID eq ${pid}`, "/FO", "CSV", "/NH"];
  const { output } = await run(systemExe(env, "tasklist.exe"), filter);
  const running = parseTasklistImage(output.toString("utf8"), pid);
  if (running === null) return "gone";
  if (running.toLowerCase() !== image.toLowerCase()) return "other_image";
  const { code } = await run(taskkillPath(env), ["/T", "/F", "/PID", String(pid)]);
  if (!TASKKILL_OK.includes(code)) throw new Error(`kill_tree_failed:${code}`);
  return "killed";
}

function parseTasklistImage(text: string, pid: number): string | null {
  for (const line of text.split("\n")) {
    // Only quoted cells count, so a notice in place of a row yields no id: `"node.exe","42"` gives
    // node.exe for 42.
    const [image, id] = [...line.matchAll(/"([^"]*)"/g)].map((cell) => cell[1]);
    if (image !== undefined && id === String(pid)) return image;
  }
  return null;
}

export async function processStartedAt(
  pid: number,
  env: Env,
  run: Run = capture,
  powershell = powershellPath(env),
): Promise<number | null> {
  if (pid === process.pid) return ownStartedAt(); // no need to ask Windows
  if (powershell === null) return null;
  const rows = await listProcesses(run, powershell);
  const created = rows.find(({ id }) => id === pid)?.created ?? 0;
  // Microseconds become milliseconds; an unlisted process and an unknown time both end as 0, hence
  // null.
  return created > 0 ? created / 1000 : null;
}
