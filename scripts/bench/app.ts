/**
 * The whole program beside the browser that draws it: from its start until the user sees something.
 * Until then it reads the brand, takes the data folder and builds every service.
 */
import { spawn } from "node:child_process";
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import path from "node:path";
import { pathToFileURL } from "node:url";
import { findBrowser } from "../find-browser.mjs";
import type * as Preparation from "../prepare.mjs";

/**
 * An odd count, so the median is a real value: index floor(9 / 2) = 4, the fifth of nine sorted
 * times.
 */
const STARTS = 9;
/**
 * The page's script stores its paint time under this key and the summary reads it back, so both
 * must use the same name.
 */
const PAINTED = "painted";

const root = process.cwd();
const { prepare } = (await import(
  /* @vite-ignore */ pathToFileURL(path.join(root, "scripts/prepare.mjs")).href
)) as typeof Preparation;
await prepare();

const browser = findBrowser();
if (!browser) throw new Error("No browser was found");

type Times = Readonly<Record<string, number>>;
/**
 * Each start puts its own resolver here and the server calls whichever is current, so two starts
 * must not overlap.
 */
let painted = (_times: Times) => {};
/**
 * The handler reads `address` and `script`, which are set further down. That works because no page
 * is opened before both exist.
 */
const server = createServer((request, response) => {
  const { pathname, searchParams } = new URL(request.url ?? "/", address);
  // The report comes in as the query of an image request. The HTML sent back is no picture, but by
  // then the times have been read.
  if (pathname === "/painted") painted(JSON.parse(searchParams.get("times") ?? "{}") as Times);
  response.setHeader("Content-Type", "text/html");
  response.end(`<!doctype html><title>Bench</title><h1>Bench</h1><script>${script}</script>`);
});
// Port 0 lets the system pick a free port, so the address can be built only once the server
// listens.
await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
/**
 * The program's page may reach nobody, but it may show pictures of this computer's servers. It sets its
 * language when it has its first answers.
 */
const script = `const times = { "page asked for": performance.timeOrigin };
const now = () => performance.timeOrigin + performance.now();
addEventListener("DOMContentLoaded", () => (times["its scripts run"] = now()));
new MutationObserver(() => (times["its first answers"] = now()))
  .observe(document.documentElement, { attributeFilter: ["lang"] });
new PerformanceObserver((list) => {
  const [paint] = list.getEntriesByName("first-contentful-paint");
  if (!paint) return;
  times["${PAINTED}"] = performance.timeOrigin + paint.startTime;
  new Image().src = "${address}/painted?times=" + encodeURIComponent(JSON.stringify(times));
}).observe({ type: "paint", buffered: true });`;

// The program as it is built, with a page that tells when it has painted.
const folder = mkdtempSync(path.join(tmpdir(), "bench-app-"));
const home = path.join(folder, "home");
const pages = path.join(folder, "dist", "renderer");
mkdirSync(home);
// A real copy, since index.html is changed below; what the program needs beside dist is only
// linked.
cpSync(path.join(root, "dist"), path.join(folder, "dist"), { recursive: true });
for (const name of ["approval", "brand", "node_modules", "package.json", "team", "templates"])
  symlinkSync(path.join(root, name), path.join(folder, name));
const html = readFileSync(path.join(pages, "index.html"), "utf8");
writeFileSync(path.join(pages, "painted.js"), script);
writeFileSync(
  path.join(pages, "index.html"),
  html.replace("</head>", '<script src="./painted.js"></script></head>'),
);

/** What happened when, in milliseconds from the start of a program until its page has painted. */
async function start(command: string, args: readonly string[]): Promise<Times> {
  // The resolver must be in place before the program is spawned, or an early report would go to
  // the previous start.
  const seen = new Promise<Times>((resolve) => (painted = resolve));
  // Time origin plus now gives wall-clock milliseconds with fractions, the scale the page reports
  // in, so times from two processes can be subtracted.
  const begun = performance.timeOrigin + performance.now();
  const env = { ...process.env, HOME: home, LOCALAPPDATA: home, WORKBENCH_HEADLESS: "1" };
  const program = spawn(command, args, { stdio: "ignore", env });
  const times = Object.entries(await seen);
  // Listening for the exit before the kill means it cannot be missed. The next start uses the same
  // profile, so this one must be gone first.
  const ended = new Promise((resolve) => program.on("exit", resolve));
  program.kill();
  await ended;
  // A program begun at 1,000 whose page painted at 1,450 gives 450.
  return Object.fromEntries(times.map(([step, time]) => [step, time - begun]));
}

async function ours(): Promise<Times> {
  const begun = Date.now();
  const times = await start(process.execPath, [path.join(folder, "dist/main/main.js")]);
  // The log exists only after a first start, so it is searched for then and its path kept for
  // later calls.
  logFile ??= readdirSync(home, { recursive: true, encoding: "utf8" }).find(
    (name) => path.basename(name) === "app.log",
  );
  const lines = readFileSync(path.join(home, logFile ?? "app.log"), "utf8").split("\n");
  // Every start shares one home, so the log can hold earlier starts too; the last entry belongs to
  // this one.
  const first = lines.findLast((line) => line.includes('"app_start"')) ?? "{}";
  const { t } = JSON.parse(first) as { readonly t: string };
  return { "data folder taken": Date.parse(t) - begun, ...times };
}
let logFile: string | undefined;
const flags = ["--headless", "--disable-gpu", "--no-first-run", "--window-size=1280,820"];
// Chromium refuses to run its sandbox as root. Windows has no getuid, hence the optional call.
if (process.getuid?.() === 0) flags.push("--no-sandbox");
const plain = () => start(browser, [...flags, `--user-data-dir=${folder}/plain`, address]);

const median = (values: readonly number[]) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;

await ours(); // both keep a profile, which the first start fills
await plain();
const [program, page]: [Times[], Times[]] = [[], []];
// The two take turns, so a machine that slows down midway burdens both alike.
for (let n = 0; n < STARTS; n++) {
  program.push(await ours());
  page.push(await plain());
}
const steps = Object.keys(program[0] ?? {});
/**
 * Each step gets its own median, so the printed steps may stem from different starts. A step
 * missing from a run counts as 0.
 */
const at = (runs: readonly Times[], step: string) => median(runs.map((run) => run[step] ?? 0));
const [own, other] = [at(program, PAINTED), at(page, PAINTED)];
console.log(
  `app: the program paints after ${(own / other).toFixed(2)} times a static page's time (${own.toFixed(0)} beside ${other.toFixed(0)} ms)`,
);
console.log(`     ${steps.map((step) => `${step} ${at(program, step).toFixed(0)}`).join(", ")} ms`);
server.close();
// Connections that browsers kept open would otherwise hold the process back from ending.
server.closeAllConnections();
rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
