/*
 * Checks the rail model against the fake bridge where answers cross: a list that is older than a
 * change, a refused change, and two changes at once. Each test loads first, starts calls without
 * waiting for them, and then looks at the store.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import { expect, test } from "vitest";
import { createFakeBridge } from "../../dev-bridge/fake-bridge.ts";
import { shopAccounts } from "../../dev-bridge/worlds/accounts.ts";
import { createRailAccountsModel } from "./rail-model.ts";

/**
 * One account per provider can be in use, so a list of two ids is normal here.
 */
const used = (profiles: readonly ProfileView[]) =>
  profiles.filter(({ inUse }) => inUse).map(({ id }) => id);

test("shows a change at once; a list asked for before it does not take it back", async () => {
  const bridge = createFakeBridge({ profiles: shopAccounts(), lead: "claude" });
  const model = createRailAccountsModel(bridge);
  await model.load();
  // Not awaited: this list is asked for before the pick, and its answer has to be dropped.
  const older = model.load();
  const picking = model.pick("claude:spare");
  // Read before any answer, so it proves that the change is shown at once.
  expect(used(model.store.get().profiles)).toEqual(["claude:spare", "codex:default"]);
  await Promise.all([older, picking]);
  expect(used(model.store.get().profiles)).toEqual(["claude:spare", "codex:default"]);

  bridge.failNext("accounts.setInUse", "failed", "accounts.error.duplicate");
  await model.pick("claude:default");
  expect(used(model.store.get().profiles)).toEqual(["claude:spare", "codex:default"]);
  expect(model.store.get().errorKey).toBe("accounts.error.duplicate");
});

test("of two quick changes the later one stays, whichever is refused", async () => {
  const bridge = createFakeBridge({ profiles: shopAccounts(), lead: "claude" });
  const model = createRailAccountsModel(bridge);
  await model.load();
  bridge.failNext("accounts.setLead", "failed");
  // The first request is the refused one. Its failure must not put the old lead back over the
  // second.
  await Promise.all([model.makeLead("codex"), model.makeLead("codex")]);
  expect(model.store.get().lead).toBe("codex");
  const first = model.makeLead("claude");
  // Set after the first request has gone out, so that it hits the second; the lead then falls back
  // to "claude", which the first had shown.
  bridge.failNext("accounts.setLead", "failed");
  await Promise.all([first, model.makeLead("codex")]);
  expect(model.store.get().lead).toBe("claude");
});
