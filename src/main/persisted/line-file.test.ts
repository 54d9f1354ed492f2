import { createHash } from "node:crypto";
import { appendFileSync, readFileSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { PersistedRow } from "@app/shared/persisted/row";
import { beforeEach, expect, test } from "vitest";
import { z } from "zod";
import { openPersisted } from "./open-persisted.ts";
import { dataFolder } from "./testing/data-folder.ts";

let dir = "";
let path = "";
const reports: string[] = [];
beforeEach(async () => {
  dir = await dataFolder();
  path = join(dir, "steps", "a.jsonl");
  reports.length = 0;
});

interface Step {
  readonly v: 2;
  readonly n: number;
}

/** Records with an older form, in which the number was a text. */
const STEPS = {
  id: "P98",
  file: "<name>.jsonl",
  root: "appData",
  path: "steps/*.jsonl",
  kind: "user",
  shape: "lines",
  versions: [
    { v: 1, field: "v", schema: z.object({ v: z.literal(1), n: z.string() }) },
    {
      v: 2,
      field: "v",
      schema: z.object({ v: z.literal(2), n: z.number() }),
      up: (old) => ({ v: 2, n: Number((old as { readonly n: string }).n) }),
    },
  ],
  writer: "src/main/services/steps",
  visible: "banner",
  since: null,
} as const satisfies PersistedRow;

const open = () =>
  openPersisted(STEPS, path, { reportUnreadable: (_file, reason) => void reports.push(reason) });
const step = (n: number): Step => ({ v: 2, n });
const numbers = (records: readonly unknown[]) => (records as readonly Step[]).map(({ n }) => n);
const text = () => readFileSync(path, "utf8");
const digest = () => createHash("sha256").update(readFileSync(path)).digest("hex");
async function put(content: string | Uint8Array): Promise<void> {
  await open().append(step(0));
  writeFileSync(path, content);
}

test("appends keep telling the digest of the whole, whoever else touches the file", async () => {
  const steps = open();
  expect(await steps.readLines()).toEqual({ records: [], rev: "absent", skipped: 0 });
  for (const change of [
    () => {},
    () => {},
    () => appendFileSync(path, '{"v":2,"n":7}\n'),
    () => writeFileSync(path, text().replace("7", "8")),
    () => appendFileSync(path, '{"v":2,"n'),
    () => {},
  ]) {
    change();
    expect(await steps.append(step(1))).toBe(digest());
  }
  const { records, skipped, rev } = await steps.readLines();
  expect([numbers(records), skipped, rev]).toEqual([[1, 1, 8, 1, 1, 1, 1], 1, digest()]);
  expect(reports).toEqual(["element"]);
  await expect(steps.append({ v: 2, n: "x" })).rejects.toMatchObject({ code: "invalid_write" });
  await expect(steps.remove("0".repeat(64))).rejects.toMatchObject({ code: "changed" });
  await steps.remove(rev);
  expect(readdirSync(join(dir, "steps"))).toEqual([]);
});

const MIXED = [
  '{"v":2,"n":1,"more":true}\r',
  " \t",
  '{ "v": 2, "n": 2 }',
  "broken",
  '{"v":2,"n":3}',
  '{"v":2,"n":4,"__proto__":1}',
];

test.each<[string, readonly number[], readonly string[]]>([
  ["the same", [1, 2, 3], MIXED],
  ["one less", [1, 3], MIXED.toSpliced(2, 1)],
  ["one changed", [1, 9, 3], MIXED.with(2, '{"v":2,"n":9}')],
  ["one more at the end", [1, 2, 3, 4], [...MIXED, '{"v":2,"n":4}']],
  [
    "another order",
    [2, 1, 3],
    [MIXED[1]!, MIXED[2]!, MIXED[3]!, '{"v":2,"n":1}', MIXED[4]!, MIXED[5]!],
  ],
  ["none", [], [MIXED[1]!, MIXED[3]!, MIXED[5]!]],
])("a rewrite to %s keeps every other line as it was", async (_case, next, lines) => {
  for (const end of ["\n", ""]) {
    await put(MIXED.join("\n") + end);
    const { records, rev } = await open().rewrite(() => next.map(step));
    expect(text()).toBe(lines.join("\n") + end);
    expect([numbers(records), rev]).toEqual([next, digest()]);
  }
});

test.each<[number, readonly number[], string]>([
  [0, [1, 2, 3], 'broken\n{"v":2,"n":1}\n\n{"v":2,"n":2}\n{"v":2,"n":3}\n'],
  [Number.NaN, [1, 2, 3], 'broken\n{"v":2,"n":1}\n\n{"v":2,"n":2}\n{"v":2,"n":3}\n'],
  [1.9, [2, 3], '{"v":2,"n":2}\n{"v":2,"n":3}\n'],
  [9, [], ""],
])("dropping the first %d leaves %j", async (count, left, content) => {
  await put('broken\n{"v":2,"n":1}\n\n{"v":2,"n":2}\n{"v":2,"n":3}\n');
  const { records, rev } = await open().dropFirst(() => count);
  expect([numbers(records), rev, text()]).toEqual([left, digest(), content]);
});

test("old records are upgraded in place, and the old file is kept", async () => {
  const old = 'broken\n{"v":1,"n":"1"}\n{ "v":2,"n":2}\n{"v":3,"n":3}\n';
  await put(old);
  const { records, rev, skipped } = await open().readLines();
  expect([numbers(records), skipped, rev]).toEqual([[1, 2], 2, digest()]);
  expect(text()).toBe('broken\n{"v":2,"n":1}\n{ "v":2,"n":2}\n{"v":3,"n":3}\n');
  expect(readFileSync(`${path}.v1.bak`, "utf8")).toBe(old);
});

test("characters broken in one line cost no other line", async () => {
  await put(Buffer.from('{"v":2,"n":1}\n{"v":2,"n":2,"a":"\xff"}\n{"v":2,"n":3}', "latin1"));
  const { records, skipped } = await open().readLines();
  expect([numbers(records), skipped]).toEqual([[1, 3], 1]);
});
