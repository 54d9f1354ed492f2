/**
 * The window's page as people feel it: how soon it shows, how it scrolls, how it takes typing while
 * an AI writes. Each figure is the middle of several tries in one run.
 */
import { readFile } from "node:fs/promises";
import { chromium } from "playwright";
import type { Browser, Page } from "playwright";
import { findBrowser } from "../find-browser.mjs";
import { droppedFrames, FRAME_MS, keyDelay, median, servePages } from "./pages/measure-pages.ts";

const STARTS = 15;
const FRAMES = 300;
const readJson = async (file: string): Promise<unknown> => JSON.parse(await readFile(file, "utf8"));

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
  await page.goto(pages.address(file));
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

/** From each key to the next drawing, while the AI's answer grows. */
async function typing(page: Page): Promise<number> {
  await page.locator("[data-rail-item=posting]").click();
  await page.waitForTimeout(2_000); // until there is much to draw
  return keyDelay(page, page.getByLabel("Tin nhắn"));
}

const answers = {
  "app.brand": { ...((await readJson("brand/brand.json")) as object), logoDataUrl: null },
  "app.locale": { locale: "vi", messages: await readJson("brand/locales/vi.json") },
};
const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined });
const pages = await servePages([
  "renderer/index.html",
  "scripts/bench/pages/bare.html",
  "scripts/bench/pages/load.html",
]);
try {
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
  await page.locator(".list-row").first().waitFor();
  const still = await droppedFrames(page, "main", 0, FRAMES); // what the machine drops by itself
  const scrolling = await droppedFrames(page, "main", 150, FRAMES); // as fast as a hand turns the wheel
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
  await pages.close();
}
