/** The invented business is there for a plain browser, and in nothing that people get. */
import { mkdtemp, readdir, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { chromium } from "playwright";
import { createBuilder, createServer } from "vite";
import { expect, onTestFinished, test } from "vitest";
import { findBrowser } from "../../scripts/find-browser.mjs";

const root = path.resolve(import.meta.dirname, "../..");
const configFile = path.join(root, "vite.config.ts");

test("the built pages hold no line of it", async () => {
  const folder = await mkdtemp(path.join(tmpdir(), "page-sources-"));
  // Registered before the build starts, so the folder goes away even when the build fails.
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  // Uses the project's own configuration and changes only where the output goes, so a build in the
  // checkout is left as it is.
  const builder = await createBuilder({
    configFile,
    logLevel: "error",
    environments: { client: { build: { outDir: folder } } },
  });
  await builder.build(builder.environments.client!);

  const files = await readdir(folder, { recursive: true });
  const maps = files.filter((file) => file.endsWith(".map"));
  const texts = await Promise.all(maps.map((map) => readFile(path.join(folder, map), "utf8")));
  // Each source map names the files that went into its chunk, which tells more than searching
  // minified code for names.
  const sources = texts.flatMap((text): string[] => JSON.parse(text).sources);
  // Proves that there are maps and that they name sources; with an empty list the next check would
  // pass without having looked at anything.
  expect(sources.some((source) => source.endsWith("renderer/shell/root.tsx"))).toBe(true);
  expect(sources.filter((source) => /dev-bridge|renderer\/testing/.test(source))).toEqual([]);
  expect(await readFile(path.join(folder, "index.html"), "utf8")).not.toContain("dev-bridge");
});

test("a plain browser opens the page in the world that its address names", async () => {
  // Port 0 lets the system choose a free one, so the address is known only after `listen`.
  const server = await createServer({ configFile, logLevel: "error", server: { port: 0 } });
  onTestFinished(() => server.close());
  await server.listen();
  const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  const address = server.resolvedUrls!.local[0]!;
  const face = () => page.evaluate(() => [document.title, document.documentElement.lang]);
  // The query chooses the world and the language; without a world, the page has its plain title
  // and none of the shop's projects.
  for (const [world, title, language] of [
    ["?world=shop", "Veltrana OS", "vi"],
    ["?world=shop&lang=en", "Veltrana OS", "en"],
    ["", "App", "vi"],
  ] as const) {
    await page.goto(address + world);
    await page.getByRole("navigation").first().waitFor();
    expect(await face()).toEqual([title, language]);
    const project = page.getByText("Hộp quà Tết 2027").first();
    // `detached` is met as soon as nothing matches, which is why the navigation is awaited first.
    await project.waitFor({ state: world === "" ? "detached" : "visible" });
  }
});
