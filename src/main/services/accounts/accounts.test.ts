import { existsSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { withDefaultsStore } from "@app/core/profiles/built-in-profiles";
import { createProfileRegistry } from "@app/core/profiles/profile-registry";
import { checkResponse } from "@app/shared/ipc/channels";
import type { IpcRequest } from "@app/shared/ipc/channels";
import type { ProfileState } from "@app/shared/persisted/files/profiles";
import type { AuthStatus } from "@app/shared/runs/adapter";
import { expect, onTestFinished, test } from "vitest";
import { lineLog } from "../../headless/agents/testing/fake-run.ts";
import { createAccounts } from "./accounts.ts";
import type { AccountsDeps } from "./accounts.ts";
import { createLogins } from "./login-memory.ts";
import { createQuotaSnapshots } from "./quota-snapshots.ts";
import { noModels, quietWake } from "./testing/quiet-ports.ts";

const HOUR = 3_600_000;

/** The service over a list in memory, with hands on the clock, the timer and every login. */
function world(deps: Partial<AccountsDeps> = {}) {
  const dir = mkdtempSync(join(tmpdir(), "accounts-"));
  onTestFinished(() => rmSync(dir, { recursive: true, force: true }));
  const { lines, log } = lineLog();
  // Time stands still unless a test adds to `clock.now`, so limits can be hit to the millisecond.
  const clock = { now: Date.parse("2026-11-14T05:00:00Z") };
  const now = () => clock.now;
  const secrets = new Map<string, string>();
  // Keyed by profile id; an account without an entry counts as logged out.
  const logged: Record<string, AuthStatus> = {};
  // `failing` makes the next saves throw, `emits` counts what the service announces, and `checks`
  // counts the login checks of all providers together.
  const state = { list: null as ProfileState | null, failing: false, emits: 0, checks: 0 };
  const alarms: { readonly delay: number; readonly ring: () => void }[] = [];
  // The store starts with no list, so `withDefaultsStore` supplies the built-in accounts, such as
  // `claude:default`, that the tests use without adding them.
  const registry = createProfileRegistry({
    store: withDefaultsStore({
      load: async () => state.list,
      save: async (list) => {
        // Thrown before the assignment, so a failed save leaves the old list as it was.
        if (state.failing) throw new Error("disk full");
        state.list = list;
      },
    }),
    clock: { now },
    log,
  });
  const authStatus = async ({ id }: { readonly id: string }) => {
    state.checks++;
    return logged[id] ?? ({ state: "logged_out" } as const);
  };
  const adapters = { claude: { authStatus }, codex: { authStatus }, antigravity: { authStatus } };
  const quotaFile = join(dir, "quota.json");
  const accounts = createAccounts({
    registry,
    logins: createLogins({
      adapters,
      log,
      // Kept out of `state.emits`, which would otherwise count changes of logins as well.
      emit: () => {},
      now,
      profiles: () => registry.list(),
      applyBlocked: (map) => registry.applyBlocked(map),
      readCodexAuth: async () => null,
      readAgyLog: async () => null,
    }),
    wake: quietWake,
    modelInfo: noModels,
    snapshots: createQuotaSnapshots({
      file: join(dir, "quota-state.json"),
      log,
      onChange: () => {},
      runUsage: async () => null,
      runClaudeUsage: async () => null,
      runCodexRateLimits: async () => null,
      claudeVersion: async () => null,
    }),
    secrets: {
      get: async (name) => secrets.get(name) ?? null,
      set: async (name, value) => void secrets.set(name, value),
      delete: async (name) => void secrets.delete(name),
      names: async (prefix) => Array.from(secrets.keys()).filter((name) => name.startsWith(prefix)),
    },
    profilesDir: () => join(dir, "profiles"),
    quotaFile,
    log,
    now,
    emit: () => {
      state.emits++;
    },
    timer: {
      set(delay, ring) {
        // Ringing doesn't take an alarm off the list; only the returned function does. `alarms[0]`
        // is therefore a new alarm only after the code under test has cancelled the old one.
        const alarm = { delay, ring };
        alarms.push(alarm);
        return () => void alarms.splice(alarms.indexOf(alarm), 1);
      },
    },
    ...deps,
  });
  onTestFinished(() => accounts.shutdown());
  // Reads the cached list, so looking at a view waits for no login check.
  const viewOf = async (id: string) =>
    (await accounts.listCached()).find((view) => view.id === id)!;
  return {
    accounts,
    handlers: accounts.handlers,
    dir,
    quotaFile,
    lines,
    clock,
    secrets,
    logged,
    state,
    alarms,
    registry,
    viewOf,
  };
}

/**
 * `more` is spread last, so a test can replace the provider or the mode.
 */
const add = (label: string, more: Partial<IpcRequest<"accounts.add">> = {}) =>
  ({ provider: "claude", mode: "login", label, ...more }) as const;

test("an account with a time is out of quota until then", async () => {
  const { accounts, viewOf, alarms, clock, state, lines, quotaFile } = world();
  const until = new Date(clock.now + 36 * HOUR).toISOString();
  await accounts.markQuota("claude:default", until);
  expect((await viewOf("claude:default")).quota).toEqual({ until });
  expect(alarms.map(({ delay }) => delay)).toEqual([24 * HOUR]); // a timer can't wait for longer
  // The same mark again changes nothing on the screen, so it isn't announced.
  await accounts.markQuota("claude:default", until);
  expect(state.emits).toBe(1);

  // 24 of the 36 hours are over: the first ring ends nothing, but sets a second alarm for the
  // remaining 12 and stays silent.
  clock.now += 24 * HOUR;
  alarms[0]!.ring();
  // `ring` returns before its work is done, so the result has to be polled for.
  await expect.poll(() => alarms[0]?.delay).toBe(12 * HOUR);
  expect(state.emits).toBe(1);
  clock.now += 12 * HOUR;
  alarms[0]!.ring();
  await expect.poll(() => state.emits).toBe(2);
  expect(lines).toContain("quota_expired 1");
  expect(alarms).toEqual([]);
  expect((await viewOf("claude:default")).quota).toBeUndefined();
  expect(JSON.parse(readFileSync(quotaFile, "utf8"))).toEqual({ v: 1, profiles: {} });
});

// "soon" can't be read as a time, so the mark carries no `until` and its view is an empty object,
// which still means out of quota.
test("without a readable time the mark holds for an hour, or until a run goes well", async () => {
  const { accounts, viewOf, alarms, clock, state } = world();
  await accounts.markQuota("claude:default", "soon");
  await accounts.markQuota("codex:default");
  expect((await viewOf("claude:default")).quota).toEqual({});
  await accounts.clearQuota("claude:default");
  await accounts.clearQuota("claude:default");
  expect((await viewOf("claude:default")).quota).toBeUndefined();
  // Two marks and the first clear make three; the second clear finds no mark and announces
  // nothing.
  expect(state.emits).toBe(3);
  // No alarm ends this mark: once the hour has passed, the view no longer shows it.
  clock.now += HOUR;
  expect((await viewOf("codex:default")).quota).toBeUndefined();
  expect(alarms).toEqual([]);
});

test("damaged marks move aside", async () => {
  const { accounts, quotaFile, dir, clock, lines } = world();
  // "2026" alone is not accepted as a time, and that one bad entry makes the whole file count as
  // damaged.
  writeFileSync(quotaFile, '{"v":1,"profiles":{"claude:default":{"until":"2026"}}}');
  await accounts.markQuota("codex:default");
  // The old file keeps its content under a name that ends in the clock's time, and the new mark
  // goes into a new file.
  expect(readdirSync(dir).toSorted()).toEqual(["quota.json", `quota.json.broken-${clock.now}`]);
  expect(lines.filter((line) => line.startsWith("quota_file_broken"))).toHaveLength(1);
});

test("an account with a key is added whole or not at all", async () => {
  const { accounts, handlers, secrets, state, dir, lines } = world();
  // The spaces around the key are there on purpose: it must be stored without them.
  const keyed = add("Shop", { mode: "apiKey", key: " sk-test-1 " });
  const { profile } = await handlers["accounts.add"](keyed);
  expect(profile).toMatchObject({ id: "claude:shop", loginState: "logged_in", hasApiKey: true });
  expect(checkResponse("accounts.add", { profile })).toEqual({ ok: true });
  expect(Object.fromEntries(secrets)).toEqual({ "anthropic-api-key:claude:shop": "sk-test-1" });
  expect(await accounts.hasKeyProfile("claude")).toBe(true);

  // With the list's save failing, the second account may leave neither a key nor a folder; the one
  // of each that remains belongs to "Shop".
  state.failing = true;
  await expect(handlers["accounts.add"]({ ...keyed, label: "Two" })).rejects.toThrow("disk full");
  expect(secrets.size).toBe(1);
  expect(readdirSync(join(dir, "profiles"))).toHaveLength(1);
  state.failing = false;

  await handlers["accounts.forget"]({ profileId: profile.id });
  expect(secrets.size).toBe(0);
  // Forgetting an account deletes its key but leaves its folder on disk.
  expect(existsSync(profile.folder!)).toBe(true);
  // Checked last, so it covers the log of adding, failing and forgetting.
  expect(lines.join("\n")).not.toContain("sk-test");
});

test("a new account takes no work over from the one that works", async () => {
  const { accounts, handlers, logged } = world();
  logged["claude:default"] = { state: "logged_in" };
  // Makes the login known first, because adding an account looks only at cached views to find who
  // works.
  await accounts.list();
  const key = "sk-test-1";
  // This first add fixes Claude as the lead; the next one, for Claude itself, fixes
  // `claude:default` as the account in use before "Shop" joins the list.
  await handlers["accounts.add"](add("Shop", { provider: "codex", mode: "apiKey", key }));
  await handlers["accounts.add"](add("Shop", { mode: "apiKey", key }));
  const { profiles, lead } = await handlers["accounts.list"]({});
  expect(lead).toBe("claude");
  expect(profiles.filter(({ inUse }) => inUse).map(({ id }) => id)).toEqual(["claude:default"]);
});

test("each refusal tells its reason", async () => {
  const { handlers, secrets } = world();
  const key = "sk test";
  // Turns an answer into one string, either "done" or the error's code and text key, so each case
  // below is a single comparison.
  const refused = async (answer: unknown) =>
    Promise.resolve(answer).then(
      () => "done",
      (error: { readonly code: string; readonly key?: string }) => `${error.code} ${error.key}`,
    );
  const apiKey = add("Shop", { mode: "apiKey" });
  expect(await refused(handlers["accounts.add"](apiKey))).toBe("failed ui.accounts.keyEmpty");
  expect(await refused(handlers["accounts.add"]({ ...apiKey, key }))).toBe(
    "failed ui.accounts.keyWhitespace",
  );
  expect(await refused(handlers["accounts.add"](add("Shop", { key })))).toBe(
    "forbidden errors.not_allowed",
  );
  // Nothing was added before this: the subscription that stands in the way is a built-in account.
  const google = add("Google", { provider: "antigravity", mode: "subscription" });
  expect(await refused(handlers["accounts.add"](google))).toBe(
    "failed profiles.error.subscriptionExists",
  );
  expect(await refused(handlers["accounts.setInUse"]({ profileId: "claude:gone" }))).toBe(
    "failed profiles.error.notFound",
  );
  expect(await refused(handlers["accounts.setInUse"]({ profileId: "claude:default" }))).toBe(
    "failed accounts.error.notLoggedIn",
  );
  expect(await refused(handlers["accounts.setLead"]({ provider: "codex" }))).toBe(
    "failed setup.fix.login.missing",
  );
  // The key has a space in it too, yet the answer is about the mode, since that is checked before
  // the key.
  expect(await refused(handlers["accounts.setApiKey"]({ profileId: "claude:default", key }))).toBe(
    "forbidden errors.not_allowed",
  );
  expect(secrets.size).toBe(0);
});

test("a duplicate account can't be chosen and shows nothing of its own", async () => {
  const { accounts, handlers, logged, viewOf } = world();
  // The same email on two accounts is what makes the later one a duplicate.
  logged["claude:default"] = logged["claude:second"] = { state: "logged_in", email: "an@x.vn" };
  await handlers["accounts.add"](add("Second"));
  await accounts.markQuota("claude:second");
  await expect(handlers["accounts.setInUse"]({ profileId: "claude:second" })).rejects.toMatchObject(
    {
      key: "accounts.error.duplicate",
    },
  );
  const view = await viewOf("claude:second");
  expect(view).toMatchObject({ blocked: { by: "claude:default" }, inUse: false });
  // The mark was set above, but a blocked account doesn't show it.
  expect(view.quota).toBeUndefined();
  const chosen = await handlers["accounts.setInUse"]({ profileId: "claude:default", lead: true });
  expect(chosen).toMatchObject({ lead: "claude", profile: { inUse: true } });
  expect(checkResponse("accounts.setInUse", chosen)).toEqual({ ok: true });
});

test("a login that a run was refused for must be done again", async () => {
  const { accounts, logged, viewOf } = world();
  logged["codex:default"] = { state: "logged_in" };
  await accounts.list();
  await accounts.markLogin("codex:default");
  // The login check would still answer "logged_in"; the mark outweighs it.
  expect(await viewOf("codex:default")).toMatchObject({ loginState: "logged_out", relogin: true });
  // Passes the mark as it stands now. `clearLogin` does nothing when the logins don't accept the
  // number it is given.
  await accounts.clearLogin("codex:default", accounts.loginMark("codex:default"));
  expect((await viewOf("codex:default")).relogin).toBeUndefined();
});

test("coming back to the window checks only the logins that may have changed", async () => {
  const { accounts, clock, state } = world();
  await accounts.list();
  // Taken after `list`, whose own first checks must not count.
  const { checks } = state;
  // Logins count as fresh below 30,000 ms: at 29,000 none is asked, and at exactly 30,000 all
  // three built-in ones are.
  clock.now += 29_000;
  expect(await accounts.refreshStale()).toBe(0);
  clock.now += 1_000;
  // The first call sets its flag before it waits for anything, so the second finds it set and
  // answers 0.
  expect(await Promise.all([accounts.refreshStale(), accounts.refreshStale()])).toEqual([3, 0]);
  expect(state.checks).toBe(checks + 3);
});
