/*
 * Runs the lock code on a disk held in a Map, with a fixed clock and a fixed list of living
 * processes, so an outcome depends only on the records a test puts there. Tests seed the lock path
 * with a leftover or a live holder, take the lock, and then look at the whole map. A claim file
 * that was not cleared would show there as an extra key.
 */
import { expect, test } from "vitest";
import type { FileStore } from "../files/file-store.ts";
import { acquireLockAt, parseLock } from "./lock-file.ts";
import type { LockPorts } from "./lock-file.ts";
import { acquireProjectLock } from "./project-lock.ts";

const NOW = Date.UTC(2026, 5, 1, 12);
const PATH = "p/.project-lock.json";
const ALIVE = 10;
const GONE = 99;
/** Started just now. */
const STRANGER = 50;

/**
 * Has the same key order and final newline as the text acquireLockAt writes, because tests compare
 * whole files.
 */
const record = (runId: string, pid: number, at = NOW) =>
  `${JSON.stringify({ runId, pid, startedAt: new Date(at).toISOString() })}\n`;

/** A disk that several takers share; each call lets the others go on in between. */
function portsOn(disk: Map<string, string>, lines: string[] = []): LockPorts {
  const files: FileStore = {
    join: (...parts) => parts.join("/"),
    readText: async (file) => disk.get(file) ?? null,
    writeText: async (file, text) => void disk.set(file, text),
    // Looks and writes with no await in between, so of several callers just one gets true. The
    // takeover rests on this.
    createExclusive: async (file, text) => !disk.has(file) && !!disk.set(file, text),
    remove: async (file) => void disk.delete(file),
    ensureDir: async () => {},
    // Folders exist only as prefixes of file keys: "p/.git" is a directory once a file lies below
    // it.
    isDirectory: async (path) =>
      Array.from(disk.keys()).some((file) => file.startsWith(`${path}/`)),
  };
  const write = (event: string, fields = {}) =>
    void lines.push([event, ...Object.values(fields)].join(" "));
  return {
    files,
    processes: {
      isAlive: (pid) => pid === ALIVE || pid === STRANGER,
      startedAt: async (pid) => (pid === STRANGER ? NOW : null),
    },
    clock: { now: () => NOW },
    // One hour before NOW. With the margin of 60 seconds, a record written exactly then still
    // counts, while one 100 seconds older must come from before the restart.
    machineStartedAt: () => NOW - 3_600_000,
    log: { info: write, warn: write },
  };
}

// An empty startedAt parses to NaN, which is before nothing, so there the living process alone
// decides. STRANGER started at NOW, five minutes after its record was written, so it can't be the
// writer.
test.each<[string, string, boolean]>([
  ["a live holder, however old", record("chat", ALIVE, NOW - 3_600_000), false],
  [
    "a live holder that wrote more than we know",
    '{"runId":"x","pid":10,"startedAt":"","a":1}',
    false,
  ],
  ["a holder whose process is gone", record("chat", GONE), true],
  [
    "a stranger with the id of a holder before the restart",
    record("c", ALIVE, NOW - 3_700_000),
    true,
  ],
  ["a stranger with the id of a holder that died", record("c", STRANGER, NOW - 300_000), true],
  ["an empty record", "{}", true],
  ["half a record", record("chat", ALIVE).slice(0, 20), true],
])("meets %s", async (_case, text, taken) => {
  const disk = new Map([[PATH, text]]);
  const result = await acquireLockAt(PATH, { runId: "merge", pid: ALIVE }, portsOn(disk));
  expect(result.ok).toBe(taken);
  expect(Object.fromEntries(disk)).toEqual({ [PATH]: taken ? record("merge", ALIVE) : text });
});

test("of many takers of one leftover exactly one gets the lock", async () => {
  const disk = new Map([[PATH, record("old", GONE)]]);
  const ports = portsOn(disk);
  // All eight start before any has finished, and they read the same stale text, so they compete
  // for the same claim names.
  const takers = Array.from({ length: 8 }, (_, n) =>
    acquireLockAt(PATH, { runId: `run-${n}`, pid: ALIVE }, ports),
  );
  const granted = (await Promise.all(takers)).filter((result) => result.ok);
  expect(granted).toHaveLength(1);
  expect(parseLock(disk.get(PATH)!)).toEqual(granted[0]!.lock);
  expect(Array.from(disk.keys())).toEqual([PATH]);
});

