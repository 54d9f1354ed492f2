/*
 * Checks the account store against a real file: what is saved and changed comes back, and a file
 * it cannot read is left as it is. Each test first gets a writer grant for its own folder and
 * hands it to `persistedWriter`, before any store is made.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { persistedWriter } from "../../persisted/writer-access.ts";
import { attempt } from "../../persisted/writer-lock.ts";
import type { WriterGrant } from "../../persisted/writer-lock.ts";
import { createJsonProfileStore } from "./profile-store.ts";

let dir = "";
let grant: WriterGrant;
beforeEach(async () => {
  dir = mkdtempSync(join(tmpdir(), "profiles-"));
  const result = await attempt({ kind: "appData", holder: "app", dir, singleInstance: true });
  // Stops a test that would run without a grant, and lets TypeScript see `result.grant` below.
  if (!result.ok) throw new Error("no grant");
  grant = result.grant;
  persistedWriter(grant);
});
afterEach(async () => {
  // Given back while its folder still stands; only then is the folder removed.
  await grant.release();
  rmSync(dir, { recursive: true, force: true });
});

test("accounts are kept, changed in one go, and never written over when damaged", async () => {
  const file = join(dir, "profiles.json");
  const reports: string[] = [];
  const store = createJsonProfileStore(file, (_file, reason) => reports.push(reason));
  const state = { version: 1, profiles: [], projectProfiles: {}, roleProfiles: {} } as const;
  // An update that answers null writes nothing, so not even the file appears.
  await store.update(() => null);
  expect([await store.load(), existsSync(file)]).toEqual([null, false]);
  await store.save(state);
  // `current &&` passes on the null of a missing file instead of making a state with nothing but
  // `lead`.
  await store.update((current) => current && { ...current, lead: "codex" });
  await store.update(() => null);
  expect(await store.load()).toEqual({ ...state, lead: "codex" });

  // Valid JSON with a higher version is refused too. Saving and updating must fail like loading,
  // though both bring a good state, or they would write over the file.
  writeFileSync(file, '{"version":2}');
  const refusal = { status: "rejected", reason: { code: "profiles_unreadable" } };
  expect(
    await Promise.allSettled([store.load(), store.save(state), store.update(() => state)]),
  ).toMatchObject([refusal, refusal, refusal]);
  expect([readFileSync(file, "utf8"), reports[0]]).toEqual(['{"version":2}', "newer"]);
});
