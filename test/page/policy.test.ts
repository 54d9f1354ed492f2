/** The built page under its own policy: what the browser refuses there, only the built page shows. */
import { readFileSync } from "node:fs";
import { mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { chromium, type Browser, type Page } from "playwright";
import { createBuilder } from "vite";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { findBrowser } from "../../scripts/find-browser.mjs";

/**
 * No server stands behind this name: `.invalid` is reserved and never resolves. Every request is
 * answered by the route in `open`.
 */
const ORIGIN = "https://app.invalid";
const root = path.resolve(import.meta.dirname, "../..");
const json = (file: string) => JSON.parse(readFileSync(path.join(root, file), "utf8"));

let folder: string;
let browser: Browser;
let policy: string;

beforeAll(async () => {
  vi.stubEnv("NODE_ENV", "production"); // or the view library is built for developers
  folder = await mkdtemp(path.join(tmpdir(), "page-policy-"));
  // Two pages and one bare script. The script gets a chunk of its own, which no built page loads
  // by itself.
  const input = ["index.html", "testing/gallery.html", "dev-bridge/open.ts"].map((page) =>
    path.join(root, "renderer", page),
  );
  const builder = await createBuilder({
    configFile: path.join(root, "vite.config.ts"),
    logLevel: "error",
    environments: { client: { build: { outDir: folder, rolldownOptions: { input } } } },
  });
  await builder.build(builder.environments.client!);
  const html = await readFile(path.join(folder, "index.html"), "utf8");
  // The chunk's name carries a hash, so it is found by its beginning.
  const business = (await readdir(path.join(folder, "assets"))).find((file) =>
    /^open-.*\.js$/.test(file),
  );
  // A copy of the window's page that loads the business first. `$&` puts the matched `<script`
  // back, so the new tag stands before the page's first one, and module scripts run in the order
  // of the document.
  await writeFile(
    path.join(folder, "business.html"),
    html.replace("<script", `<script type="module" src="./assets/${business}"></script>$&`),
  );
  // Taken from the built page, so the tests hold the screens to the policy that is really in it.
  // If the page has none, the setup fails here.
  policy = /Content-Security-Policy"\s+content="([^"]+)"/.exec(html)![1]!;
  browser = await chromium.launch({ executablePath: findBrowser() ?? undefined });
});

afterAll(async () => {
  // The browser is missing when the setup failed before the launch; the folder must still go.
  await browser?.close();
  await rm(folder, { recursive: true, force: true });
});

const TYPES: Readonly<Record<string, string>> = {
  ".html": "text/html",
  ".js": "text/javascript",
  ".css": "text/css",
  ".woff2": "font/woff2",
};

/** Opens a built page, and answers everything that it complains of or asks of anybody else. */
async function open(file: string, prepare?: (page: Page) => Promise<unknown>) {
  const page = await browser.newPage({ viewport: { width: 1280, height: 820 } });
  // The caller gets this same array, and it keeps filling while the page is used. Tests therefore
  // compare it as their last step.
  const complaints: string[] = [];
  page.on("console", (message) => {
    // Anything but a debug message counts, plain logs included. The browser reports what a policy
    // blocks on the console, so refusals land here too.
    if (message.type() !== "debug") complaints.push(message.text());
  });
  page.on("pageerror", (error) => complaints.push(error.message));
  await page.route("**/*", async (route) => {
    const url = new URL(route.request().url());
    // A request to another origin is noted and stopped, so no test depends on the network.
    if (url.origin !== ORIGIN) {
      complaints.push(`asked for ${url.href}`);
      return route.abort();
    }
    // Sends the policy as a header with every file, so it also holds for pages whose markup might
    // not name it.
    await route.fulfill({
      body: await readFile(path.join(folder, url.pathname)),
      contentType: TYPES[path.extname(url.pathname)],
      headers: { "content-security-policy": policy },
    });
  });
  // Has to come before `goto`, since an init script only works on pages loaded after it was added.
  await prepare?.(page);
  await page.goto(`${ORIGIN}/${file}`);
  return { page, complaints };
}

test("the window's page boots in the brand's colours and font", async () => {
  const brand = json("brand/brand.json");
  // The function runs inside the page and sees nothing of this file, so the answers travel as its
  // argument.
  const { page, complaints } = await open("index.html", (opened) =>
    opened.addInitScript(
      (answers: Record<string, unknown>) => {
        const orra = {
          contractVersion: 1,
          onEvent: () => () => {},
          // A channel without a prepared answer resolves to a refusal instead of rejecting, so the
          // page has to live with most things being absent.
          invoke: (channel: string) =>
            Promise.resolve(
              channel in answers
                ? { ok: true, data: answers[channel] }
                : { ok: false, error: { code: "not_implemented" } },
            ),
        };
        Object.assign(window, { orra });
      },
      {
        "app.brand": { ...brand, logoDataUrl: null },
        "app.locale": { locale: "vi", messages: json("brand/locales/vi.json") },
      },
    ),
  );
  await page.getByRole("navigation").waitFor();
  // Fonts load only when text needs them; asking earlier could find them still loading.
  await page.evaluate(() => document.fonts.ready);
  expect(await page.title()).toBe(brand.productName);
  expect(
    await page.evaluate(() => document.fonts.check('16px "Source Sans 3 Variable"', "Tiếng Việt")),
  ).toBe(true);
  // Runs in the page. The property comes back as text, so it must equal the brand's colour as
  // written.
  const canvas = () => getComputedStyle(document.documentElement).getPropertyValue("--ui-canvas");
  expect(await page.evaluate(canvas)).toBe(brand.colors.background);
  expect(complaints).toEqual([]);
});

test("no screen does what the policy forbids", async () => {
  const { page, complaints } = await open("business.html?world=shop");
  // Waiting for each heading makes sure that the screen was really drawn before the next click
  // leaves it.
  for (const screen of ["accounts", "settings", "feedback"]) {
    await page.locator(`[data-rail-item=${screen}]`).click();
    await page.locator(`[data-route=${screen}] h1`).waitFor();
  }
  await page.locator("[data-manage-projects]").click();
  await page.getByRole("button", { name: "Mở", exact: true }).first().click();
  await page.locator("[data-project-view] textarea").waitFor();
  expect(complaints).toEqual([]);
});

test("without its bridge the page stays empty and says why", async () => {
  const { page, complaints } = await open("index.html");
  // Polled, because the message may arrive after `goto` returns. Exactly one complaint is allowed,
  // so a further error would fail the test.
  await expect.poll(() => complaints).toEqual(["preload_missing"]);
  expect(await page.locator("#root").innerHTML()).toBe("");
});

test("no control of the kit does what the policy forbids", async () => {
  const { page, complaints } = await open("testing/gallery.html");
  // Each pair is a control and what it opens. These are the parts that get placed on the page at
  // run time, where forbidden inline styles would show.
  for (const [opener, opened] of [
    [page.getByRole("combobox", { name: "Ngân hàng" }), page.getByRole("listbox")],
    [page.getByRole("button", { name: "Đổi tên việc" }), page.getByRole("dialog")],
    [page.getByRole("button", { name: "Chọn mô hình" }), page.getByRole("menu")],
  ] as const) {
    await opener.click();
    await opened.waitFor();
    await page.keyboard.press("Escape");
    // The next control is clicked only once this one has closed, or the open layer could catch the
    // click.
    await opened.waitFor({ state: "hidden" });
  }
  // A hint opens by hovering, not by a click, so it stands outside the loop.
  await page.getByText("Claude", { exact: true }).hover();
  await page.getByText("Claude, AI chính, đã dùng 42 %").waitFor();
  expect(complaints).toEqual([]);
});
