/*
 * Takes a whole assembled program through installing, signing in, running and calling off, and
 * judges it by the answers of its handlers and the events it emits. Each test builds its own
 * world. Logins go on after their request has been answered, so the helpers count events or opened
 * pages before acting and then poll for what is new. A sign-in needs its program installed first.
 * Each test ends by searching the data folder for the email, the key and the login secrets.
 */
import { join } from "node:path";
import type { EventKind, EventOf } from "@app/shared/ipc/events";
import { INSTALLABLE_ITEMS } from "@app/shared/ipc/setup";
import type { LoginItem } from "@app/shared/ipc/setup";
import { expect, test } from "vitest";
import { createWorld, filesWith } from "./world.ts";
import type { World } from "./world.ts";

/**
 * Both this address and the key below are searched for in expectNothingTold(), so they must be
 * texts that nothing else would write.
 */
const EMAIL = "an.nguyen@example.com";
const KEY = "sk-test-4f1c9a7e2b";

/**
 * Events of one kind in the order they were emitted, so .at(-1) is the newest.
 */
const eventsOf = <K extends EventKind>(world: World, kind: K): readonly EventOf<K>[] =>
  world.events.filter((event): event is EventOf<K> => event.kind === kind);

/**
 * Folds each check into one word: the key of the offered fix if there is one, else the state. A
 * missing Git reads "setup.fix.git.missing", a present one "ok".
 */
async function check(world: World) {
  const { checks } = await world.setup["setup.check"]({});
  return Object.fromEntries(checks.map(({ item, state, fixKey }) => [item, fixKey ?? state]));
}

const viewOf = async (world: World, id: string) =>
  (await world.accounts["accounts.list"]({})).profiles.find((view) => view.id === id)!;

/** Gets every program from its page, as the checks offer it. */
async function installAll({ setup, opened, submit }: World): Promise<void> {
  for (const item of INSTALLABLE_ITEMS) {
    const plan = await setup["setup.installPlan"]({ item });
    await setup["setup.install"]({ item, consent: true });
    // The plan was asked for before the install, yet it must name the very page that the install
    // then opened.
    expect(plan).toEqual({ method: "download_page", display: opened.at(-1) });
    expect(await submit(opened.at(-1)!)).toContain("Installed");
    // Asks for a fresh check, so the answer reflects the program just installed and not an earlier
    // result.
    expect(await setup["setup.checkItem"]({ item, fresh: true })).toMatchObject({
      check: { state: "ok" },
    });
  }
}

/** Signs an account in on the provider's page, and answers how it ended. */
async function signIn(world: World, profileId: string, email = EMAIL) {
  // Both counts are taken before the login starts; taken later, they could include its own event
  // or page and the polls would wait in vain.
  const before = eventsOf(world, "setup").length;
  const pages = world.opened.length;
  await world.setup["setup.login"]({ profileId });
  await expect.poll(() => world.opened.length, { timeout: 20_000 }).toBe(pages + 1);
  const { item, attempt, codeBox } = eventsOf(world, "loginWait").at(-1)!;
  const answer = await world.submit(world.opened.at(-1)!, { email });
  // Some answers show a code to carry back to the tool. It is handed over only if the tool also
  // said that it has a box for it.
  const code = /<code>(\w+)/.exec(answer)?.[1];
  if (codeBox && code !== undefined) await step(world, item, attempt, { action: "code", code });
  return ending(world, before);
}

const step = (
  world: World,
  item: LoginItem,
  attempt: string,
  request: { readonly action: "code" | "device" | "cancel"; readonly code?: string },
) => world.setup["setup.loginStep"]({ item, attempt, ...request });

/**
 * Waits for the last setup event after the first `before` ones to say finished or failed. A
 * failure is returned too, so the caller must check which it was.
 */
async function ending(world: World, before: number): Promise<EventOf<"setup">> {
  const last = () => eventsOf(world, "setup").slice(before).at(-1);
  await expect.poll(() => last()?.phase, { timeout: 20_000 }).toMatch(/finished|failed/);
  return last()!;
}

