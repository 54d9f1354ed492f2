/**
 * The whole program beside the browser that draws it: from its start until the user sees something.
 * Until then it reads the brand, takes the data folder and builds every service.
 */
import { spawn } from "node:child_process";
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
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

const STARTS = 9;

const root = process.cwd();
const { prepare } = (await import(
  /* @vite-ignore */ pathToFileURL(path.join(root, "scripts/prepare.mjs")).href
)) as typeof Preparation;
await prepare();

const browser = findBrowser();
if (!browser) throw new Error("No browser was found");

let painted = () => {};
const server = createServer((request, response) => {
  if (request.url === "/painted") painted();
  response.setHeader("Content-Type", "text/html");
  response.end(`<!doctype html><title>Bench</title><h1>Bench</h1><script>${script}</script>`);
});
await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
/** The program's page may reach nobody, but it may show pictures of this computer's servers. */
const script = `new PerformanceObserver((list) => {
  if (list.getEntriesByName("first-contentful-paint").length) new Image().src = "${address}/painted";
}).observe({ type: "paint", buffered: true });`;

// The program as it is built, with a page that tells when it has painted.
const folder = mkdtempSync(path.join(tmpdir(), "bench-app-"));
const home = path.join(folder, "home");
const pages = path.join(folder, "dist", "renderer");
mkdirSync(home);
cpSync(path.join(root, "dist"), path.join(folder, "dist"), { recursive: true });
for (const name of ["approval", "brand", "node_modules", "package.json", "team", "templates"])
  symlinkSync(path.join(root, name), path.join(folder, name));
const html = readFileSync(path.join(pages, "index.html"), "utf8");
writeFileSync(path.join(pages, "painted.js"), script);
writeFileSync(
  path.join(pages, "index.html"),
  html.replace("</head>", '<script src="./painted.js"></script></head>'),
);

/** From the start of a program until its page has painted. */
async function start(command: string, args: readonly string[]): Promise<number> {
  const seen = new Promise<void>((resolve) => (painted = resolve));
  const begun = performance.now();
  const env = { ...process.env, HOME: home, WORKBENCH_HEADLESS: "1" };
  const program = spawn(command, args, { stdio: "ignore", env });
  await seen;
  const took = performance.now() - begun;
  const ended = new Promise((resolve) => program.on("exit", resolve));
  program.kill();
  await ended;
  return took;
}

const ours = () => start(process.execPath, [path.join(folder, "dist/main/main.js")]);
const flags = ["--headless", "--disable-gpu", "--no-first-run", "--window-size=1280,820"];
if (process.getuid?.() === 0) flags.push("--no-sandbox");
const plain = () => start(browser, [...flags, `--user-data-dir=${folder}/plain`, address]);

const median = (values: readonly number[]) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;

await ours(); // both keep a profile, which the first start fills
await plain();
const [program, page]: [number[], number[]] = [[], []];
for (let n = 0; n < STARTS; n++) {
  program.push(await ours());
  page.push(await plain());
}
console.log(
  `app: the program paints after ${(median(program) / median(page)).toFixed(2)} times a static page's time (${median(program).toFixed(0)} beside ${median(page).toFixed(0)} ms)`,
);
server.close();
server.closeAllConnections();
rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
