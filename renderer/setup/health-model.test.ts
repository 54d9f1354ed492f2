/*
 * Checks what the setup decides to install and how the health model follows events and answers,
 * above all those that come late or never. `open` gives a loaded model and puts its timers and
 * focus callback into the test's hands. The tests then emit setup events over the fake bridge and
 * read the store, so no real waiting for the watchdog is needed.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import type { SetupCheck, SetupItem } from "@app/shared/ipc/setup";
import { PROVIDERS, type ProviderId } from "@app/shared/runs/run-events";
import { expect, test } from "vitest";
import { createFakeBridge } from "../dev-bridge/fake-bridge.ts";
import type { FakeBridgeSeed } from "../dev-bridge/seed.ts";
import { READY_CHECKS } from "../dev-bridge/worlds/furnished.ts";
import { createHealthModel } from "./health-model.ts";
import { INSTALL_WATCHDOG_MS } from "./install-watchdog.ts";
import { isSetupReady, setupAllItems } from "./setup-facts.ts";

/**
 * Copies each check it changes, so the shared READY_CHECKS stay as they are for the other tests.
 */
const without = (...items: readonly SetupItem[]): readonly SetupCheck[] =>
  READY_CHECKS.map((check) =>
    items.includes(check.item) ? { ...check, state: "missing" } : check,
  );

/**
 * A timer's turn comes after the promise callbacks already queued and those they queue in turn, so
 * work that waits on promises alone has ended by then.
 */
const settle = () => new Promise((done) => setTimeout(done));

/** A model on a computer without Git, whose clock and focus the test holds. */
async function open(seed: FakeBridgeSeed = {}) {
  // Holds the timers still pending: `set` adds and `clear` takes out, so an empty list means that
  // nothing is waiting.
  const timers: { run: () => void; ms: number }[] = [];
  let focus = () => {};
  // The seed comes last, so a test can replace the checks with its own.
  const bridge = createFakeBridge({ checks: without("git"), ...seed });
  const model = createHealthModel(bridge, {
    onFocus: (callback) => {
      focus = callback;
      return () => {};
    },
    timers: {
      // The entry itself serves as the timer's handle, which lets `clear` find it by identity.
      // `push` returns the new length: with one entry there already it gives 2, and timers[1] is
      // the new one.
      set: (run, ms) => timers[timers.push({ run, ms }) - 1],
      clear(timer) {
        if (timer) timers.splice(timers.indexOf(timer as never), 1);
      },
    },
  });
  model.attach();
  await model.load();
  const git = () => model.store.get().checks.find(({ item }) => item === "git")!.state;
  // Wrapped in a function, so that it calls the callback the model handed in last and not the
  // empty one from the start.
  return { bridge, model, timers, git, focus: () => focus() };
}

const found: SetupCheck = { item: "git", state: "ok", blocking: true };
const git = { kind: "setup", item: "git" } as const;

/**
 * Only these two fields are filled; the cast hides that the rest of the profile is absent.
 */
const account = (provider: ProviderId, createdAt = new Date().toISOString()) =>
  ({ provider, createdAt }) as ProfileView;
/** Everybody has these. */
const builtIn = PROVIDERS.map((provider) => account(provider, "1970-01-01T00:00:00.000Z"));
const noTools = ["cli_claude", "cli_codex", "cli_antigravity"] as const;

// The last column is the expected list, in order and joined by spaces. With all three tools gone
// and nothing added, cli_claude is chosen; with a codex account added it is cli_codex instead. One
// missing tool among several asks for nothing, as the others can do the work.
test.each([
  ["nothing is there", without("git", "node", ...noTools), [], "git node cli_claude"],
  ["only Git is missing", without("git"), [], "git"],
  ["one AI can work, and others could be added", without("cli_codex"), [], ""],
  ["the tool of the user's AI is missing", without(...noTools), [account("codex")], "cli_codex"],
] as const)("installs what the user needs when %s", (_case, checks, added, items) => {
  expect(setupAllItems(checks, [...added, ...builtIn]).join(" ")).toBe(items);
  // One usable login is enough to be ready. Only when both are missing does the answer turn to
  // false.
  expect(isSetupReady(without("login_claude"))).toBe(true); // Codex can work
  expect(isSetupReady(without("login_claude", "login_codex"))).toBe(false);
});

