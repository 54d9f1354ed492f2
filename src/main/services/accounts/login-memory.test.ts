/*
 * Exercises the login memory together with the duplicate rules, the address readers and the run
 * gate, with fake tools in place of real ones. `world` builds a memory whose clock, answers and
 * callbacks the test holds: a check either settles at once from `answers` or waits until `answer`
 * is called. Counters in `state` show how often a tool was asked or a change emitted. Duplicates
 * are stored in the background, so tests call `turns` before looking at the effects.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { codexAuthPath } from "@app/adapters/auth-readers";
import type { Profile } from "@app/shared/persisted/files/profiles";
import type { AuthStatus } from "@app/shared/runs/adapter";
import { expect, test } from "vitest";
import { lineLog } from "../../headless/agents/testing/fake-run.ts";
import type { BlockMap } from "./duplicate-accounts.ts";
import { decideBlocked } from "./duplicate-accounts.ts";
import { emailFromAgyLog, emailFromCodexAuth } from "./login-email.ts";
import { blockOfLogins, usableOf } from "./login-gates.ts";
import { createLogins } from "./login-memory.ts";
import type { LoginsDeps } from "./login-memory.ts";

/**
 * The provider is read from the id, so `codex:c` is a Codex account. All share one creation date
 * unless `more` sets another, which makes list order decide between duplicates.
 */
const account = (id: string, more: Partial<Profile> = {}): Profile => ({
  id,
  provider: id.split(":")[0] as Profile["provider"],
  label: id,
  mode: "login",
  createdAt: "2026-01-01T00:00:00.000Z",
  ...more,
});

/** What goes on in the background has had its turn. */
const turns = async () => {
  // The memory lets one turn pass before it recomputes duplicates, and the step itself awaits
  // more, so a single turn could return too early.
  for (let turn = 0; turn < 3; turn++) await nextTurn();
};
const loggedIn = (email?: string): AuthStatus => ({ state: "logged_in", ...(email && { email }) });

/** A memory over tools that answer when the test says so, or at once with `answers`. */
function world(deps: Partial<LoginsDeps> = {}, profiles: readonly Profile[] = []) {
  const { lines, log } = lineLog();
  const waiting: ((status: AuthStatus | Error) => void)[] = [];
  const answers: Record<string, AuthStatus | Error> = {};
  const state = { now: 0, emits: 0, asked: 0, applied: [] as BlockMap[] };
  const authStatus = ({ id }: { readonly id: string }) =>
    new Promise<AuthStatus>((resolve, reject) => {
      state.asked++;
      const settle = (status: AuthStatus | Error) =>
        status instanceof Error ? reject(status) : resolve(status);
      // The answer is looked up when the check starts; changing `answers` later does not touch a
      // check already waiting.
      const answer = answers[id];
      if (answer) settle(answer);
      else waiting.push(settle);
    });
  const logins = createLogins({
    adapters: { claude: { authStatus }, codex: { authStatus }, antigravity: { authStatus } },
    log,
    emit: () => {
      state.emits++;
    },
    now: () => state.now,
    profiles: async () => profiles,
    // True for a map with entries stands for a stored change and leads to an emit; an empty map
    // answers false, so accounts that never had duplicates add nothing to the emit count.
    applyBlocked: async (map) => {
      state.applied.push(map);
      return Object.keys(map).length > 0;
    },
    readCodexAuth: async () => null,
    readAgyLog: async () => null,
    ...deps,
  });
  return {
    logins,
    state,
    answers,
    lines,
    answer: (status: AuthStatus) => waiting.shift()!(status),
  };
}

test.each<[string, readonly Profile[], Record<string, string>, BlockMap]>([
  [
    "the older one is kept, whatever the case of the address",
    [account("claude:b", { createdAt: "2026-02-01" }), account("claude:a"), account("codex:c")],
    { "claude:a": "An@Example.com ", "claude:b": "an@example.com", "codex:c": "an@example.com" },
    { "claude:b": "claude:a" },
  ],
  [
    "the first of the list is kept between equals, and a broken date loses",
    [account("claude:x", { createdAt: "?" }), account("claude:b"), account("claude:a")],
    { "claude:x": "an@x.vn", "claude:a": "an@x.vn", "claude:b": "an@x.vn" },
    { "claude:x": "claude:b", "claude:a": "claude:b" },
  ],
  [
    "keys and Google plans are never duplicates",
    [
      account("claude:a", { mode: "apiKey" }),
      account("claude:b"),
      account("antigravity:a"),
      account("antigravity:b"),
    ],
    {
      "claude:a": "an@x.vn",
      "claude:b": "an@x.vn",
      "antigravity:a": "an@x.vn",
      "antigravity:b": "an@x.vn",
    },
    {},
  ],
])("duplicates: %s", (_name, profiles, seen, blocked) => {
  expect(decideBlocked(profiles, new Map(Object.entries(seen)))).toEqual(blocked);
});

test("a second account with the same address is blocked until it is logged out", async () => {
  const all = [account("claude:a"), account("claude:b")];
  const { logins, answers, state, lines } = world({}, all);
  answers["claude:a"] = answers["claude:b"] = loggedIn("an@example.com");
  const blockOf = blockOfLogins(logins, { list: async () => all });
  expect(await blockOf("claude:b")).toBe("claude:a");
  expect(await blockOf("claude:a")).toBeNull();
  expect(all.map((each) => usableOf(logins)(each, all))).toEqual([true, false]);
  await turns();
  expect(state.applied.at(-1)).toEqual({ "claude:b": "claude:a" });
  expect(state.emits).toBeGreaterThan(0);

  answers["claude:b"] = new Error("no answer");
  expect(await logins.refresh(all[1]!)).toMatchObject({ state: "unknown" });
  expect(await blockOf("claude:b")).toBe("claude:a"); // a check that fails proves nothing

  // A clear logout, unlike the error above, makes the memory drop the address, so the pair no
  // longer matches.
  answers["claude:b"] = { state: "logged_out" };
  await logins.refresh(all[1]!);
  await turns();
  expect(state.applied.at(-1)).toEqual({});
  expect(lines).toContain("profiles.unblocked claude:b");
  expect(lines.join("\n")).not.toContain("example.com");
});

