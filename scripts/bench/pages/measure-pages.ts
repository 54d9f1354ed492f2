/** What the measurements of pages share: real builds, and frames as a person sees them. */
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import path from "node:path";
import type { Locator, Page } from "playwright";
import { createBuilder } from "vite";

export const FRAME_MS = 1_000 / 60;

const TYPES: Readonly<Record<string, string>> = {
  ".html": "text/html",
  ".js": "text/javascript",
  ".css": "text/css",
  ".woff2": "font/woff2",
};

export const median = (values: readonly number[]) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!;

export interface ServedPages {
  readonly address: (page: string) => string;
  readonly close: () => Promise<void>;
}

/** Builds the pages as they are shipped, and serves them. */
export async function servePages(pages: readonly string[]): Promise<ServedPages> {
  process.env.NODE_ENV = "production"; // the view library's own checks cost time
  const folder = await mkdtemp(path.join(tmpdir(), "bench-page-"));
  const builder = await createBuilder({
    logLevel: "error",
    root: ".",
    environments: {
      client: { build: { outDir: folder, rolldownOptions: { input: [...pages] } } },
    },
  });
  await builder.build(builder.environments.client!);
  const server = createServer((request, response) => {
    const name = new URL(request.url ?? "/", "http://localhost").pathname;
    readFile(path.join(folder, name)).then(
      (body) => response.writeHead(200, { "content-type": TYPES[path.extname(name)] }).end(body),
      () => response.writeHead(404).end(),
    );
  });
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  const { port } = server.address() as AddressInfo;
  return {
    address: (page) => `http://127.0.0.1:${port}/${page}`,
    async close() {
      server.close();
      await rm(folder, { recursive: true, force: true });
    },
  };
}

/** How many frames are missed while an area moves by so many pixels a frame. */
export async function droppedFrames(
  page: Page,
  area: string,
  step: number,
  frames: number,
): Promise<number> {
  return page.evaluate(
    async ({ selector, pixels, count, frameMs }) => {
      const moved = document.querySelector(selector)!;
      const nextFrame = () => new Promise<number>(requestAnimationFrame);
      for (let n = 0; n < 30; n += 1) await nextFrame(); // the first drawing is not scrolling
      let last = await nextFrame();
      let dropped = 0;
      for (let n = 0; n < count; n += 1) {
        moved.scrollTop += pixels;
        const now = await nextFrame();
        dropped += Math.max(0, Math.round((now - last) / frameMs) - 1);
        last = now;
      }
      return dropped;
    },
    { selector: area, pixels: step, count: frames, frameMs: FRAME_MS },
  );
}

/** The time from a key to the next drawing, as somebody types. */
export async function keyDelay(page: Page, field: Locator): Promise<number> {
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
  await field.focus();
  await page.keyboard.type("Thêm giúp mình dòng giao trong ngày ở nội thành nhé", { delay: 40 });
  return median(await page.evaluate(() => (window as unknown as { delays: number[] }).delays));
}
