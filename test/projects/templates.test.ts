import { existsSync, mkdirSync, readFileSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { chromium } from "playwright";
import { expect, test } from "vitest";
import type { IpcRequest } from "@app/shared/ipc/channels";
import { TEXT_ANSWER_KEYS } from "@app/shared/ipc/formats";
import { readTemplates } from "@app/main/services/projects/template-list";
import { findBrowser } from "../../scripts/find-browser.mjs";
import { git, put } from "./git-folder.ts";
import { projectsWorld } from "./projects-world.ts";

type Request = IpcRequest<"projects.createFromTemplate">;

const shop = {
  shopName: `Chè <Hoa> & "Lá"`,
  product: "Áo thun đỏ!",
  price: 150_000,
  bankBin: "970436",
  accountNumber: "0123456789",
  accountName: "Nguyễn Thị Đào",
};
const ANSWERS: Readonly<Record<string, string | number>> = {
  ...Object.fromEntries(TEXT_ANSWER_KEYS.map((key) => [key, `trả lời ${key}`])),
  ...shop,
  idea: "Bán chè mang đi",
  companyName: "Bếp Mây",
};

const templates = await readTemplates(join(import.meta.dirname, "../../brand"));
const requestOf = (fields: readonly string[], templateId: string) =>
  ({
    templateId,
    title: "Tiệm mới",
    ...Object.fromEntries(
      fields.filter((field) => field !== "title").map((field) => [field, ANSWERS[field]]),
    ),
  }) as Request;

test.each(templates.map(({ view }) => view))(
  "the template $id makes a project whose work is saved and whose texts are whole",
  async ({ id, fields }) => {
    const { projects } = await projectsWorld();
    const { path } = await projects.createFromTemplate(requestOf(fields, id));
    expect(git(path, "status", "--porcelain")).toBe("");
    expect(git(path, "log", "--format=%s").split("\n")).toHaveLength(1);
    const files = git(path, "ls-files", "-z").split("\0").filter(Boolean);
    expect(files).toContain("PROJECT.md");
    for (const file of files)
      expect(readFileSync(join(path, file), "utf8")).not.toMatch(/\{\{\w+\}\}/);
    expect(readFileSync(join(path, "PROJECT.md"), "utf8")).toContain(
      fields.includes("shopName") ? shop.shopName : String(ANSWERS[fields[1]!]),
    );
  },
);

test("a shop's page takes payment for what the customer picks, opened straight from the folder", async () => {
  const { projects } = await projectsWorld();
  const { path } = await projects.createFromTemplate({
    templateId: "landing-vietqr",
    title: "Tiệm áo",
    ...shop,
  });
  expect(JSON.parse(readFileSync(join(path, "site.config.json"), "utf8"))).toEqual(shop);

  const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined });
  try {
    const page = await browser.newPage();
    const troubles: string[] = [];
    page.on("pageerror", (error) => troubles.push(error.message));
    const codes: URL[] = [];
    const image = '<svg xmlns="http://www.w3.org/2000/svg" width="54" height="64"/>';
    await page.route(/^https?:/, async (route) => {
      codes.push(new URL(route.request().url()));
      await route.fulfill({ contentType: "image/svg+xml", body: image });
    });
    await page.goto(pathToFileURL(join(path, "index.html")).href);
    await page.getByRole("button", { name: "Thêm một" }).click();
    await expect.poll(() => codes.length).toBe(2);

    expect(await page.title()).toBe(shop.shopName);
    expect(await page.locator("#total").textContent()).toBe("300.000 ₫");
    expect(codes.map(({ pathname }) => pathname)).toEqual(
      Array(2).fill("/image/970436-0123456789-compact2.png"),
    );
    expect(codes.map(({ searchParams }) => Object.fromEntries(searchParams))).toEqual([
      { amount: "150000", addInfo: "Ao thun do", accountName: "NGUYEN THI DAO" },
      { amount: "300000", addInfo: "Ao thun do", accountName: "NGUYEN THI DAO" },
    ]);
    expect(troubles).toEqual([]);
  } finally {
    await browser.close();
  }
});

test("what does not fit the form, or the computer, makes no project", async () => {
  const world = await projectsWorld();
  const { root, workspace } = world;
  const entry = { titleKey: "t", descriptionKey: "d", fields: ["title", "idea"] };
  const list = [
    { ...entry, id: "mau" },
    { ...entry, id: "an", picker: false, requires: ["python"] },
  ];
  put(root, {
    "brand/templates.json": JSON.stringify({ templates: list }),
    "brand/templates/mau/content.vi.json": '{"firstCommit":"x","values":{}}',
    "templates/mau/a.mjs": 'export const idea = "{{idea}}";',
    "templates/mau/sub/b.md": "{{idea}} {{createdDate}}",
    "templates/mau/c.csv": "{{idea}}",
    "templates/an/a.md": "",
  });
  const { projects, deps } = await projectsWorld({
    templatesDir: join(root, "templates"),
    brandDir: join(root, "brand"),
    workspaceDir: async () => workspace,
    pythonOk: async () => false,
    now: () => new Date(2026, 11, 3, 23, 30).getTime(),
  });
  const make = (templateId: string, more: Partial<Request> = { idea: "a" }) =>
    projects.createFromTemplate({ templateId, title: "Con", ...more });
  const refusals: readonly [string, Partial<Request> | undefined, string][] = [
    ["../mau", undefined, "projects.error.template_missing"],
    ["khac", undefined, "projects.error.template_missing"],
    ["an", undefined, "setup.fix.python.missing"],
    ["mau", {}, "projects.error.bad_answer"],
    ["mau", { idea: "a", price: 1 }, "projects.error.bad_answer"],
  ];
  for (const [id, answers, key] of refusals)
    await expect(make(id, answers)).rejects.toMatchObject({ key });
  expect(readdirSync(workspace)).toEqual([]);
  expect((await projects.templates()).map(({ id }) => id)).toEqual(["mau"]);

  const idea = `</script> "bạn" \\ \${x}`;
  const { path } = await make("mau", { idea });
  expect(path).toBe(join(workspace, "Con-2"));
  expect(readFileSync(join(path, "a.mjs"), "utf8")).not.toContain("</script>");
  expect(await import(pathToFileURL(join(path, "a.mjs")).href)).toMatchObject({ idea });
  expect(readFileSync(join(path, "sub/b.md"), "utf8")).toBe(`${idea} 2026-12-03`);
  expect(readFileSync(join(path, "c.csv"), "utf8")).toBe("{{idea}}");
  mkdirSync(join(path, "node_modules"));
  put(path, { "node_modules/a.js": "", ".env.example": "" });
  expect(git(path, "status", "--porcelain")).toBe("");
  expect(existsSync(deps.registryFile)).toBe(true);
});
