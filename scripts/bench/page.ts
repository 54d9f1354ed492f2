/**
 * The window's page as people feel it: how soon it shows, how it scrolls, how it takes typing while
 * an AI writes. Each figure is the middle of several tries in one run.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import path from "node:path";
import { chromium } from "playwright";
import type { Browser, Page } from "playwright";
import { createBuilder } from "vite";
import { findBrowser } from "../find-browser.mjs";

const STARTS = 15;
const FRAMES = 300;
const FRAME_MS = 1_000 / 60;
const TYPES: Readonly<Record<string, string>> = {
  ".html": "text/html",
  ".js": "text/javascript",
  ".css": "text/css",
  ".woff2": "font/woff2",
};

const readJson = async (file: string): Promise<unknown> => JSON.parse(await readFile(file, "utf8"));

const median = (values: readonly number[]) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!;

async function buildPages(folder: string): Promise<void> {
  process.env.NODE_ENV = "production"; // the view library's own checks cost time
  const pages = [
    "renderer/index.html",
    "scripts/bench/pages/bare.html",
    "scripts/bench/pages/load.html",
  ];
  const builder = await createBuilder({
    logLevel: "error",
    root: ".",
    environments: {
      client: { build: { outDir: folder, rolldownOptions: { input: pages } } },
    },
  });
  await builder.build(builder.environments.client!);
}

const server = createServer((request, response) => {
  const name = request.url ?? "/";
  readFile(path.join(folder, name)).then(
    (body) => response.writeHead(200, { "content-type": TYPES[path.extname(name)] }).end(body),
    () => response.writeHead(404).end(),
  );
});

/** A new window each time: nothing is left from the page before. */
async function open(browser: Browser, file: string): Promise<Page> {
  const context = await browser.newContext({ viewport: { width: 1280, height: 820 } });
  const page = await context.newPage();
  await page.addInitScript((known: Readonly<Record<string, unknown>>) => {
    const invoke = async (channel: string) =>
      channel in known
        ? { ok: true, data: known[channel] }
        : { ok: false, error: { code: "not_implemented" } };
    Object.assign(window, { orra: { contractVersion: 1, onEvent: () => () => {}, invoke } });
  }, answers);
  await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/${file}`);
  return page;
}

/** From the start of the page to the first thing drawn on it. */
async function firstRender(browser: Browser, file: string): Promise<number> {
  const page = await open(browser, file);
  const painted = await page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        new PerformanceObserver((list) => {
          for (const entry of list.getEntriesByName("first-contentful-paint"))
            resolve(entry.startTime);
        }).observe({ type: "paint", buffered: true });
      }),
  );
  await page.context().close();
  return painted;
}

/** How many frames are missed while the list moves by so many pixels a frame. */
async function droppedFrames(page: Page, step: number): Promise<number> {
  await page.locator(".list-row").first().waitFor();
  return page.evaluate(
    async ({ frames, pixels, frameMs }) => {
      const area = document.querySelector("main")!;
      const nextFrame = () => new Promise<number>(requestAnimationFrame);
      for (let n = 0; n < 30; n += 1) await nextFrame(); // the first drawing is not scrolling
      let last = await nextFrame();
      let dropped = 0;
      for (let n = 0; n < frames; n += 1) {
        area.scrollTop += pixels;
        const now = await nextFrame();
        dropped += Math.max(0, Math.round((now - last) / frameMs) - 1);
        last = now;
      }
      return dropped;
    },
    { frames: FRAMES, pixels: step, frameMs: FRAME_MS },
  );
}

/** From each key to the next drawing, while the AI's answer grows. */
async function typing(page: Page): Promise<number> {
  await page.locator("[data-rail-item=posting]").click();
  const field = page.getByLabel("Tin nhắn");
  await field.focus();
  await page.waitForTimeout(2_000); // until there is much to draw
  await field.evaluate((element) => {
    const delays: number[] = [];
    Object.assign(window, { delays });
    element.addEventListener("input", (event) => {
      requestAnimationFrame(() => {
        const channel = new MessageChannel(); // its message comes after the drawing
        channel.port1.addEventListener("message", () => {
          delays.push(performance.now() - event.timeStamp);
          channel.port1.close();
        });
        channel.port1.start();
        channel.port2.postMessage(0);
      });
    });
  });
  await page.keyboard.type("Thêm giúp mình dòng giao trong ngày ở nội thành nhé", { delay: 40 });
  return median(await page.evaluate(() => (window as unknown as { delays: number[] }).delays));
}

const folder = await mkdtemp(path.join(tmpdir(), "bench-page-"));
const answers = {
  "app.brand": { ...((await readJson("brand/brand.json")) as object), logoDataUrl: null },
  "app.locale": { locale: "vi", messages: await readJson("brand/locales/vi.json") },
};
const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined });
try {
  await buildPages(folder);
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  const bare: number[] = [];
  const frame: number[] = [];
  for (let n = 0; n < STARTS; n += 1) {
    bare.push(await firstRender(browser, "scripts/bench/pages/bare.html"));
    frame.push(await firstRender(browser, "renderer/index.html"));
  }
  const [own, plain] = [median(frame), median(bare)];
  console.log(
    `page: the frame shows after ${(own / plain).toFixed(2)} times a bare page's time ` +
      `(${own.toFixed(0)} beside ${plain.toFixed(0)} ms; goal at most 2)`,
  );

  const page = await open(browser, "scripts/bench/pages/load.html");
  const still = await droppedFrames(page, 0); // what the machine drops by itself
  const scrolling = await droppedFrames(page, 150); // as fast as a hand turns the wheel
  console.log(
    `page: 5,000 rows scroll with ${scrolling} of ${FRAMES} frames dropped ` +
      `(${still} while they stand still; goal: no more than that)`,
  );
  const delay = await typing(page);
  console.log(
    `page: a key shows after ${(delay / FRAME_MS).toFixed(2)} frames while 200 events a second arrive ` +
      `(${delay.toFixed(1)} ms; goal under 1)`,
  );
} finally {
  await browser.close();
  server.close();
  await rm(folder, { recursive: true, force: true });
}
