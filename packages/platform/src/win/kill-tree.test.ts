/*
 * Checks how a process tree is ended and how a process that reuses an old id is told from a member
 * of the tree. The killer runs against a scripted scene in which taskkill, process listings and
 * kill scripts are answered by one fake, and the recorded kill lists show what was aimed at. The
 * other tests call the lookups directly with made-up rows or output.
 */
import { expect, test } from "vitest";
import type { Run } from "./capture.ts";
import { killPidTreeIfImage, processStartedAt } from "./left-over-tree.ts";
import { createTreeKiller } from "./kill-tree.ts";
import { treeMembers } from "./orphans.ts";

const env = { SystemRoot: "C:\\Windows" };
const TASKKILL = "C:\\Windows\\System32\\taskkill.exe";
const POWERSHELL = "C:\\Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe";

interface Scene {
  readonly taskkill: number | null;
  /**
   * Whether the child is gone when the grace period after an unconfirmed taskkill is over.
   */
  readonly ends?: boolean;
  /** What each listing prints. */
  readonly listings?: readonly string[];
  readonly powershell?: string | null;
}

function killerOf({ taskkill, ends = true, listings = [], powershell = POWERSHELL }: Scene) {
  const killed: string[] = [];
  let ended = false;
  let listing = 0;
  const run: Run = async (exe, args) => {
    const answer = (code: number | null, text = "") => ({ code, output: Buffer.from(text) });
    if (exe === TASKKILL) return answer(taskkill);
    // A script that sets $l is a kill and carries its targets as id, creation time, id, creation
    // time; a script without it is a listing.
    const list = /\$l = @\((.*?)\)/.exec(args.at(-1) ?? "")?.[1];
    // Listings are used up in order, and past the last one the output is empty, as if no process
    // were left.
    if (list === undefined) return answer(0, listings[listing++]);
    killed.push(list);
    return answer(0);
  };
  const child = {
    pid: 100,
    hasEnded: () => ended,
    exitedWithin: async () => (ended = ends),
  };
  // Microseconds, like the creation times in the rows: 2000 is younger than the tree and can
  // belong to it.
  const { killTree } = createTreeKiller(child, { env, run, powershell, startedAt: 1_000 });
  return { kill: killTree, killed };
}

// In the orphan case 201 is still found in the second listing, where its parent 200 is missing,
// because the first listing made both known. In the last case each of the three passes kills in
// vain, and the fourth listing, still not empty, brings the error.
test.each<[string, Scene, string | null, string[]]>([
  ["an ended tree needs no look", { taskkill: 0 }, null, []],
  ["a child that was gone already is no failure", { taskkill: 128 }, null, []],
  ["a child that survives is told", { taskkill: 1, ends: false }, "kill_tree_failed:1", []],
  ["doubt without a way to look is told", { taskkill: 1, powershell: null }, "kill_tree_failed:list", []], // prettier-ignore
  [
    "an orphan is found through its dead parent, also when the parent is seen no more",
    {
      taskkill: 1,
      listings: ["200 100 2000\r\n201 200 3000\r\n7 1 5\r\n", "201 200 3000\r\n", "7 1 5\r\n"],
    },
    null,
    ["200, 2000, 201, 3000", "201, 3000"],
  ],
  [
    "orphans that do not end are told",
    { taskkill: null, listings: Array.from({ length: 4 }, () => "200 100 2000") },
    "kill_tree_failed:orphans",
    ["200, 2000", "200, 2000", "200, 2000"],
  ],
])("%s", async (_, scene, failure, kills) => {
  const { kill, killed } = killerOf(scene);
  expect(await kill().then(() => null, (error: Error) => error.message)).toBe(failure); // prettier-ignore
  expect(killed).toEqual(kills);
});

test("a stranger that got the id of a dead member is left alone with its children", () => {
  const rows = [
    { id: 200, parent: 9, created: 5_000 }, // a stranger under the id of a dead member
    { id: 201, parent: 200, created: 3_000 }, // the dead member's child
    { id: 202, parent: 200, created: 6_000 }, // the stranger's child
    { id: 203, parent: 201, created: 2_500 }, // older than what is now its parent
    { id: 204, parent: 100, created: 500 }, // older than the tree
  ];
  const known = new Map([[200, 2_000]]);
  // Id 200 keeps its old time 2000, not the stranger's 5000, and by that difference the killer
  // spares the stranger. 201, made at 3000, falls between the two and so belongs to the dead
  // member; 202, made at 6000, does not.
  expect([...treeMembers(rows, 100, 1_000, known)]).toEqual([
    [200, 2_000],
    [201, 3_000],
  ]);
});

test.each([
  ["another program has the id", '"Code.exe","42","Console","1","9 K"\r\n', "other_image", false],
  ["the id is in the memory column of another line", '"x.exe","7","42"\r\n', "gone", false],
  ["nobody has it", "INFO: No tasks are running.\r\n", "gone", false],
  ["the expected program", '"Node.EXE","42","Console","1","9 K"\r\n', "killed", true],
])("a left-over tree: %s", async (_, listed, answer, kills) => {
  const ran: string[] = [];
  const run: Run = async (exe) => {
    ran.push(exe);
    return { code: 0, output: Buffer.from(listed) };
  };
  expect(await killPidTreeIfImage(42, "node.exe", env, run)).toBe(answer);
  // The image name is compared without regard to case, and taskkill must not even be started for
  // another program or a free id.
  expect(ran.includes(TASKKILL)).toBe(kills);
});

test("a process's start is told in milliseconds, and only where Windows tells it", async () => {
  const run: Run = async () => ({
    code: 0,
    output: Buffer.from("4 0 0\r\n42 4 1700000000123456\r\n"),
  });
  const startOf = (pid: number) => processStartedAt(pid, env, run, POWERSHELL);
  // Windows gives microseconds, so the last three digits become the fraction. Id 4 is listed with
  // time 0, which means unknown, and 7 is not listed; both give null.
  expect(await Promise.all([42, 4, 7].map(startOf))).toEqual([1700000000123.456, null, null]);
});
