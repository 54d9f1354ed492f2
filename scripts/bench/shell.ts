/**
 * The window beside the browser that draws it. Opening it should cost little more than that browser
 * showing a static page, and a request little more than the bare binding it travels over; many
 * requests and large files must not hold up the others.
 */
import { spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import path from "node:path";
import { startBrowser } from "@app/shell/browser";
import { createShell } from "@app/shell/create-shell";
import type { Window } from "@app/shell/shell";
import { findBrowser } from "../find-browser.mjs";

/**
 * Odd, so that the median is one start that was really measured: with 9 values, the fifth
 * smallest.
 */
const STARTS = 9;
const TRIPS = 2_000;
const MANY = 5_000;
const LARGE = 25 * 1024 * 1024;
const TEXT = "x".repeat(1_000);

const folder = mkdtempSync(path.join(tmpdir(), "bench-shell-"));
const pages = path.join(folder, "pages");
const bridge = path.join(folder, "bridge.js");
const browser = findBrowser();
if (!browser) throw new Error("No browser was found");

mkdirSync(pages);
writeFileSync(path.join(pages, "index.html"), "<!doctype html><title>Bench</title><h1>Bench</h1>");
// A message names one of the three jobs and its count, and the job's result comes back as a "done"
// request. TEXT is filled in while this file is written and holds nothing that would need escaping
// inside the quotes. "large" keeps sending echoes one by one until the file has arrived; since
// "there" can't turn true before the loop's first check, it returns at least one time.
writeFileSync(
  bridge,
  `const ask = (channel, payload) => shellPort.request(channel, payload);
  const work = {
    async trips(count) {
      const start = performance.now();
      for (let n = 0; n < count; n++) await ask("echo", "${TEXT}");
      return (performance.now() - start) / count;
    },
    async many(count) {
      const start = performance.now();
      await Promise.all(Array.from({ length: count }, () => ask("echo", "${TEXT}")));
      return performance.now() - start;
    },
    async large() {
      const times = [];
      let there = false;
      const start = performance.now();
      const file = ask("file").then((bytes) => { there = true; return [bytes.length, performance.now() - start]; });
      while (!there) {
        const from = performance.now();
        await ask("echo", "${TEXT}");
        times.push(performance.now() - from);
      }
      return [...await file, times];
    },
  };
  shellPort.onMessage(async (name, count) => ask("done", await work[name](count)));`,
);

/**
 * Sorts a copy, so the caller's order stays. An even count gives the upper of the two middle
 * values, an empty list NaN.
 */
const median = (values: readonly number[]) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;

const shell = createShell({ name: "Bench", locale: "en", folder, pages, browser, headless: true });

function open(): Window {
  return shell.createWindow({
    title: "Bench",
    width: 1280,
    height: 820,
    bridge,
    guards: { navigate: () => false },
  });
}

function close(window: Window): Promise<void> {
  return new Promise((resolve) => {
    // Listening comes before destroying, or a "closed" sent at once would be missed.
    window.on("closed", resolve);
    window.destroy();
  });
}

async function windowStart(): Promise<number> {
  const start = performance.now();
  const window = open();
  // Set up before the load begins, so that a quick paint isn't missed. The load isn't awaited: the
  // clock runs until "ready", and closing falls outside it.
  const painted = new Promise<void>((resolve) => window.on("ready", resolve));
  void window.contents.load({ file: path.join(pages, "index.html") });
  await painted;
  const took = performance.now() - start;
  await close(window);
  return took;
}

/** The same browser with a page from a local server, which tells when it has painted. */
async function browserStart(): Promise<number> {
  let painted = () => {};
  // A promise runs its function at once, so "painted" is the real resolver before the server can
  // get a request.
  const seen = new Promise<void>((resolve) => (painted = resolve));
  const server = createServer((request, response) => {
    if (request.url === "/painted") painted();
    response.setHeader("Content-Type", "text/html");
    // "buffered" also delivers paints from before the observer existed. Should the page report
    // twice, the second call changes nothing, as a promise settles once.
    response.end(`<!doctype html><title>Bench</title><h1>Bench</h1><script>
      new PerformanceObserver(() => fetch("/painted")).observe({ type: "paint", buffered: true })</script>`);
  });
  // Port 0 lets the system pick a free one, which can be read only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const profile = path.join(folder, "plain");
  const flags = ["--headless", "--disable-gpu", "--no-first-run", `--user-data-dir=${profile}`];
  // Chromium refuses to run as root with its sandbox on. Windows has no getuid, hence the optional
  // call.
  if (process.getuid?.() === 0) flags.push("--no-sandbox");
  const start = performance.now();
  const plain = spawn(browser!, [...flags, "--window-size=1280,820", address], { stdio: "ignore" });
  await seen;
  const took = performance.now() - start;
  // Each start uses the same profile folder, so this browser must have ended before the next one
  // begins.
  const ended = new Promise((resolve) => plain.on("exit", resolve));
  plain.kill();
  await ended;
  server.close();
  return took;
}

/** A request over the binding alone: no codec, no checks, no frames. */
async function bareTrip(): Promise<number> {
  const running = await startBrowser({
    file: browser!,
    profile: path.join(folder, "bare"),
    headless: true,
    title: "Bench",
    background: "#fff",
    locale: "en",
    width: 1280,
    height: 820,
  });
  const { sessionId } = await running.client.send<{ sessionId: string }>("Target.attachToTarget", {
    targetId: running.pageId,
    flatten: true,
  });
  const session = running.client.session(sessionId);
  // One trip: the page calls "say", this event arrives, and "back" is called in the same context,
  // which resolves the promise that the page's loop awaits. Only then does the next trip begin.
  session.on<{ payload: string; executionContextId: number }>("Runtime.bindingCalled", (call) => {
    void session.send("Runtime.callFunctionOn", {
      functionDeclaration: "function (text) { back(text) }",
      arguments: [{ value: call.payload }],
      executionContextId: call.executionContextId,
    });
  });
  await session.send("Runtime.enable");
  await session.send("Runtime.addBinding", { name: "say" });
  // The page keeps the time itself, so starting the browser and attaching to it don't count. The
  // answer comes when the whole loop is over, as milliseconds for one trip.
  const { result } = await session.send<{ result: { value: number } }>("Runtime.evaluate", {
    expression: `(async () => {
      const start = performance.now();
      for (let n = 0; n < ${TRIPS}; n++)
        await new Promise((resolve) => { globalThis.back = resolve; say("${TEXT}"); });
      return (performance.now() - start) / ${TRIPS};
    })()`,
    awaitPromise: true,
    returnByValue: true,
  });
  await running.end();
  return result.value;
}

await windowStart(); // both keep a profile, which the first start fills
await browserStart();
const starts = { window: [] as number[], browser: [] as number[] };
// Taken in turns, so that a machine growing slower or faster meets both alike.
for (let n = 0; n < STARTS; n++) {
  starts.window.push(await windowStart());
  starts.browser.push(await browserStart());
}
const [ours, plain] = [median(starts.window), median(starts.browser)];
console.log(
  `shell: the window paints after ${(ours / plain).toFixed(2)} times a static page's time (${ours.toFixed(0)} beside ${plain.toFixed(0)} ms; goal at most 1.3)`,
);

const window = open();
const file = new Uint8Array(LARGE);
let done: (value: unknown) => void = () => {};
window.contents.handle(async (channel, payload) => {
  if (channel === "done") done(payload);
  return channel === "file" ? file : payload;
});
await window.contents.load({ file: path.join(pages, "index.html") });
/**
 * Each call replaces "done", so one measurement must end before the next begins. "large" takes no
 * count and ignores the 0.
 */
const measure = (name: string, count = 0) =>
  new Promise<unknown>((resolve) => {
    done = resolve;
    window.contents.send(name, count);
  });

const trips: number[] = [];
const bare: number[] = [];
for (let n = 0; n < 3; n++) {
  trips.push((await measure("trips", TRIPS)) as number);
  bare.push(await bareTrip());
}
const [trip, bareOne] = [median(trips), median(bare)];
console.log(
  `shell: a request takes ${(trip / bareOne).toFixed(2)} times the bare binding's time (${trip.toFixed(2)} beside ${bareOne.toFixed(2)} ms; goal at most 1.5)`,
);

/**
 * Time for one request among many, divided by that of a lone one: 1000 ms for 5000 is 0.2 ms each,
 * and beside a trip of 0.4 ms that prints 0.50.
 */
const many = (await measure("many", MANY)) as number;
console.log(
  `shell: ${MANY} requests at once take ${(many / MANY / trip).toFixed(2)} of asking one after the other (${many.toFixed(0)} ms)`,
);

const [size, took, beside] = (await measure("large")) as [number, number, number[]];
if (size !== LARGE) throw new Error(`${size} bytes arrived`);
console.log(
  `shell: 25 MB reach the page in ${took.toFixed(0)} ms; ${beside.length} requests beside them take ${(median(beside) / trip).toFixed(1)} times as long as alone (${median(beside).toFixed(1)} ms, the longest ${Math.max(...beside).toFixed(0)} ms)`,
);

await close(window);
// The window is closed first, since its browser keeps files in this folder; the retries help where
// some are still held for a moment.
rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