test("an install that never tells of its end is looked at, and may still end later", async () => {
  const { bridge, model, timers, git: state } = await open();
  bridge.emit({ ...git, phase: "started", attempt: "a1" });
  expect(model.store.get().running).toEqual(["git"]);
  expect(timers.map(({ ms }) => ms)).toEqual([INSTALL_WATCHDOG_MS]);
  // Takes the timer out of the list, as one that has fired is no longer pending, and then plays
  // its firing.
  timers.pop()!.run();
  await settle();
  // The item is no longer running but marked as stalled, since nobody has told whether it
  // succeeded.
  expect(model.store.get()).toMatchObject({ running: [], stalled: ["git"] });

  bridge.emit({ ...git, phase: "started", attempt: "a2" }); // the user tries again
  expect(model.store.get()).toMatchObject({ running: ["git"], stalled: [] });
  bridge.emit({ ...git, phase: "finished", attempt: "a1" }); // late news of the first try
  // The end belongs to attempt a1 while a2 is running, so it must not end a2.
  expect(model.store.get().running).toEqual(["git"]);
  bridge.emit({ ...git, phase: "finished", attempt: "a2", check: found });
  expect(model.store.get()).toMatchObject({ running: [], stalled: [] });
  expect(state()).toBe("ok");
  // The end of a2 must also clear its watchdog, or it would fire later for an install that is
  // over.
  expect(timers).toEqual([]);
});

test("asks for an AI's login as soon as its tool is there", async () => {
  const tool: SetupCheck = { item: "cli_claude", state: "ok", blocking: false };
  const login: SetupCheck = { item: "login_claude", state: "ok", blocking: false };
  const { bridge, model } = await open({
    checks: without("cli_claude", "login_claude"),
    answers: { "setup.checkItem": () => ({ check: login }) },
  });
  // Only the tool's end is told here. The login's check has to come from the model's own question,
  // which the seed answers through setup.checkItem.
  bridge.emit({ kind: "setup", item: "cli_claude", phase: "finished", check: tool });
  await settle();
  expect(model.store.get().checks).toContainEqual(login);
});

test("a slow answer never takes back what is known since", async () => {
  // Replaced by the resolver of the held request, so the test itself decides when the slow answer
  // arrives.
  let answer = (_checks: readonly SetupCheck[]) => {};
  // Stays false while `open` loads, or that first load would never end.
  let slow = false;
  const {
    bridge,
    model,
    git: state,
  } = await open({
    answers: {
      "setup.check": () =>
        slow
          ? new Promise((done) => (answer = (checks) => done({ checks })))
          : { checks: without("git") },
    },
  });
  // The order is the point: the question goes out, the event says that Git is there, and only then
  // comes the old answer that it is missing. The event must win.
  slow = true;
  const loading = model.load();
  bridge.emit({ ...git, phase: "finished", check: found });
  answer(without("git"));
  await loading;
  expect(state()).toBe("ok");
});

test("one press installs all, stops where something fails, and can be stopped", async () => {
  const { bridge, model } = await open({ setupCancel: "not_running" });
  const running = model.setupAll();
  await settle();
  // Git alone is missing, so the one step is counted as 1 and not as 0.
  expect(model.store.get().setup).toMatchObject({ status: "running", index: 1 });
  await model.cancelInstall("git"); // its end was never told: nobody may wait for it forever
  await running;
  expect(model.store.get().setup).toMatchObject({ status: "stopped", stopped: "git" });

  bridge.failNext("setup.install", "failed", "errors.unknown");
  // Can be awaited straight away, because the refused install ends the run without any event. The
  // runs before and after must be started first and ended from outside.
  await model.setupAll();
  expect(model.store.get()).toMatchObject({
    errorKey: "errors.unknown",
    setup: { status: "stopped", stopped: "git" },
  });

  const again = model.setupAll();
  await settle();
  // Names the attempt now running; the end of another attempt would be passed over and the await
  // below would never finish.
  bridge.emit({ ...git, phase: "finished", attempt: "attempt-2", check: found });
  await again;
  expect(model.store.get().setup).toMatchObject({ status: "done" });
});