test("one check at a time serves everybody who asks, a forced one comes after it", async () => {
  const { logins, state, answer } = world();
  const a = account("claude:a");
  expect(logins.get(a)).toBeNull();
  const first = logins.ready(a);
  // Both refreshes wait for one queued check, so the tool is asked twice in all, not three times.
  const forced = Promise.all([logins.refresh(a), logins.refresh(a)]);
  expect(state.asked).toBe(1);
  answer({ state: "logged_out" });
  expect((await first).state).toBe("logged_out");
  await turns();
  expect(state.asked).toBe(2);
  answer(loggedIn());
  expect((await forced).map((entry) => entry.state)).toEqual(["logged_in", "logged_in"]);
  // The first result has nothing before it to differ from; only the step from logged out to logged
  // in emits.
  expect(state.emits).toBe(1);

  // The entry was taken at 0 and the default limit is 60000 ms: at 59999 it is fresh, at 60000
  // stale. A stale entry is still returned at once while the third check runs.
  state.now = 59_999;
  logins.get(a);
  expect(state.asked).toBe(2);
  state.now = 60_000;
  expect(logins.get(a)?.state).toBe("logged_in");
  expect((await logins.ready(a)).state).toBe("logged_in");
  expect(state.asked).toBe(3);
  // Forgetting also drops the running check from the memory, so the answer that comes afterwards
  // is not recorded.
  logins.forget(a.id);
  answer(loggedIn());
  await turns();
  expect(logins.peek(a)).toBeNull();
});

test("a marked login counts as logged out until it proves itself", async () => {
  const { logins, answers } = world();
  const a = account("claude:a");
  answers[a.id] = loggedIn();
  await logins.ready(a);
  logins.markLogin(a.id);
  // Marks are serials: `old` is 1 and the next mark 2, so clearing with 1 fails and the account
  // still shows as logged out though the tool says otherwise.
  const old = logins.markOf(a.id);
  logins.markLogin(a.id);
  expect(logins.clearMark(a.id, old)).toBe(false);
  expect((await logins.refresh(a)).state).toBe("logged_out");
  // The confirmation remembers mark 2 before it asks; mark 3 arrives meanwhile and may not be
  // cleared by it. The next confirmation sees 3 and succeeds.
  const confirming = logins.confirmLogin(a);
  logins.markLogin(a.id);
  expect(await confirming).toBe(false); // another run failed while we asked
  expect(await logins.confirmLogin(a)).toBe(true);
  expect(logins.peek(a)?.state).toBe("logged_in");
});

test("a tool that never answers is not waited for, and its late answer is not taken", async () => {
  const { logins, answer, lines } = world({ settleMaxMs: 10 });
  const a = account("claude:a");
  // The key account is not checked at all, so the wait ends with the 10 ms cap of the one open
  // check.
  await logins.settle([a, account("claude:key", { mode: "apiKey" })]);
  expect(logins.peek(a)).toMatchObject({ state: "unknown", error: { name: "LoginCheckCapped" } });
  answer(loggedIn());
  await turns();
  expect(logins.peek(a)?.state).toBe("unknown");
  expect(lines[0]).toBe("logins_check_capped claude:a claude");
});

const token = (payload: unknown) =>
  JSON.stringify({
    tokens: { id_token: `h.${Buffer.from(JSON.stringify(payload)).toString("base64url")}.s` },
  });

test("the address comes from the tool's own files where it tells none", async () => {
  const codex = account("codex:a");
  const { logins, answers } = world({ readCodexAuth: async () => token({ email: " an@x.vn " }) });
  answers[codex.id] = { state: "logged_in", mode: "ChatGPT" };
  expect((await logins.refresh(codex)).email).toBe("an@x.vn");
  // On a key login the file is not read, although it still holds an address.
  answers[codex.id] = { state: "logged_in", mode: "API key" };
  expect((await logins.refresh(codex)).email).toBeUndefined();
  expect(logins.blocked([codex, account("codex:b")])).toEqual({});

  for (const text of ["", "{}", '{"tokens":{"id_token":"x"}}', token({ email: 1 }), token(null)])
    expect(emailFromCodexAuth(text)).toBeNull();
  const log = "applyAuthResult: email=old@x.vn, ok\napplyAuthResult: email=an@x.vn, ok\nother";
  expect(emailFromAgyLog(log)).toBe("an@x.vn");
  expect(emailFromAgyLog("applyAuthResult: failed")).toBeNull();
});

// The account's folder comes first, a blank one counting as none, then `CODEX_HOME`, then the home
// folder; with none of them there is no path.
test.each([
  [{ folder: "/p" }, { CODEX_HOME: "/c", home: "/h" }, "/p/auth.json"],
  [{ folder: " " }, { CODEX_HOME: "/c", home: "/h" }, "/c/auth.json"],
  [{}, { home: "/h" }, "/h/.codex/auth.json"],
  [{}, {}, null],
])("Codex's login of %j", (profile, env, file) => {
  expect(codexAuthPath(profile, env)?.replaceAll("\\", "/") ?? null).toBe(file);
});
