/*
 * Runs the setup checks against made-up programs, and tests the install plan and the exit-code
 * reasons directly. The check tests go through `checksOver`, which fills in a whole set of
 * dependencies and lets a test replace the one it is about. Tools are played by `FakeTool`, whose
 * output and exit code come from a small table keyed by program name. Expectations are mostly
 * partial matches, so a case names just the fields it cares about.
 */
import type { PythonCandidate } from "@app/platform/port";
import { AdapterRefusal } from "@app/shared/runs/adapter";
import { expect, test } from "vitest";
import { lineLog } from "../../headless/agents/testing/fake-run.ts";
import { createChecks } from "./checks.ts";
import type { ChecksDeps } from "./checks.ts";
import { installFixKey, installReason } from "./install-reason.ts";
import { planInstall } from "./install-plan.ts";
import type { LoginRow } from "./login-ports.ts";
import { FakeTool, fakeTools } from "./testing/fake-tool.ts";

/** What a program prints; "!" puts it on standard error, a number alone is its exit code. */
type Programs = Readonly<Record<string, string | number>>;

/**
 * Builds the checks over a Windows machine that has just the given programs. `deps` is spread last
 * and replaces whole entries, so a test that overrides `system` or `platform` must supply all of
 * its members.
 */
function checksOver(programs: Programs, deps: Partial<ChecksDeps> = {}) {
  // Every key that starts with "python" becomes a candidate, in the order written, so a case can
  // list several Pythons side by side.
  const pythons = Object.keys(programs).filter((name) => name.startsWith("python"));
  return createChecks({
    platform: {
      os: "win",
      resolveCli: (id) => (id in programs ? id : null),
      pythonCandidates: () => pythons.map((exe): PythonCandidate => ({ exe, args: ["-3"] })),
      spawn: (request) => {
        const tool = new FakeTool(request);
        // Keyed by the same name that `resolveCli` or `pythonCandidates` gave out, so the entry is
        // there for any program found that way.
        const told = programs[request.exe]!;
        if (typeof told === "number") tool.end(told);
        else {
          if (told.startsWith("!")) tool.warn(told.slice(1));
          else tool.print(told);
          tool.end(0);
        }
        return tool.handle;
      },
    },
    system: { windowsVersion: () => "10.0.22631", userProfileDir: () => "C:\\Users\\an" },
    workspaceDir: async () => "C:\\Users\\an\\work",
    // Exactly the minimum of 2 GiB, 2,147,483,648 bytes, which passes because the limit itself is
    // allowed.
    freeBytes: async () => 2 ** 31,
    authStatus: async () => ({ state: "logged_in" }),
    providerLogins: async () => [],
    hasKeyProfile: async () => false,
    log: lineLog().log,
    ...deps,
  });
}

// Build 17763 is the oldest accepted for major version 10, and 17134 falls below it. A higher
// major passes whatever its build, so 11.0.0 is fine with build 0. Text without three numbers is
// an error, not an old Windows.
test.each([
  ["10.0.17763", { state: "ok", version: "10.0.17763" }],
  ["10.0.17134", { state: "outdated", fixKey: "setup.fix.windows.outdated" }],
  ["11.0.0", { state: "ok" }],
  ["", { state: "error", fixKey: "setup.fix.windows.error" }],
])("Windows %s", async (version, expected) => {
  const system = { windowsVersion: () => version, userProfileDir: () => "C:\\Users\\an" };
  const check = await checksOver({}, { system }).one("windows");
  expect(check).toMatchObject({ item: "windows", blocking: true, ...expected });
});

test("another system is not asked for its Windows", async () => {
  const { spawn } = fakeTools();
  const platform = {
    os: "mac",
    resolveCli: () => null,
    pythonCandidates: () => [],
    spawn,
  } as const;
  // Read as a Windows version, major 6 would be outdated; the answer is "ok" because the system is
  // asked about before the number is judged.
  const system = { windowsVersion: () => "6.1.0-18", userProfileDir: () => "/home/an" };
  expect((await checksOver({}, { platform, system }).one("windows")).state).toBe("ok");
});

// One folder has a letter outside ASCII, the other a space; either is enough for the warning.
test.each(["C:\\Users\\Ân", "C:\\Users\\an nguyen"])(
  "a user folder that tools trip over: %s",
  async (folder) => {
    const system = { windowsVersion: () => "", userProfileDir: () => folder };
    // The key ends in "warn" although the state is "error": the check brings its own key, which
    // wins over the one derived from the state.
    expect(await checksOver({}, { system }).one("user_folder")).toEqual({
      item: "user_folder",
      state: "error",
      blocking: false,
      fixKey: "setup.fix.user_folder.warn",
    });
  },
);