test("dead claims are passed over and cleared; a live one, or four dead ones, refuse", async () => {
  const stale = record("old", GONE);
  const claims: string[] = [];
  const probe = portsOn(new Map([[PATH, stale]]));
  await acquireLockAt(
    PATH,
    { runId: "a", pid: ALIVE },
    {
      ...probe,
      files: {
        ...probe.files,
        // Refuses the lock path but lets claims through, so this take gives up after its first
        // claim and leaves that name in the list.
        createExclusive: async (file, text) => {
          if (file !== PATH) claims.push(file);
          return file !== PATH && probe.files.createExclusive(file, text);
        },
      },
    },
  );
  // The hash in the name comes from the stale text, so the names fit only disks seeded with that
  // same text.
  const name = (n: number) => claims[0]!.replace(/0$/, String(n));
  expect(claims[0]).toMatch(/\/\.project-lock\.json\.takeover-[0-9a-f]{8}-0$/);

  const withClaims = async (...pids: readonly number[]) => {
    const disk = new Map([[PATH, stale]]);
    for (const [n, pid] of pids.entries()) disk.set(name(n), `{"runId":"x","pid":${pid}}\n`);
    const result = await acquireLockAt(PATH, { runId: "a", pid: ALIVE }, portsOn(disk));
    return [result.ok, disk.size];
  };
  // Claims 0 and 1 are dead, so claim 2 wins, and only the lock is left. A live claim 1 refuses at
  // once and leaves all three files. Four dead ones use up every try: four claims and the old lock
  // make five.
  expect(await withClaims(GONE, GONE)).toEqual([true, 1]);
  expect(await withClaims(GONE, ALIVE)).toEqual([false, 3]);
  expect(await withClaims(GONE, GONE, GONE, GONE)).toEqual([false, 5]);
});

test("a release removes only its own lock, once", async () => {
  const disk = new Map<string, string>();
  const lines: string[] = [];
  const ports = portsOn(disk, lines);
  const first = await acquireLockAt(PATH, { runId: "a", pid: ALIVE }, ports);
  if (!first.ok) throw new Error("refused");
  await first.release();
  expect(disk.size).toBe(0);
  await acquireLockAt(PATH, { runId: "a", pid: ALIVE }, ports);
  // The new lock has the same runId, so comparing owners would not protect it. It survives because
  // a release that succeeded is remembered and not run again.
  await first.release();
  expect(disk.size).toBe(1);

  disk.clear();
  const second = await acquireLockAt(PATH, { runId: "b", pid: ALIVE }, ports);
  if (!second.ok) throw new Error("refused");
  disk.set(PATH, record("c", ALIVE));
  await second.release();
  expect(disk.size).toBe(1);
  expect(lines.at(-1)).toBe("memory.lock_release_skipped b c");
});

test("a project's lock files stay out of its history", async () => {
  const disk = new Map([
    ["p/.git/info/exclude", "# mine"],
    [PATH, record("old", GONE)],
  ]);
  const ports = portsOn(disk);
  // Taking over the leftover adds both lines, the second just before the first claim; "# mine" has
  // no line end, so one is put in first. The next call is refused by the live holder and finds its
  // line already there.
  await acquireProjectLock({ root: "p" }, { runId: "a", pid: ALIVE }, ports);
  await acquireProjectLock({ root: "p" }, { runId: "b", pid: ALIVE }, ports);
  expect(disk.get("p/.git/info/exclude")).toBe(
    "# mine\n/.project-lock.json\n/.project-lock.json.takeover-*\n",
  );
  const plain = new Map<string, string>();
  await acquireProjectLock({ root: "p" }, { runId: "a", pid: ALIVE }, portsOn(plain));
  expect(Array.from(plain.keys())).toEqual([PATH]);
});
