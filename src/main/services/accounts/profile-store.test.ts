/*
 * Takes the account store through a missing, a written and a damaged file in a fresh data folder,
 * checking both what it answers and what is on disk.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { dataFolder } from "../../persisted/testing/data-folder.ts";
import { createJsonProfileStore } from "./profile-store.ts";

let dir = "";
beforeEach(async () => {
  dir = await dataFolder();
});

test("accounts are kept, changed in one go, and never written over when damaged", async () => {
  const file = join(dir, "profiles.json");
  const reports: string[] = [];
  const store = createJsonProfileStore(file, (_file, reason) => reports.push(reason));
  const state = { version: 1, profiles: [], projectProfiles: {}, roleProfiles: {} } as const;
  // A change that answers null must not even create the file.
  await store.update(() => null);
  expect([await store.load(), existsSync(file)]).toEqual([null, false]);
  await store.save(state);
  await store.update((current) => current && { ...current, lead: "codex" });
  await store.update(() => null);
  expect(await store.load()).toEqual({ ...state, lead: "codex" });

  // Even `save`, which does not look at the current content, must refuse here and leave the text
  // as it is.
  writeFileSync(file, '{"version":2}');
  const refusal = { status: "rejected", reason: { code: "profiles_unreadable" } };
  expect(
    await Promise.allSettled([store.load(), store.save(state), store.update(() => state)]),
  ).toMatchObject([refusal, refusal, refusal]);
  expect([readFileSync(file, "utf8"), reports[0]]).toEqual(['{"version":2}', "newer"]);
});