// Covers what the tools may answer: text around the version, a failing exit code, and no program
// at all. Of two Pythons 3.12 must win over 3.9.1, though as plain text it would sort first, and
// it is read from standard error. A Python that exits with 9 doesn't hide the older one that
// answered.
test.each<[string, Programs, string, object]>([
  [
    "a version among words",
    { git: "git version 2.45.1.windows.1" },
    "git",
    { state: "ok", version: "2.45.1" },
  ],
  ["a tool that fails", { git: 1 }, "git", { state: "error", fixKey: "setup.fix.git.error" }],
  [
    "no tool",
    {},
    "cli_codex",
    { state: "missing", fixKey: "setup.fix.cli.missing", blocking: false },
  ],
  ["an old runtime", { node: "v22.11.0" }, "node", { state: "outdated", version: "22.11.0" }],
  ["a new runtime", { node: "v24.0.1" }, "node", { state: "ok", version: "24.0.1" }],
  [
    "the newer Python",
    { python1: "Python 3.9.1", python2: "!Python 3.12" },
    "python",
    { state: "ok", version: "3.12", optional: true },
  ],
  [
    "only old Pythons",
    { python1: "Python 3.8", python2: "Python 3.9.2", python3: 9 },
    "python",
    { state: "outdated", version: "3.9.2" },
  ],
  ["a Python that does not start", { python: 9 }, "python", { state: "error" }],
  ["no Python", {}, "python", { state: "missing" }],
])("%s", async (_name, programs, item, expected) => {
  // The table types its items as plain strings; the cast only satisfies the parameter type and has
  // no effect at run time.
  expect(await checksOver(programs).one(item as "git")).toMatchObject(expected);
});

const row = (state: LoginRow["state"], failed = false): LoginRow => ({
  profileId: "codex:a",
  inUse: false,
  state,
  failed,
  ...(failed && { errorName: "TypeError" }),
});

// One login is enough for "ok". A failed row beside a logged-out one still counts as missing; with
// nothing but a failed row the result is an error.
test.each([
  ["one of several", [row("logged_out"), row("logged_in")], { state: "ok" }],
  ["none", [], { state: "missing", fixKey: "setup.fix.login.missing" }],
  ["logged out, one unknown", [row("unknown", true), row("logged_out")], { state: "missing" }],
  ["all failed", [row("unknown", true)], { state: "error", fixKey: "setup.fix.login.error" }],
])("accounts of a provider: %s", async (_name, rows, expected) => {
  const checks = checksOver({ codex: "1" }, { providerLogins: async () => rows });
  expect(await checks.one("login_codex")).toMatchObject(expected);
});

test("a Google plan waits for its notice to be read", async () => {
  // The refusal has to be understood inside the login check: had it reached the catch in `one`,
  // the state would be "error" instead of "missing".
  const authStatus = () => Promise.reject(new AdapterRefusal("unknown", "google_notice_required"));
  expect(await checksOver({ agy: "1" }, { authStatus }).one("login_antigravity")).toMatchObject({
    state: "missing",
    fixKey: "setup.fix.login.google_notice",
    action: "accounts",
  });
});

// The results keep the order of the items, so index 2 is the disk. Its key ends in "error", from
// the caught failure, and not in "low", which means too little space was measured.
test("one check that fails leaves the others standing", async () => {
  const checks = await checksOver({}, { freeBytes: () => Promise.reject(new Error("gone")) }).all();
  expect(checks).toHaveLength(12);
  expect(checks[2]).toMatchObject({ state: "error", fixKey: "setup.fix.disk.error" });
});

// The same code can arrive signed: 0x8a150107 less 2 ** 32 is -1978334969 and must give the same
// reason. Zero and null give no reason, and a code without a name keeps its number in the reason
// but shares one text.
test.each([
  [0, null, null],
  [null, null, null],
  [0x8a150107, "no_network", "setup.install.no_network"],
  [0x8a150107 - 2 ** 32, "no_network", "setup.install.no_network"],
  [0x80070005, "denied", "setup.install.denied"],
  [5, "exit_5", "setup.install.exit_other"],
] as const)("winget's exit code %s", (code, reason, fixKey) => {
  expect(installReason(code)).toBe(reason);
  if (reason !== null) expect(installFixKey(reason)).toBe(fixKey);
});

// A command needs both winget and a known package: git without winget gets a page, and so does
// `cli_claude` even with winget. The command shown has the program's file name without its folder.
test("what can't be installed and checked here is offered as a page", () => {
  const winget = "C:\\Users\\an\\winget.exe";
  expect(planInstall("git", winget)).toMatchObject({
    method: "command",
    display:
      "winget.exe install --id Git.Git -e --accept-package-agreements --accept-source-agreements",
  });
  expect(planInstall("git", null).method).toBe("download_page");
  expect(planInstall("cli_claude", winget).method).toBe("download_page");
});
