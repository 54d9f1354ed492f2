/*
 * Tests the reading of a tool's output and the life of a login session against fake tools. The
 * `session` helper starts a session with recording ports, and each test then plays the tool by
 * printing, warning or ending it, and looks at the views, opened pages, log lines and exit code.
 * Output is picked up some time after it is printed, so the tests poll for views instead of
 * expecting them at once.
 */
import type { ProviderId } from "@app/shared/runs/run-events";
import { expect, test } from "vitest";
import { lineLog } from "../../headless/agents/testing/fake-run.ts";
import { findDeviceCode, findLoginUrl } from "./login-output.ts";
import { startLoginSession } from "./login-session.ts";
import type { LoginSessionPorts, LoginView } from "./login-session.ts";
import { fakeTools } from "./testing/fake-tool.ts";

/**
 * The word in the query is a marker: the first session test searches the log for it, to prove that
 * the address is never logged.
 */
const URL = "https://sign.in/authorize?state=secret";

test.each([
  ["another page first", `See https://docs.in/help or ${URL}`, URL],
  [
    "colours in the address",
    `\u001b[4mhttps://sign.in/\u001b[1mauthorize?state=secret\u001b[0m`,
    URL,
  ],
  ["capitals", `https://SIGN.in/authorize?state=secret`, URL],
  ["another host that begins the same", "https://sign.in.evil.example/", null],
  ["a name before the host", "https://me@sign.in/ https://sign.in:x@evil.example/", null],
  ["no address", "https:// http://sign.in/", null],
])("finds the sign-in page: %s", (_name, text, url) => {
  expect(findLoginUrl(text, "sign.in")).toBe(url);
});

test("the device code stands behind the address", () => {
  expect(findDeviceCode(`ABCD-1234 ${URL}\n\u001b[94mWXYZ-98765\u001b[0m`)).toBe("WXYZ-98765");
  expect(findDeviceCode(`${URL}\nsoon`)).toBeNull();
  // The id in the address contains `4767-AB12`, which has the shape of a device code, so this
  // fails unless addresses are removed before the search.
  expect(findDeviceCode("https://sign.in/device?id=0965-4767-AB12\nWXYZ-98765")).toBe("WXYZ-98765");
});

/**
 * `more` is spread last and replaces whole ports. The item stays "login_codex" for every provider,
 * so that is the name in the log lines.
 */
function session(provider: ProviderId, more: Partial<LoginSessionPorts> = {}) {
  const { tools, spawn } = fakeTools();
  const views: LoginView[] = [];
  const opened: string[] = [];
  const { lines, log } = lineLog();
  const ports: LoginSessionPorts = {
    spawn,
    // `push` returns the new length, which is at least 1, so this records the address and answers
    // true.
    openPage: async (url) => opened.push(url) > 0,
    onWaiting: (view) => void views.push(view),
    log,
    item: "login_codex",
    toolsOpenPages: true,
    host: "sign.in",
    limits: { scanMs: 5 },
    ...more,
  };
  const request = { exe: "/bin/tool", args: ["login"], cwd: "/", env: {} };
  return { session: startLoginSession(ports, provider, request), tools, views, opened, lines };
}

test("a login in the browser, with its code typed in once", async () => {
  const { session: login, tools, views, opened, lines } = session("claude");
  expect(login.code("early")).toBe(false);
  tools[0]!.warn(`Open ${URL}`); // a line that is not whole yet
  // Waits four times `scanMs`, long enough for an address taken from the unfinished line to show
  // up in `views`.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(views).toEqual([]);
  tools[0]!.warn("\n");
  await expect.poll(() => views).toEqual([{ codeBox: true }]);
  // Claude's mode has the tool open the page and `toolsOpenPages` is true, so the session opens
  // nothing until `reopen` is called.
  expect(opened).toEqual([]);
  expect(await login.reopen()).toBe(true);
  // The refused "early" code didn't use up the session's one code: it came before any view had a
  // code box.
  expect([login.code("c0de"), login.code("again")]).toEqual([true, false]);
  expect(tools[0]!.written).toEqual(["c0de\n"]);
  tools[0]!.end(0);
  expect(await login.exit).toBe(0);
  expect(login.failKey()).toBeNull();
  // Once the session is over there is no page to reopen, and a cancel answers true because the
  // tool is already gone.
  expect([await login.reopen(), await login.cancel()]).toEqual([false, true]);
  expect(lines.join("\n")).not.toMatch(/secret|c0de/);
});

test.each([
  ["Antigravity leaves the page to us", "antigravity", true],
  ["no tool can open one", "codex", false],
] as const)(
  "%s, and the address is offered when it can't be opened",
  async (_name, provider, toolsOpenPages) => {
    // The view is first shown without an address; the refused `openPage` then makes the session
    // show it again with `url`, hence the look at the last view.
    const { tools, views } = session(provider, { toolsOpenPages, openPage: async () => false });
    tools[0]!.print(URL);
    await expect.poll(() => views.at(-1)?.url).toBe(URL);
  },
);

test("Codex starts over with a code for another device", async () => {
  const { session: login, tools, views } = session("codex");
  tools[0]!.print(URL);
  await expect.poll(() => views).toHaveLength(1);
  expect(await login.device()).toBe(true);
  expect(tools[1]!.request.args).toEqual(["login", "--device-auth"]);
  tools[1]!.print(URL);
  tools[1]!.print("ABCD-12345");
  // The first view belongs to the attempt that was replaced, so it is skipped. The new one has no
  // `url` because the fake page opened.
  await expect.poll(() => views.slice(1)).toEqual([{ codeBox: false, deviceCode: "ABCD-12345" }]);
  expect(await login.device()).toBe(false);
  tools[1]!.end(0);
  expect(await login.exit).toBe(0);
});

test.each([
  ["no address in time", { urlWaitMs: 10 }, null, "setup.fix.login.no_url"],
  ["nobody signs in", { browserMs: 50 }, URL, "setup.fix.login.timeout"],
])("a login that leads nowhere is ended: %s", async (_name, limits, printed, failKey) => {
  // `limits` replaces the helper's whole object, so `scanMs` has to be given again beside the
  // limit under test.
  const { session: login, tools } = session("codex", { limits: { scanMs: 5, ...limits } });
  if (printed !== null) tools[0]!.print(printed);
  expect(await login.exit).toBeNull();
  expect(login.failKey()).toBe(failKey);
});

test("a tool that can't be ended keeps its login until it goes by itself", async () => {
  const { session: login, tools, lines } = session("codex");
  tools[0]!.mortal = false;
  expect(await login.cancel()).toBe(false);
  expect(lines).toEqual(["setup_login_kill_failed login_codex Error"]);
  tools[0]!.end(1);
  // A failed cancel leaves the session open, so the tool's own exit code still settles it.
  expect(await login.exit).toBe(1);
  expect(login.failKey()).toBeNull(); // the user called it off
  expect(await login.cancel()).toBe(true);
});
