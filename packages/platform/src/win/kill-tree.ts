import type { StartedChild, TreeKiller } from "../child.ts";
import type { Env } from "../port.ts";
import type { Run } from "./capture.ts";
import { taskkillPath } from "./environment.ts";
import { killListed, listProcesses, treeMembers } from "./orphans.ts";

/** How long a child may take to end after a `taskkill` that did not confirm it. */
const KILL_EXIT_GRACE_MS = 2_000;
const KILL_PASSES = 3;
/** Ended, and no such process; 1 means access denied and never counts. */
export const TASKKILL_OK: readonly (number | null)[] = [0, 128];

export interface KillTools {
  readonly env: Env;
  readonly run: Run;
  /** Found when the child was started, or null. */
  readonly powershell: string | null;
  /** Just before the child was created, in microseconds since 1970. */
  readonly startedAt: number;
}

/** What ends a child with everything that it started, also after its own end. */
export function createTreeKiller(child: StartedChild, tools: KillTools): TreeKiller {
  const known = new Map<number, number>();
  let unsure = false;

  const runTaskkill = async (): Promise<number | null> =>
    (await tools.run(taskkillPath(tools.env), ["/T", "/F", "/PID", String(child.pid)])).code;

  /** The members of the tree that still live, as pairs of id and creation time. */
  async function orphansOf(powershell: string): Promise<(readonly [number, number])[]> {
    const rows = await listProcesses(tools.run, powershell);
    for (const [id, created] of treeMembers(rows, child.pid, tools.startedAt, known))
      known.set(id, created);
    return rows
      .filter((row) => known.get(row.id) === row.created)
      .map((row) => [row.id, row.created] as const);
  }

  /** Ends what is left of the tree when a parent in it died before its children. */
  async function sweepOrphans(): Promise<void> {
    const { env, run, powershell } = tools;
    if (powershell === null) throw new Error("kill_tree_failed:list");
    for (let pass = 0; ; pass++) {
      const left = await orphansOf(powershell);
      if (left.length === 0) return;
      if (pass === KILL_PASSES) throw new Error("kill_tree_failed:orphans");
      await killListed(run, powershell, taskkillPath(env), left);
    }
  }

  const killTree = async (): Promise<void> => {
    if (!child.hasEnded()) {
      const code = await runTaskkill();
      if (TASKKILL_OK.includes(code)) return;
      unsure = true;
      if (!(await child.exitedWithin(KILL_EXIT_GRACE_MS)))
        throw new Error(`kill_tree_failed:${code}`);
    }
    if (!unsure) return;
    await sweepOrphans();
    unsure = false;
  };
  return { killTree, endSurvivors: sweepOrphans };
}