/** Nothing that names a person or opens an account lies in a file of ours or in a log line. */
function expectNothingTold({ data, opened }: World): void {
  // The state parameter of each opened login page; addresses without one add nothing.
  const secretParts = opened.flatMap((url) => new URL(url).searchParams.get("state") ?? []);
  // Without this, a run that opened no login page would pass with no login secret to look for.
  expect(secretParts.length).toBeGreaterThan(0);
  const telling = filesWith(data, [EMAIL, KEY, ...secretParts]);
  // What a tool writes into its own account folder is its own.
  expect(telling.filter((file) => !/profiles\/[^/]+\//.test(file))).toEqual([]);
  // Shows that the log was written and that the search reaches it, so that finding nothing above
  // means something.
  expect(filesWith(data, ["setup_login"])).toContain(join(data, "logs", "app.log"));
}

test("a bare computer becomes ready", async () => {
  const world = await createWorld();
  expect(await check(world)).toEqual({
    windows: "ok",
    user_folder: "ok",
    disk: "ok",
    git: "setup.fix.git.missing",
    node: "setup.fix.node.missing",
    python: "setup.fix.python.missing",
    cli_claude: "setup.fix.cli.missing",
    cli_codex: "setup.fix.cli.missing",
    cli_antigravity: "setup.fix.cli.missing",
    login_claude: "setup.fix.login.cli_missing",
    login_codex: "setup.fix.login.cli_missing",
    login_antigravity: "setup.fix.login.cli_missing",
  });

  // With the programs in place, the login checks move on from "cli_missing" to asking for a
  // sign-in, or for Google's notice to be agreed to.
  await installAll(world);
  expect(await check(world)).toMatchObject({
    login_claude: "setup.fix.login.missing",
    login_codex: "setup.fix.login.missing",
    login_antigravity: "setup.fix.login.google_notice",
  });

  // Agreed to before the loop, as the check above still offers the notice as the next step for
  // this account.
  await world.accounts["accounts.agreeG1"]({ profileId: "antigravity:subscription" });
  for (const profileId of ["claude:default", "codex:default", "antigravity:subscription"]) {
    expect(await signIn(world, profileId)).toMatchObject({
      phase: "finished",
      profileId,
      profileState: "logged_in",
      check: { state: "ok" },
    });
    expect(await viewOf(world, profileId)).toMatchObject({ loginState: "logged_in", email: EMAIL });
  }
  // The set folds equal answers together, so one "ok" left means that no check says anything else.
  expect(new Set(Object.values(await check(world)))).toEqual(new Set(["ok"]));
  expectNothingTold(world);
});

test("accounts: a duplicate is blocked, windows move, and a quota runs out and comes back", async () => {
  const world = await createWorld();
  await installAll(world);
  await signIn(world, "claude:default");
  const add = async (provider: "claude" | "codex", label: string) =>
    (await world.accounts["accounts.add"]({ provider, mode: "login", label })).profile.id;
  // An account with a key instead of a login puts KEY into the stored data, which gives the search
  // at the end something to find.
  const keyed = { provider: "claude", mode: "apiKey", label: "Key", key: KEY } as const;
  await world.accounts["accounts.add"](keyed);

  const second = await add("claude", "Second");
  // The same address in capitals must still count as the same person.
  await signIn(world, second, EMAIL.toUpperCase());
  await expect
    .poll(async () => (await viewOf(world, second)).blocked)
    .toEqual({
      by: "claude:default",
    });
  // The block holds on both ways in: the gate rejects the check, and a run ends with an error
  // event instead of throwing.
  await expect(world.gated.checkRun(second)).rejects.toMatchObject({
    code: "profile_duplicate",
    by: "claude:default",
  });
  expect(await world.run(second)).toMatchObject([
    { type: "error", detail: "profile_duplicate" },
    { type: "run_finished", status: "error" },
  ]);

  const codex = await add("codex", "Shop");
  await signIn(world, codex);
  for (const profileId of ["claude:default", codex]) {
    // Reads the account anew at each poll. It is undefined until a first run has brought a usage
    // reading.
    const left = async () => (await viewOf(world, profileId)).usage?.fiveHour?.leftPct;
    expect(await left()).toBeUndefined();
    expect((await world.run(profileId)).at(-1)).toMatchObject({ status: "success" });
    await expect.poll(left).toBeGreaterThan(50);
    // The reading before the second run is the base: with 90 percent left, the next one must be
    // 85.
    const before = (await left())!;
    await world.run(profileId);
    await expect.poll(left).toBe(before - 5);
  }
  await world.accounts["accounts.usage.refresh"]({ provider: "claude" });
  const weekly = async () => (await viewOf(world, "claude:default")).usage?.weekly?.resetsAt;
  await expect.poll(weekly, { timeout: 20_000 }).toMatch(/T08:00:00/); // the hour of the tool's own report

  // This prompt makes the run report a limit, together with the time at which it ends.
  const limited = (await world.run("claude:default", "[[quota]]")).find(
    (event) => event.type === "rate_limited",
  );
  await world.service.markQuota("claude:default", limited?.resetAt);
  expect((await viewOf(world, "claude:default")).quota).toEqual({ until: limited!.resetAt });
  const news = eventsOf(world, "logins").length;
  // Moves the world's clock by the time left until the reset, so the quota ends at once and no
  // real waiting is needed.
  world.wait(Date.parse(limited!.resetAt!) - Date.now());
  await expect.poll(() => eventsOf(world, "logins").length).toBeGreaterThan(news);
  expect((await viewOf(world, "claude:default")).quota).toBeUndefined();
  expectNothingTold(world);
});

test("a login with a code for another device, and one that is called off", async () => {
  const world = await createWorld();
  world.machine.install("codex");
  // Starts a login and returns once it waits for the user, with the setup event count from before
  // it, which ending() needs.
  const start = async () => {
    const before = eventsOf(world, "setup").length;
    const waits = eventsOf(world, "loginWait").length;
    await world.setup["setup.login"]({ profileId: "codex:default" });
    await expect
      .poll(() => eventsOf(world, "loginWait").length, { timeout: 20_000 })
      .toBe(waits + 1);
    return { before, ...eventsOf(world, "loginWait").at(-1)! };
  };
  // While this login is open, one for another account is refused as busy; after the cancel the
  // same account can start again.
  const first = await start();
  await expect(world.setup["setup.login"]({ profileId: "claude:default" })).rejects.toMatchObject({
    key: "setup.fix.login.busy",
  });
  expect(await step(world, first.item, first.attempt, { action: "cancel" })).toEqual({
    done: true,
  });
  expect(await ending(world, first.before)).toMatchObject({ profileState: "logged_out" });

  const { before, item, attempt } = await start();
  expect(await step(world, item, attempt, { action: "device" })).toEqual({ done: true });
  // The code arrives in a later loginWait event, so it is read again at each poll.
  const shown = () => eventsOf(world, "loginWait").at(-1)?.deviceCode;
  await expect.poll(shown, { timeout: 20_000 }).toMatch(/^\w{4}-\w{5}$/);
  await expect.poll(() => world.opened.at(-1)).toContain("/device");
  await world.submit(world.opened.at(-1)!, { name: shown()!, email: EMAIL });
  expect(await ending(world, before)).toMatchObject({ profileState: "logged_in" });
  expectNothingTold(world);
});
