/*
 * Tests installs from the start to the last event, with consoles that stay open until the test
 * closes them. `world` records the events and console requests, and its `state` decides what the
 * next check will find. The end of an install is handled after `install` has answered, so the
 * tests poll for the last event instead of reading it at once.
 */
import type { ConsoleRequest } from "@app/platform/port";
import type { SetupEvent } from "@app/shared/ipc/events";
import type { SetupCheck } from "@app/shared/ipc/setup";
import { expect, test } from "vitest";
import { lineLog } from "../../headless/agents/testing/fake-run.ts";
import { createInstalls } from "./installs.ts";
import type { InstallsDeps } from "./installs.ts";

/** Installs in consoles that the test closes. */
function world(deps: Partial<InstallsDeps> = {}) {
  const events: SetupEvent[] = [];
  const consoles: {
    readonly request: ConsoleRequest;
    readonly close: (code: number | null) => void;
  }[] = [];
  // Shared with the fakes below and changed by a test midway, to play a program that has appeared
  // since the install began.
  const state = { check: "missing" as SetupCheck["state"], reloads: 0 };
  const installs = createInstalls({
    checks: {
      one: async (item) => ({ item, state: state.check, blocking: true, fixKey: "setup.fix" }),
    },
    emit: (event) => void events.push(event),
    log: lineLog().log,
    system: {
      userProfileDir: () => "C:\\Users\\an",
      wingetPath: () => "C:\\winget.exe",
      reloadPath: async () => {
        state.reloads++;
        // Fails each time, so every finished install here also proves that the check goes on
        // without a reloaded path.
        throw new Error("registry_path_unreadable");
      },
    },
    console: {
      openConsole(request) {
        let close: (code: number | null) => void = () => {};
        // The promise runs its callback at once, so `close` is already the real resolver when it
        // is stored in the next line.
        const exit = new Promise<number | null>((resolve) => (close = resolve));
        consoles.push({ request, close });
        return {
          exit,
          cancel: async () => {
            close(null);
            return "killed";
          },
        };
      },
    },
    messages: (key) => key,
    openDownloadPage: async () => true,
    // Late evening in UTC, so that the time in Vietnam falls on the next day.
    now: () => Date.parse("2026-11-08T20:05:09Z"),
    ...deps,
  });
  const last = () => events.at(-1);
  return { installs, events, consoles, state, last };
}

test("an install runs in one console, and its end is checked", async () => {
  const { installs, consoles, state, last } = world();
  const first = await installs.install("git");
  // The second call gets the attempt that is already running, and no second console opens.
  expect(await installs.install("git")).toEqual(first);
  expect(consoles).toHaveLength(1);
  expect(consoles[0]!.request).toMatchObject({
    exe: "C:\\winget.exe",
    doneLine: "setup.console.done",
    failedLine: "setup.console.failed",
  });
  // Set before the console closes, because the item is checked again once the exit code is there.
  state.check = "ok";
  consoles[0]!.close(0);
  await expect.poll(last).toMatchObject({ phase: "finished", check: { state: "ok" } });
  expect(state.reloads).toBe(1); // what can't be read again must not hide the check
  const at = "2026-11-09T03:05:09+07:00";
  expect(installs.results()).toEqual([{ item: "git", code: 0, missing: false, at }]);
  // The item is released before the "finished" event goes out, so nothing is left to cancel by
  // now.
  expect(await installs.cancel("git")).toBe("not_running");
});

// A named winget code replaces the check's key, while Python has one text for all its failures.
// With code 0 and the item still not there, the check's own key stays.
test.each([
  ["git", 0x8a150107, "setup.install.no_network"],
  ["python", 5, "setup.fix.python.install_failed"],
  ["git", 0, "setup.fix"],
] as const)("%s after exit code %s", async (item, code, fixKey) => {
  const { installs, consoles, last } = world();
  await installs.install(item);
  consoles[0]!.close(code);
  await expect.poll(last).toMatchObject({ phase: "finished", check: { fixKey } });
});

test("an install can be called off, and one that can't start says so", async () => {
  const { installs, last } = world();
  await installs.install("node");
  expect(await installs.cancel("node")).toBe("killed");
  await expect.poll(last).toMatchObject({ phase: "finished" });
  expect(installs.results()).toMatchObject([{ item: "node", missing: true }]);

  const openConsole = () => {
    throw new Error("spawn_refused:powershell_missing");
  };
  // Git fails at the console and `cli_claude` at its page. Git is tried twice: had the first
  // failure left its entry behind, the second call would answer with the old attempt instead of
  // rejecting. `splice(0)` empties the events for the next round.
  const broken = world({ console: { openConsole }, openDownloadPage: async () => false });
  for (const item of ["git", "git", "cli_claude"] as const) {
    await expect(broken.installs.install(item)).rejects.toThrow();
    expect(broken.events.splice(0).map(({ phase }) => phase)).toEqual(["started", "failed"]);
  }
});
