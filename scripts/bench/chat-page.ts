/** A very long chat as people feel it: opening it, reading back in it, writing while the AI works. */
import { chromium } from "playwright";
import type { Page } from "playwright";
import { findBrowser } from "../find-browser.mjs";
import { droppedFrames, FRAME_MS, keyDelay, servePages } from "./pages/measure-pages.ts";

const FRAMES = 300;
const AREA = "[data-chat-scroll]";

/** The longest that the page stands still while a chat opens. */
const longestFrame = (page: Page, opener: string) =>
  page.evaluate(async (name) => {
    // Resolves with the frame's own timestamp, so the difference between two of them is how long a
    // frame lasted.
    const nextFrame = () => new Promise<number>(requestAnimationFrame);
    for (let n = 0; n < 30; n += 1) await nextFrame();
    // The answer already on screen is remembered by element, so that it is not mistaken for the
    // new chat's.
    const before = document.querySelector(".answer");
    const buttons = [...document.querySelectorAll("button")];
    let last = await nextFrame();
    buttons.find(({ textContent }) => textContent === name)!.click();
    let longest = 0;
    // Ends after about thirty frames in a row with a new answer in place, so late drawing work is
    // still counted. Frames at 100, 116 and 200 ms give a longest of 84.
    for (let quiet = 0, frames = 0; quiet < 30; quiet += 1, frames += 1) {
      if (frames > 1_000) throw new Error(`${name}: nothing has come`);
      const now = await nextFrame();
      longest = Math.max(longest, now - last);
      last = now;
      const answer = document.querySelector(".answer");
      if (!answer || answer === before) quiet = 0; // it has yet to come
    }
    return longest;
  }, opener);

const pages = await servePages(["scripts/bench/pages/chat.html"]);
/**
 * Without a browser found, undefined lets Playwright fall back on its own.
 */
const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined });
try {
  const page = await browser.newPage({ viewport: { width: 1280, height: 820 } });
  await page.goto(pages.address("scripts/bench/pages/chat.html"));
  await page.getByRole("button", { name: "Đăng bài" }).waitFor();
  // The short chat goes first: its answer is what the long one must replace, and the page is then
  // left on the long chat for the scrolling below.
  const short = await longestFrame(page, "Đăng bài");
  const long = await longestFrame(page, "Quản lý dự án");
  console.log(
    `chat-page: 5,000 cards open with a longest frame of ${long.toFixed(0)} ms ` +
      `(${short.toFixed(0)} ms for a chat of one answer; goal: no more than that)`,
  );

  const still = await droppedFrames(page, AREA, 0, FRAMES); // what the machine drops by itself
  // A negative step moves up towards older messages: 300 frames of 150 pixels ask for 45,000
  // pixels.
  const scrolling = await droppedFrames(page, AREA, -150, FRAMES); // as fast as a hand turns the wheel
  console.log(
    `chat-page: reading back drops ${scrolling} of ${FRAMES} frames ` +
      `(${still} while it stands still; goal: no more than that)`,
  );

  const field = page.getByLabel("Tin nhắn cho AI");
  await field.fill("Làm tiếp nhé");
  await field.press("Enter");
  // Started after the message is sent, because the events carry the run id with which the page's
  // bridge answers "chat.send".
  await page.evaluate(() => (window as unknown as { work(): void }).work());
  // A second of events, about 200, comes in before the first key, so typing is measured under
  // load.
  await page.waitForTimeout(1_000);
  const delay = await keyDelay(page, field);
  console.log(
    `chat-page: a key shows after ${(delay / FRAME_MS).toFixed(2)} frames while 200 events a second arrive ` +
      `(${delay.toFixed(1)} ms; goal under 1)`,
  );
} finally {
  await browser.close();
  await pages.close();
}
