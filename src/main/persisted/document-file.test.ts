import { mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { PersistedRow } from "@app/shared/persisted/row";
import { afterEach, beforeEach, expect, test } from "vitest";
import { z } from "zod";
import { openPersisted } from "./open-persisted.ts";
import { persistedWriter } from "./accepted-grants.ts";
import { attempt } from "./writer-lock.ts";
import type { WriterGrant } from "./writer-lock.ts";

let dir = "";
let grant: WriterGrant;
let lines: string[] = [];
let reports: string[] = [];
beforeEach(async () => {
  dir = mkdtempSync(join(tmpdir(), "persisted-"));
  const result = await attempt({ kind: "appData", holder: "app", dir, singleInstance: true });
  if (!result.ok) throw new Error("no grant");
  grant = result.grant;
  persistedWriter(grant);
  lines = [];
  reports = [];
});
afterEach(async () => {
  await grant.release();
  rmSync(dir, { recursive: true, force: true });
});

const line = (event: string, fields = {}) =>
  void lines.push([event, ...Object.values(fields)].join(" "));
const options = {
  log: { info: line, warn: line },
  now: () => 1_000,
  reportUnreadable: (_file: string, reason: string) => void reports.push(reason),
};
const pathOf = (name: string) => join(dir, name);
const put = (name: string, content: string | Uint8Array) => writeFileSync(pathOf(name), content);
const text = (name: string) => readFileSync(pathOf(name), "utf8");
const files = () => readdirSync(dir).filter((name) => name !== "writer.lock.json");

const note = { v: z.literal(2), text: z.string() };
/** A file that can be made again, with an older form. */
const NOTES = {
  id: "P99",
  file: "notes.json",
  root: "appData",
  path: "notes.json",
  kind: "rebuildable",
  shape: "json",
  versions: [
    { v: 1, field: "v", schema: z.object({ v: z.literal(1), line: z.string() }) },
    {
      v: 2,
      field: "v",
      schema: z.object(note),
      up: (old) => ({ v: 2, text: (old as { readonly line: string }).line }),
    },
  ],
  writer: "src/main/services/notes",
  visible: "banner",
  since: null,
  empty: { v: 2, text: "" },
} as const satisfies PersistedRow;

test("a file comes, changes and goes only as it was last read", async () => {
  const notes = openPersisted(NOTES, pathOf("notes.json"), options);
  expect(await notes.read()).toEqual({ rev: "absent" });
  const first = await notes.write({ v: 2, text: "một", more: 1 }, "absent");
  expect(text("notes.json")).toBe('{\n  "v": 2,\n  "text": "một"\n}\n');
  await expect(notes.write({ v: 2, text: "x" }, "absent")).rejects.toMatchObject({
    code: "changed",
  });

  const seen: unknown[] = [];
  const [older] = await Promise.all(
    ["hai", "ba"].map((next) =>
      notes.update((current) => {
        seen.push(current);
        return { v: 2, text: next };
      }),
    ),
  );
  expect(seen).toEqual([
    { v: 2, text: "một" },
    { v: 2, text: "hai" },
  ]);
  for (const old of [first, older!.rev])
    await expect(notes.remove(old)).rejects.toMatchObject({ code: "changed" });
  const last = await notes.read();
  expect(last.value).toEqual({ v: 2, text: "ba" });
  await notes.remove(last.rev);
  expect(files()).toEqual([]);
});

test("a value that would not come back is refused, and the file stays", async () => {
  const notes = openPersisted(NOTES, pathOf("notes.json"), options);
  await notes.write({ v: 2, text: "a" }, "absent");
  const before = text("notes.json");
  const refused = (change: () => unknown) => expect(notes.update(change)).rejects;
  await refused(() => ({ v: 2, text: 1 })).toMatchObject({ code: "invalid_write", path: "text" });
  await refused(() => JSON.parse('{"v":2,"text":"a","__proto__":{}}') as unknown).toMatchObject({
    code: "invalid_write",
  });
  await refused(async () => ({ v: 2, text: "b" })).toThrow("update callback must be synchronous");
  await refused(() => {
    throw new Error("mine");
  }).toThrow("mine");
  await expect(notes.append({})).rejects.toThrow(
    "persisted P99: append is not a call of a json row",
  );
  expect(text("notes.json")).toBe(before);
  expect(files()).toEqual(["notes.json"]);
});

const TASKS_V1 = {
  version: 1,
  projects: {
    p1: [
      {
        id: "t1",
        kind: "main",
        title: "Sửa bảng giá",
        titleSet: true,
        createdAt: "2025-01-01",
        sessions: { "claude:default": "s1" },
        merge: { state: "idle", attempts: 0 },
      },
    ],
  },
};

test.each<[string, string, Uint8Array | string]>([
  ["not JSON", "not_json", '{"version":5,"projects":{'],
  ["a byte-order mark", "not_json", '\uFEFF{"version":5,"projects":{}}'],
  ["broken characters", "not_json", Buffer.from('{"version":5,"projects":{"\xff":[]}}', "latin1")],
  ["another shape", "shape", '{"version":5,"projects":[]}'],
  ["a newer version", "newer", '{"version":6,"projects":{}}'],
  ["an upgrade that fails", "migrate", '{"version":1,"projects":{"p1":[{"id":"t1"}]}}'],
])("a user's file with %s survives every call byte for byte", async (_case, reason, content) => {
  put("tasks.json", content);
  const before = readFileSync(pathOf("tasks.json"));
  const tasks = openPersisted("P3", pathOf("tasks.json"), options);
  const empty = { version: 5, projects: {} } as const;
  const calls = await Promise.allSettled([
    tasks.read(),
    tasks.update(() => empty),
    tasks.remove(),
    tasks.write(empty, "absent"),
  ]);
  const refusal = { status: "rejected", reason: { code: "unreadable", row: "P3", reason } };
  const changed = { status: "rejected", reason: { code: "changed" } };
  expect(calls).toMatchObject([refusal, refusal, refusal, changed]);
  expect(readFileSync(pathOf("tasks.json")).equals(before)).toBe(true);
  expect(files()).toEqual(["tasks.json"]);
  expect(new Set(reports)).toEqual(new Set([reason]));
});

test("a tasks file of the first version comes out current, with its backup beside it", async () => {
  const old = JSON.stringify(TASKS_V1);
  put("tasks.json", old);
  const tasks = openPersisted("P3", pathOf("tasks.json"), options);
  const { value, rev } = await tasks.read();
  expect(value).toMatchObject({
    version: 5,
    projects: { p1: [{ id: "t1", place: "folder", sessions: { "claude:default": { id: "s1" } } }] },
  });
  expect(JSON.parse(text("tasks.json"))).toEqual(value);
  expect(text("tasks.json.v1.bak")).toBe(old);
  expect(await tasks.read()).toEqual({ value, rev });
  expect(lines).toEqual(["persisted_migrated tasks.json 1 5"]);

  // A second file of that version does not cost the first backup.
  put("tasks.json", '{"version":1,"projects":{}}');
  await tasks.update((current) => current!);
  expect(text("tasks.json.v1.bak")).toBe(old);
  expect(files()).toEqual(["tasks.json", "tasks.json.v1.bak"]);
});

test("an upgrade that cannot be backed up is read, but not written", async () => {
  const old = '{"v":1,"line":"a"}';
  put("notes.json", old);
  const full = Object.assign(new Error("full"), { code: "ENOSPC" });
  const notes = openPersisted(NOTES, pathOf("notes.json"), {
    ...options,
    at: (point) => (point === "backup_temp" ? Promise.reject(full) : undefined),
  });
  expect((await notes.read()).value).toEqual({ v: 2, text: "a" });
  expect(lines).toEqual(["persisted_migrate_failed notes.json 1 ENOSPC"]);
  await expect(notes.update((current) => current)).rejects.toBe(full);
  expect([files(), text("notes.json")]).toEqual([["notes.json"], old]);
});

test("a damaged file that can be made again moves aside and starts afresh", async () => {
  const notes = openPersisted(NOTES, pathOf("notes.json"), options);
  for (const content of ["{", '{"v":2,"text":"a","deep":[{"\\u005f_proto__":1}]}']) {
    put("notes.json", content);
    expect(await notes.read()).toEqual({ value: { v: 2, text: "" }, rev: "absent" });
  }
  put("notes.json", '{"v":3}');
  await notes.update((current) => ({ ...(current as object), text: "new" }));
  expect(JSON.parse(text("notes.json"))).toEqual({ v: 2, text: "new" });
  expect(files()).toEqual([
    "notes.json",
    "notes.json.broken-1000",
    "notes.json.broken-1000-1",
    "notes.json.broken-1000-2",
  ]);
  expect(text("notes.json.broken-1000")).toBe("{");
  expect(reports).toEqual([]);
});

test("one damaged task hides no other, and is still there after the next change", async () => {
  const tasks = openPersisted("P3", pathOf("tasks.json"), options);
  put("tasks.json", JSON.stringify(TASKS_V1));
  await tasks.read();
  const file = JSON.parse(text("tasks.json")) as { projects: { p1: object[] } };
  file.projects.p1.unshift({ id: "broken" });
  put("tasks.json", JSON.stringify(file));

  const { value } = await tasks.update((current) => {
    const [task] = current!.projects["p1"]!;
    return { ...current!, projects: { p1: [{ ...task!, title: "Mới" }] } };
  });
  expect(value.projects["p1"]).toHaveLength(1);
  expect(JSON.parse(text("tasks.json"))).toMatchObject({
    projects: { p1: [{ id: "broken" }, { id: "t1", title: "Mới" }] },
  });
  await tasks.read();
  expect([lines.at(-1), reports]).toEqual([
    "persisted_element_unreadable tasks.json 1",
    ["element"],
  ]);
});

test("a user's file that holds a forbidden member can be read, never changed", async () => {
  const content = '{"version":5,"projects":{},"__proto__":{"a":1}}';
  put("tasks.json", content);
  const tasks = openPersisted("P3", pathOf("tasks.json"), options);
  expect((await tasks.read()).value).toEqual({ version: 5, projects: {} });
  await expect(tasks.update((current) => current!)).rejects.toMatchObject({
    code: "unreadable",
    reason: "proto_key",
  });
  expect([text("tasks.json"), new Set(reports)]).toEqual([content, new Set(["proto_key"])]);
});

test("a damaged settings file still tells the work folder", async () => {
  put("settings.json", '{"version":1,"workspaceDir":"D:\\\\Việc","preset":"odd"}');
  const read = openPersisted("P1", pathOf("settings.json"), options).read();
  await expect(read).rejects.toMatchObject({ path: "preset", raw: { workspaceDir: "D:\\Việc" } });
});

test("only the folder of a held grant can be written", async () => {
  const elsewhere = openPersisted("P1", join(dir, "other", "settings.json"), options);
  const refusal = (code: string) => ({ code, row: "P1" });
  const settings = { version: 1, preset: "safe", workspaceDir: "" } as const;
  await expect(elsewhere.write(settings, "absent")).rejects.toMatchObject(refusal("locked"));
  const outside = openPersisted({ ...NOTES, writer: "external" }, pathOf("notes.json"), options);
  await expect(outside.remove()).rejects.toMatchObject({ code: "read_only" });
  await grant.release();
  const own = openPersisted("P1", pathOf("settings.json"), options);
  await expect(own.write(settings, "absent")).rejects.toMatchObject(refusal("locked"));
  expect(() => openPersisted("P1", pathOf("Settings.json"))).toThrow(
    "persisted P1: unreadable/shape",
  );
});
