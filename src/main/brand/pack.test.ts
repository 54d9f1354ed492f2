/*
 * Tests loadBrand on the shipped pack and on small packs in a temporary folder. Before each test a
 * minimal sound pack is written; the test then damages or extends it with write and loads it. The
 * folder's path is in the shared variable `dir`, so the tests have to run one after another.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { responseValidators } from "@app/shared/ipc/channels";
import { BrandLoadError, loadBrand, toBrandInfo } from "./pack.ts";

/**
 * Counted from this file's own folder, so moving the test means changing the steps up.
 */
const SHIPPED = path.join(import.meta.dirname, "../../../brand");

/**
 * Lists "en", though only the texts of "vi" are written: a locale that isn't the default may lack
 * its file.
 */
const brand = {
  id: "bench",
  productName: "Work Bench",
  companyName: "Bench",
  appId: "vn.bench",
  defaultLocale: "vi",
  locales: ["vi", "en"],
  colors: { background: "#fff" },
  urls: {},
  support: {},
};

let dir = "";
beforeEach(() => {
  dir = mkdtempSync(path.join(tmpdir(), "brand-"));
  // The cleanup needs its own copy of the path, as `dir` is set anew for the next test.
  const made = dir;
  onTestFinished(() => rmSync(made, { recursive: true, force: true }));
  write("brand.json", brand);
  write("locales/vi.json", { hello: "Xin chào" });
});

function write(name: string, content: unknown): void {
  const file = path.join(dir, name);
  mkdirSync(path.dirname(file), { recursive: true });
  // A string goes to the file as it is, which makes broken JSON such as "{" possible; anything
  // else is serialised.
  writeFileSync(file, typeof content === "string" ? content : JSON.stringify(content));
}

test("the shipped pack loads whole, and the page learns no more than it may", () => {
  const pack = loadBrand(SHIPPED);
  const info = toBrandInfo(pack);
  expect(responseValidators["app.brand"](info)).toBe(true);
  expect(info).not.toHaveProperty("appId");
  expect(Object.values(pack.models).every((list) => list.length > 0)).toBe(true);
  expect(Object.keys(pack.providerLogos)).toHaveLength(3);
  expect(Object.keys(pack.messages)).toEqual(["vi", "en"]);
});

// The damage functions read `dir` only when called, so they can stand in a table that is built
// before any folder exists.
test.each([
  ["brand_missing", () => rmSync(path.join(dir, "brand.json"))],
  ["brand_unreadable", () => write("brand.json", "{")],
  ["brand_invalid", () => write("brand.json", { ...brand, locales: ["VI"] })],
  ["brand_invalid", () => write("brand.json", { ...brand, defaultLocale: "fr" })],
  ["brand_invalid", () => write("brand.json", { ...brand, colors: { background: 1 } })],
  ["brand_invalid", () => write("brand.json", { ...brand, urls: ["https://a.vn"] })],
  ["brand_invalid", () => write("locales/en.json", ["Hello"])],
  ["brand_unreadable", () => write("locales/en.json", "Hello")],
  ["locale_missing", () => rmSync(path.join(dir, "locales/vi.json"))],
])("%s ends the start", (code, damage) => {
  damage();
  // BrandLoadError uses its code as the message, so comparing the errors also compares the codes.
  expect(() => loadBrand(dir)).toThrow(new BrandLoadError(code as "brand_missing"));
});

test("what the pack may leave out or get wrong is left out, and the rest stays", () => {
  expect(loadBrand(dir)).toMatchObject({
    messages: { vi: { hello: "Xin chào" } },
    models: { claude: [], codex: [], antigravity: [] },
    modelDefaults: {},
    logoDataUrl: null,
  });

  write("brand.json", {
    ...brand,
    telemetryEndpoint: "http://signals.vn",
    comingSoon: ["site.publish", "site.dance"],
    loginHosts: { claude: 1 },
  });
  const model = (id: string, more = {}) => ({ id, label: id, ...more });
  // Two of the seven claude entries survive. The second "opus" is a duplicate, " sonnet" has a
  // blank, "best" is no known group, the label of "fable" is blank, and the bare string is no
  // record. "old" stays but loses its price.
  write("models.json", {
    claude: [
      model("opus", { defaultEffort: "high" }),
      model("opus"),
      model(" sonnet"),
      model("haiku", { group: "best" }),
      model("fable", { label: " " }),
      "opus",
      model("old", { group: "older", price: 3 }),
    ],
    codex: "none",
    default: { claude: { model: "opus", source: "seen", read: "2026-11-13" }, codex: {} },
  });
  mkdirSync(path.join(dir, "assets/providers"), { recursive: true });
  write("assets/providers/claude.svg", "<svg/>");
  // Readable but without an SVG tag, so it is left out just like the antigravity logo, which has
  // no file.
  write("assets/providers/codex.svg", "PNG");
  const pack = loadBrand(dir);
  expect(pack.comingSoon).toEqual(["site.publish"]);
  expect([pack.telemetryEndpoint, pack.loginHosts]).toEqual([undefined, undefined]);
  expect(pack.models).toEqual({
    claude: [model("opus", { defaultEffort: "high" }), model("old", { group: "older" })],
    codex: [],
    antigravity: [],
  });
  expect(Object.keys(pack.modelDefaults)).toEqual(["claude"]);
  expect(Object.keys(pack.providerLogos)).toEqual(["claude"]);
});
