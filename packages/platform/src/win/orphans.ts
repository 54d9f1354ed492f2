import type { Run } from "./capture.ts";
import { psQuote, SCRIPT_ARGS } from "./powershell.ts";

/** One live process; times are whole microseconds since 1970, 0 when Windows tells none. */
export interface ProcessRow {
  readonly id: number;
  readonly parent: number;
  readonly created: number;
}

/** Whole microseconds of a process's creation: ticks count tenths of them since the year 1. */
const CREATED_US =
  "$(if ($p.CreationDate) { $t = $p.CreationDate.ToUniversalTime().Ticks; " +
  "($t - $t % 10 - 621355968000000000) / 10 } else { 0 })";

const LIST_PROCESSES =
  "$ErrorActionPreference = 'Stop'; foreach ($p in Get-CimInstance -ClassName Win32_Process) " +
  `{ $c = ${CREATED_US}; '{0} {1} {2}' -f $p.ProcessId, $p.ParentProcessId, $c }`;

/**
 * Ends each listed process only if its id still has the listed creation time. The open handle keeps
 * the id from passing to another process between the look and the kill.
 */
const KILL_LISTED =
  "for ($i = 0; $i -lt $l.Count; $i += 2) { try { " +
  "$o = [System.Diagnostics.Process]::GetProcessById($l[$i]); $h = $o.Handle; try { " +
  "$p = Get-CimInstance -ClassName Win32_Process -Filter ('ProcessId=' + $l[$i]) -ErrorAction Stop; " +
  `$c = ${CREATED_US}; if ($p -and $c -eq $l[$i + 1]) { & $k /F /PID $l[$i] *> $null } ` +
  "} finally { $o.Dispose() } } catch { } }";

export async function listProcesses(run: Run, powershell: string): Promise<ProcessRow[]> {
  const { code, output } = await run(powershell, [...SCRIPT_ARGS, LIST_PROCESSES]);
  if (code !== 0) throw new Error("kill_tree_failed:list");
  return parseProcessRows(output.toString("utf8"));
}

function parseProcessRows(text: string): ProcessRow[] {
  return text.split("\n").flatMap((line) => {
    const numbers = /^(\d+)\s+(\d+)\s+(\d+)$/.exec(line.trim());
    if (!numbers) return [];
    const [id = 0, parent = 0, created = 0] = numbers.slice(1).map(Number);
    return [{ id, parent, created }];
  });
}

export async function killListed(
  run: Run,
  powershell: string,
  taskkill: string,
  members: readonly (readonly [id: number, created: number])[],
): Promise<void> {
  if (members.length === 0) return;
  const list = members.flat();
  if (!list.every(Number.isSafeInteger)) throw new Error("kill_tree_failed:list");
  const script = `$k = ${psQuote(taskkill)}; $l = @(${list.join(", ")}); ${KILL_LISTED}`;
  await run(powershell, [...SCRIPT_ARGS, script]);
}

/**
 * The members of a tree among the live processes, by parent ids and creation times. A child keeps
 * the id of a dead parent, and Windows gives that id to strangers: the times tell them apart.
 */
export function treeMembers(
  rows: readonly ProcessRow[],
  root: number,
  startedAt: number,
  known: ReadonlyMap<number, number>,
): Map<number, number> {
  const alive = new Map(rows.map((row) => [row.id, row.created]));
  const tree = new Map([...known, [root, ANY_TIME]]);
  const belongs = ({ id, parent, created }: ProcessRow): boolean => {
    const parentCreated = tree.get(parent);
    if (tree.has(id) || parentCreated === undefined) return false;
    if (created < startedAt || created < parentCreated) return false;
    const holder = alive.get(parent) ?? Infinity;
    return holder === parentCreated || created < holder;
  };
  for (let before = -1; before !== tree.size;) {
    before = tree.size;
    for (const row of rows) if (belongs(row)) tree.set(row.id, row.created);
  }
  tree.delete(root);
  return tree;
}

const ANY_TIME = -1;
