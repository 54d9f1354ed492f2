/*
 * Tests a window together with its real browser: painting, messages in both directions, what
 * frames and links may not do, and how it recovers when processes die or never answer. openWindow
 * notes each window in a shared list, and the hook after each test destroys them and waits until
 * they are closed, so that no window lives on into the next test. Tests that speak with the page
 * call talk before they load it, because the page sends its first request while it loads.
 */
import { readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { startBrowser } from "@app/shell/browser";
import { afterEach, expect, test } from "vitest";
import type { Shell, Window } from "@app/shell/shell";
import { content, newFolder, page, talk, testShell, workersIn } from "./desk.ts";

let open: Window[] = [];

afterEach(async () => {
  // Windows already destroyed are left out, as their event is past and waiting for it would never
  // end. The others get their listeners before destroy() is called.
  const closed = open
    .filter((window) => !window.destroyed())
    .map((window) => happens(window, "closed"));
  for (const window of open) window.destroy();
  await Promise.all(closed);
  open = [];
});

function openWindow(shell: Shell): Window {
  const window = shell.createWindow({ ...content, title: "Test", width: 800, height: 600 });
  open.push(window);
  return window;
}

function happens(window: Window, event: "ready" | "closed"): Promise<void> {
  return new Promise((resolve) => window.on(event, resolve));
}

test("a window paints its page, which asks, is refused and hears", async () => {
  const window = openWindow(testShell());
  const painted = happens(window, "ready");
  const { next, run } = talk(window.contents);
  const started = next("started");
  await window.contents.load(page);
  await painted;
  // The page reports typeof shellPort, so "undefined" means that its scripts see no such global.
  expect(await started, "the port is out of the page's reach").toEqual({ port: "undefined" });
  expect(window.contentSize()).toEqual({ width: 800, height: 600 });

  // Plain JSON would lose most of this: it drops the key none, turns [undefined, null] into [null,
  // null] and makes an ordinary object of the bytes. toStrictEqual below also tells an undefined
  // key from a missing one.
  const payload = {
    text: "Bếp Mây 🥮",
    none: undefined,
    list: [undefined, null],
    bytes: new Uint8Array([0, 255]),
  };
  // The page answers every channel but "run" with "heard" and what it got, so one message tests
  // both directions.
  const heard = next("heard");
  window.contents.send("news", payload);
  const back = await heard;
  expect(back).toStrictEqual({ channel: "news", payload });
  expect(await run(`app.request("refuse").catch((error) => error.message)`)).toBe("not today");
  expect(await run("Notification.requestPermission()"), "notices are the program's").toBe("denied");
});

test("frames within the page are not heard, and lead nowhere", async () => {
  const window = openWindow(testShell());
  const { asked, run } = talk(window.contents);
  await window.contents.load(page);
  // Every way a document within the page could find the line to the main process.
  const found = await run(`new Promise((resolve) => {
    const frame = document.createElement("iframe");
    frame.srcdoc = "<p>foreign";
    frame.onload = () => {
      const names = Object.getOwnPropertyNames(frame.contentWindow).filter((name) => /^_|^app$/.test(name));
      for (const name of names)
        try { frame.contentWindow[name]('[[1,"stolen",null]]'); } catch {}
      resolve(names);
    };
    document.body.append(frame);
  })`);
  // The frame looks for globals that are called app or begin with an underscore and tries to send
  // "stolen" through each. An empty list means that it found none.
  expect(found).toEqual([]);
  // The closing 0 gives run a plain value to answer with, whatever becomes of the navigation.
  await run(`location.href = "https://elsewhere.invalid/"; 0`);
  await run(`location.href = "data:text/html,gone"; 0`);
  expect(await run("location.pathname")).toBe("/index.html");
  expect(asked.map((one) => one.channel)).not.toContain("stolen");
});

test("a crashed page comes back, and so does a window whose browser was killed", async () => {
  const folder = newFolder();
  const window = openWindow(testShell({ folder }));
  const { next, run } = talk(window.contents);
  await window.contents.load(page);

  // Kills the process, waits for "gone" and reloads. Both listeners are set before the step that
  // sets off their event. The sum at the end shows that the new page takes messages again, not
  // only that it started.
  async function comesBackAfterKilling(pid: number): Promise<string> {
    const gone = new Promise<string>((resolve) => window.contents.on("gone", resolve));
    process.kill(pid, "SIGKILL");
    const reason = await gone;
    expect(window.contents.crashed()).toBe(true);
    const started = next("started");
    window.contents.reload();
    await started;
    expect(await run("1 + 1")).toBe(2);
    return reason;
  }

  // Of the browser's many processes, the page's is the one that a heavy page makes heavy.
  await run("globalThis.ballast = new Uint8Array(300_000_000).fill(1); 0");
  const renderers = workersIn(folder).filter((worker) => worker.type === "renderer");
  // fill(1) has written to every byte, so the 300 MB really are in memory and put the page's
  // process first in this falling order.
  const [heaviest] = renderers.toSorted((a, b) => memory(b.pid) - memory(a.pid));
  expect(await comesBackAfterKilling(heaviest!.pid)).toBe("crashed");
  // Looked up only now, after the first recovery, so that the id belongs to a browser that is
  // running.
  const browser = workersIn(folder).find((worker) => worker.type === "main");
  expect(await comesBackAfterKilling(browser!.pid)).toBe("ended");
});

test("a window that can't be drawn says so each time that it is tried", async () => {
  const { contents } = openWindow(testShell({ browser: "/bin/false" }));
  // A promise settles only once, so each try needs a new one, made before the try begins.
  const gone = () => new Promise<string>((resolve) => contents.on("gone", resolve));
  const first = gone();
  void contents.load(page);
  expect(await first).toBe("launch-failed");
  const second = gone();
  contents.reload();
  expect(await second).toBe("launch-failed");
});

test("a browser that must not be steered, and so never answers, is started only once", async () => {
  const folder = newFolder();
  const [file, starts] = [path.join(folder, "browser"), path.join(folder, "starts")];
  // The script notes each start and then never answers. exec puts sleep in the shell's place under
  // the same process id, so ending that process leaves no sleep behind, and 60 seconds far outlast
  // the limit of 1,000 ms.
  writeFileSync(file, `#!/bin/sh\necho once >> '${starts}'\nexec sleep 60\n`, { mode: 0o755 });
  const look = { title: "Test", background: "#fff", locale: "en", width: 800, height: 600 };
  const silent = startBrowser({ ...look, file, profile: folder, headless: true }, 1_000);
  await expect(silent).rejects.toThrow("has ended");
  // A second try would have left "once\nonce\n".
  expect(readFileSync(starts, "utf8")).toBe("once\n");
});

/**
 * The second field of statm is the resident memory in pages, which is enough for comparing
 * processes. It exists only on Linux.
 */
function memory(pid: number): number {
  return Number(readFileSync(`/proc/${pid}/statm`, "utf8").split(" ")[1]);
}
