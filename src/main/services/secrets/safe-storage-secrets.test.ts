import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { ProtectedStorage } from "@app/shell/shell";
import { afterEach, beforeEach, expect, test } from "vitest";
import { unreadableFiles } from "../../persisted/unreadable-files.ts";
import { projectRunEnv, projectSecretName } from "./project-env.ts";
import { createSafeStorageSecrets } from "./safe-storage-secrets.ts";

let dir = "";
let file = "";
let lines: unknown[] = [];
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "secrets-"));
  file = join(dir, "secrets.json");
  lines = [];
});
afterEach(() => rm(dir, { recursive: true, force: true }));

/**
 * Each call is kept as one array of its arguments, which is why the log is compared with pairs
 * below.
 */
const log = {
  info: (...line: unknown[]) => lines.push(line),
  warn: (...line: unknown[]) => lines.push(line),
  error: (...line: unknown[]) => lines.push(line),
};

/** Reads only what it wrote itself, as the storage of one person on one computer does. */
const storageOf = (person: string, available = true): ProtectedStorage => ({
  available: () => available,
  // "an|k" is stored as the bytes of "k|na"; decrypt reverses them and compares the part before
  // the bar. A value with a bar in it would come back cut.
  encrypt: (text) => Buffer.from(`${person}|${text}`).reverse(),
  decrypt(bytes) {
    const [owner, text] = Buffer.from(bytes).reverse().toString().split("|");
    if (owner !== person || text === undefined) throw new Error("foreign");
    return text;
  },
});

test("keeps keys encrypted, side by side, and out of the log", async () => {
  const secrets = createSafeStorageSecrets(storageOf("an"), file, log);
  // The five calls start together and change the same file, so all survive only if the changes run
  // one after another.
  await Promise.all([
    secrets.set("site-token:s1", "token-1"),
    secrets.set(projectSecretName("p1", "A"), "một"),
    secrets.set(projectSecretName("p1", "B"), "hai"),
    secrets.set("project:p1:odd:C", "x"),
    secrets.set(projectSecretName("p10", "D"), "x"),
  ]);
  expect(await secrets.get("site-token:s1")).toBe("token-1");
  // The name with "odd:C" is left out for its extra colon, and p10's variable because the prefix
  // ends in a colon.
  expect(await projectRunEnv(secrets, "p1")).toEqual({ A: "một", B: "hai" });
  await secrets.delete("site-token:s1");
  // Deleting a name that is gone must neither fail nor add a line to the log.
  await secrets.delete("site-token:s1");
  expect(await secrets.get("site-token:s1")).toBeNull();

  expect(await readFile(file, "utf8")).not.toMatch(/token-1|một|hai/);
  expect(lines.slice(-2)).toEqual([
    ["secret_stored", { name: "project:p10:D" }],
    ["secret_deleted", { name: "site-token:*" }],
  ]);
  expect(JSON.stringify(lines)).not.toMatch(/token-1|một|s1/);
});

test("refuses another person's value, and everything but tidying up without encryption", async () => {
  await createSafeStorageSecrets(storageOf("an"), file, log).set("buffer-api-key:c", "k");
  await expect(
    createSafeStorageSecrets(storageOf("binh"), file, log).get("buffer-api-key:c"),
  ).rejects.toMatchObject({ code: "failed", key: "publish.error.secret_unreadable" });

  const closed = createSafeStorageSecrets(storageOf("an", false), file, log);
  const refusal = { code: "unsupported", key: "secrets.error.encryption_unavailable" };
  // Nothing is stored as "none", so without the earlier encryption check this would answer null.
  await expect(closed.get("none")).rejects.toMatchObject(refusal);
  await expect(closed.set("none", "v")).rejects.toMatchObject(refusal);
  await closed.delete("buffer-api-key:c");
  expect(await closed.names("")).toEqual([]);
});

test.each([
  ["not_json", '{"version":1,"values":{'],
  ["shape", '{"version":1,"values":{"a":1}}'],
])("a damaged file (%s) is reported, refused and left alone", async (reason, text) => {
  await writeFile(file, text);
  const secrets = createSafeStorageSecrets(storageOf("an"), file, log);
  // None of the calls may take the damaged file for an empty one; set would then replace it.
  const calls = [secrets.get("a"), secrets.set("a", "v"), secrets.delete("a"), secrets.names("")];
  const refusal = { status: "rejected", reason: { code: "failed", key: "errors.unknown" } };
  expect(await Promise.allSettled(calls)).toMatchObject([refusal, refusal, refusal, refusal]);
  // Four failed calls leave a single entry for the file.
  expect(unreadableFiles().filter((entry) => entry.file === file)).toMatchObject([{ reason }]);
  expect(await readFile(file, "utf8")).toBe(text);
});
