/*
 * Makes whole projects from the templates and checks them as a user would meet them: through git,
 * on disk and in a real browser at the width of a phone. The tests get a `projects` service from
 * `projectsWorld`, call `createFromTemplate`, and open the resulting pages with `openOnPhone`,
 * which catches web requests so that payment codes can be read from their addresses. One browser
 * serves the whole file, while each look opens a page of its own. The sheets are compared with the
 * script that makes them, and a small made-up set of templates covers the refusals.
 */
import { existsSync, mkdirSync, readFileSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { read as readWorkbook } from "@e965/xlsx";
import { chromium } from "playwright";
import type { Browser } from "playwright";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { cleanProjectRules } from "@app/core/prompt/preamble";
import type { IpcRequest } from "@app/shared/ipc/channels";
import { readTemplates } from "@app/main/services/projects/template-list";
import { findBrowser } from "../../scripts/find-browser.mjs";
import { SHEETS } from "../../scripts/sheets/sheets.mjs";
import { git, put } from "./git-folder.ts";
import { projectsWorld } from "./projects-world.ts";

type Request = IpcRequest<"projects.createFromTemplate">;

/**
 * The price is a number, but the account number is text, or its leading zero would be lost.
 */
const account = { price: 150_000, bankBin: "970436", accountNumber: "0123456789" };
const shop = {
  shopName: `Chè <Hoa> & "Lá"`,
  product: "Áo thun đỏ!",
  ...account,
  accountName: "Nguyễn Thị Đào",
};
const AWKWARD = `"Bếp" <b>Mây</b> & 'Lá' \\ $& \${x} \`y\` */ </script>`;
const ANSWERS: Readonly<Record<string, (field: string) => string>> = {
  ordinary: (field) => `Bếp Mây, ${field}`,
  // Cut at 170 characters and followed by 30 times `m`, so exactly 200. The last stretch has no
  // space to break a line at, which tests the page's width.
  long: (field) => `${field} ${"bánh mì nóng ".repeat(20)}`.slice(0, 170) + "m".repeat(30),
  awkward: () => AWKWARD,
};

/**
 * Awaited at the top level because `test.each` needs the list while tests are being collected,
 * before `beforeAll` runs.
 */
const templates = await readTemplates(join(import.meta.dirname, "../../brand"));
/**
 * Leaves out the title and the account fields, which the request sets separately; an answer in
 * words would not do for a price.
 */
const textsOf = (fields: readonly string[], answer: (field: string) => string) =>
  Object.fromEntries(
    fields
      .filter((field) => field !== "title" && !Object.hasOwn(account, field))
      .map((field) => [field, answer(field)]),
  );

let browser: Browser;
beforeAll(async () => {
  // When `findBrowser` has nothing to offer, `undefined` lets Playwright use its own browser.
  browser = await chromium.launch({ executablePath: findBrowser() ?? undefined });
});
afterAll(() => browser.close());

/** A phone that looks at a page of the folder. Payment codes come from here, in place of the service. */
async function openOnPhone(file: string) {
  const page = await browser.newPage({ viewport: { width: 360, height: 740 } });
  // Registered right after the page opens, so it is closed even when the test fails halfway.
  onTestFinished(() => page.close());
  const troubles: string[] = [];
  page.on("pageerror", (error) => troubles.push(error.message));
  const codes: URL[] = [];
  const image = '<svg xmlns="http://www.w3.org/2000/svg" width="54" height="64"/>';
  // Must be in place before `goto`, or the first request could slip past. Only web addresses
  // match, so the page's own `file:` requests go through untouched, and `codes` keeps the order in
  // which the others were asked for.
  await page.route(/^https?:/, async (route) => {
    codes.push(new URL(route.request().url()));
    await route.fulfill({ contentType: "image/svg+xml", body: image });
  });
  await page.goto(pathToFileURL(file).href);
  return { page, troubles, codes };
}

test.each(templates.map(({ view }) => view))(
  "the template $id makes a whole project, whatever the user answers",
  async ({ id, fields }) => {
    // One world for all the answers, so three projects of the same title are made beside each
    // other.
    const { projects } = await projectsWorld();
    for (const answer of Object.values(ANSWERS)) {
      const texts = textsOf(fields, answer);
      const numbers = fields.includes("price") ? account : {};
      const request = { templateId: id, title: "Tiệm mới", ...texts, ...numbers } as Request;
      const { path } = await projects.createFromTemplate(request);
      // Empty output means that nothing the template wrote was left out of the commit, unless it
      // is ignored. The next line makes sure that there is just one commit.
      expect(git(path, "status", "--porcelain")).toBe("");
      expect(git(path, "log", "--format=%s").split("\n")).toHaveLength(1);

      // With `-z` git gives names unquoted, each ended by a NUL, which keeps Vietnamese names
      // readable. The empty piece after the last NUL is filtered out.
      const files = git(path, "ls-files", "-z").split("\0").filter(Boolean);
      const read = (file: string) => readFileSync(join(path, file), "utf8");
      // A placeholder such as `{{idea}}` left in any file means that a value was not filled in.
      for (const file of files) expect(read(file)).not.toMatch(/\{\{\w+\}\}/);
      for (const text of Object.values(texts)) expect(read("PROJECT.md")).toContain(text.trim());
      expect(cleanProjectRules(read("CLAUDE.md"))).toBe(read("AGENTS.md").trim());

      // What the texts send the user to is there.
      const named = files
        .filter((file) => file.endsWith(".md"))
        .flatMap((file) => [...read(file).matchAll(/\]\(([^)]+)\)/g)].map(([, link]) => link));
      // For `[plan](docs/a.md)` the pattern yields `docs/a.md`, which must be among the committed
      // files. Links are compared as written, so they have to be paths from the top of the
      // project.
      expect(files).toEqual(expect.arrayContaining(named));

      for (const file of files.filter((name) => name.endsWith(".html"))) {
        const { page, troubles } = await openOnPhone(join(path, file));
        expect(troubles).toEqual([]);
        expect(await page.locator("h1").count()).toBe(1);
        const tooWide =
          "document.documentElement.scrollWidth - document.documentElement.clientWidth";
        // The page's full width less the visible width: anything above 0 means that it scrolls
        // sideways on a screen of 360.
        expect(await page.evaluate(tooWide)).toBe(0);
      }
    }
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

  const { page, troubles, codes } = await openOnPhone(join(path, "index.html"));
  await page.getByRole("button", { name: "Thêm một" }).click();
  // One code is asked for when the page opens and one after the click. The request follows the
  // click with some delay, so the count is polled.
  await expect.poll(() => codes.length).toBe(2);

  expect(await page.title()).toBe(shop.shopName);
  expect(await page.locator("#total").textContent()).toBe("300.000 ₫");
  expect(codes.map(({ pathname }) => pathname)).toEqual(
    Array(2).fill("/image/970436-0123456789-compact2.png"),
  );
  // The second amount is two times 150,000. The note and the account name arrive without
  // Vietnamese marks, and the note without its `!` as well.
  expect(codes.map(({ searchParams }) => Object.fromEntries(searchParams))).toEqual([
    { amount: "150000", addInfo: "Ao thun do", accountName: "NGUYEN THI DAO" },
    { amount: "300000", addInfo: "Ao thun do", accountName: "NGUYEN THI DAO" },
  ]);
  expect(troubles).toEqual([]);
});

test("a customer of the online shop pays for several goods and has an order to send", async () => {
  const { projects } = await projectsWorld();
  const { path } = await projects.createFromTemplate({
    templateId: "shop-online",
    title: "Tiệm áo",
    ...shop,
  });
  const shopPage = join(path, "index.html");
  const more = `<li><h2>Nón lá</h2><p class="price">85.000</p></li><li><h2>Áo dài</h2></li></ul>`;
  // `replace` with a plain string changes the first `</ul>` only, so the two goods join the first
  // list of the page: one with a price, one without.
  writeFileSync(shopPage, readFileSync(shopPage, "utf8").replace("</ul>", more));

  const { page, troubles, codes } = await openOnPhone(shopPage);
  // Only `Áo dài` has no price, so the hint to ask for one shows once.
  expect(await page.getByText("Nhắn shop để hỏi giá").filter({ visible: true }).count()).toBe(1);
  // Two clicks in one call, so two pieces are ordered.
  await page.getByRole("button", { name: `Thêm một: ${shop.product}` }).click({ clickCount: 2 });
  await page.getByRole("button", { name: "Thêm một: Nón lá" }).click();
  await page.getByLabel("Người nhận").fill("Chị Hoa");
  await page.getByLabel("Số điện thoại").fill("0912345678");
  await page.reload(); // as when the phone comes back from the bank's app
  // Filled in after the reload, while the name and phone came before it. The order below has all
  // three and the goods, so the page must have kept the earlier ones.
  await page.getByLabel("Địa chỉ giao hàng").fill("12 Hàng Bạc");
  await page.getByRole("button", { name: "Chép đơn hàng" }).click();

  // The same code opens the order text and goes into the payment note, which ties the transfer to
  // the order.
  const code = await page.locator("#note").textContent();
  expect(await page.locator("#order-text").inputValue()).toBe(
    [
      code,
      "2 × Áo thun đỏ!: 300.000 ₫",
      "1 × Nón lá: 85.000 ₫",
      "Tiền hàng: 385.000 ₫",
      "Người nhận: Chị Hoa",
      "Số điện thoại: 0912345678",
      "Địa chỉ giao hàng: 12 Hàng Bạc",
    ].join("\n"),
  );
  // Looks at the latest code, since each change may ask for a new one. The amount is 2 × 150,000 +
  // 85,000 = 385,000.
  await expect
    .poll(() => Object.fromEntries(codes.at(-1)?.searchParams ?? []))
    .toEqual({
      amount: "385000",
      addInfo: code,
      accountName: "NGUYEN THI DAO",
    });
  expect(troubles).toEqual([]);
});

test("a website made from a name alone shows no empty parts and keeps to what may be published", async () => {
  const { projects } = await projectsWorld();
  const companyName = "Điện nước Hoà";
  const { path } = await projects.createFromTemplate({
    templateId: "website",
    title: companyName,
    companyName,
  });
  const files = readdirSync(join(path, "site"));
  // Anything but a page or a stylesheet with a plain lower-case name would be listed here and fail
  // the test.
  expect(files.filter((name) => !/^[a-z-]+\.(html|css)$/.test(name))).toEqual([]);
  for (const file of files.filter((name) => name.endsWith(".html"))) {
    const { page } = await openOnPhone(join(path, "site", file));
    // Neither script elements nor these inline handlers may appear in the pages.
    expect(await page.locator("script, [onclick], [onload], [onsubmit]").count()).toBe(0);
    const texts = await page
      .locator("h1, h2, main p, main li")
      .filter({ visible: true })
      .allTextContents();
    expect(texts).not.toContain("");
    expect(texts).not.toContain("Tiêu biểu");
    // Each link has to be the bare name of a file in `site`; an outside address or an anchor would
    // fail too.
    for (const link of await page
      .locator("a")
      .evaluateAll((all) => all.map((a) => a.getAttribute("href"))))
      expect(files).toContain(link);
  }

  const { page } = await openOnPhone(join(path, "site/lien-he.html"));
  const form = page.locator("form[data-site-form][method=post][action='/api/contact']");
  const names = await form
    .locator("[name]")
    .evaluateAll((all) => all.map((field) => field.getAttribute("name")));
  // The names are compared in page order, so moving a field in the form fails here as well.
  expect(names).toEqual(["name", "phone", "email", "message", "website"]);
  expect(await page.locator("[data-site-notice]").textContent()).toContain("trả lời bạn");
});

/** What the sample lines come to, worked out apart from the script. */
const SUMS: readonly [file: string, sheet: string, label: string, column: string, sum: number][] = [
  ["freelancer/bang-gia.xlsx", "Giá mỗi giờ", "Giá thấp nhất mỗi giờ", "B", 215_000],
  ["freelancer/bang-gia.xlsx", "Báo giá", "Cộng", "D", 1_940_000],
  ["fundraising/con-so.xlsx", "Dùng vốn", "Cộng", "B", 500_000_000],
  ["fundraising/con-so.xlsx", "12 tháng", "Lúc ít nhất", "F", 64_500_000],
  ["nha-hang/tinh-von.xlsx", "Vốn mở quán", "Cần có", "D", 466_000_000],
  ["nha-hang/tinh-von.xlsx", "Số bàn", "Cả ngày", "F", 5_625_000],
  ["one-person-plan/ke-hoach.xlsx", "Việc và giờ", "Cả kế hoạch", "D", 6],
  ["quan-ca-phe/tinh-von.xlsx", "Vốn mở quán", "Cần có", "D", 234_220_000],
  ["quan-ca-phe/tinh-von.xlsx", "Thực đơn", "Cả ngày", "H", 1_704_000],
  ["shop-online/don-hang.xlsx", "Đơn hàng", "Tiền chưa về", "C", 150_000],
  ["thu-chi/so-thu-chi.xlsx", "Từng tháng", "Cộng", "D", 12_150_000],
];

test("the sheets are those that their script makes, and add up", () => {
  const inTemplates = join(import.meta.dirname, "../../templates");
  // On Windows the names come with backslashes; they are turned round to match the keys of
  // `SHEETS`.
  const books = readdirSync(inTemplates, { recursive: true, encoding: "utf8" })
    .map((file) => file.replaceAll("\\", "/"))
    .filter((file) => file.endsWith(".xlsx"));
  expect(books.toSorted()).toEqual(Object.keys(SHEETS).toSorted());
  // Compared byte for byte, so `make` must give the same bytes on each run, and a sheet edited by
  // hand fails.
  for (const [file, make] of Object.entries(SHEETS))
    expect(readFileSync(join(inTemplates, file)).equals(make()), file).toBe(true);

  for (const [file, name, label, column, sum] of SUMS) {
    const sheet = readWorkbook(readFileSync(join(inTemplates, file))).Sheets[name]!;
    // Finds the label in column A and takes the row from its place: `A12` with column `D` leads to
    // `D12`. A label that is not there gives `Dundefined`, so the value is undefined and the
    // message names the sheet.
    const row = Object.keys(sheet).find(
      (place) => /^A\d+$/.test(place) && sheet[place].v === label,
    );
    expect(sheet[`${column}${row?.slice(1)}`]?.v, `${file} ${name} ${label}`).toBe(sum);
  }
});

test("what does not fit the form, or the computer, makes no project", async () => {
  // The first world lends its folders; the second is built on them, with its own templates, clock
  // and lack of Python.
  const world = await projectsWorld();
  const { root, workspace } = world;
  const entry = { titleKey: "t", descriptionKey: "d", fields: ["title", "idea"] };
  // `an` is kept out of the picker and needs Python, so it can be asked for by id but not offered.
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
    // Months count from 0, so 11 is December. Late in the evening the date in UTC may already be
    // the next day, and the project must still say 2026-12-03.
    now: () => new Date(2026, 11, 3, 23, 30).getTime(),
  });
  // An `undefined` for `more` falls back to a valid idea, while `{}` leaves the idea out; the
  // refusals below use both.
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
  // All refusals come before a folder is made, so the workspace is still empty.
  expect(readdirSync(workspace)).toEqual([]);
  expect((await projects.templates()).map(({ id }) => id)).toEqual(["mau"]);

  const idea = `</script> "bạn" \\ \${x}`;
  const { path } = await make("mau", { idea });
  expect(path).toBe(join(workspace, "Con-2"));
  // In a script the text must be escaped so that `</script>` does not appear as such, yet
  // importing the module has to give back the very same idea.
  expect(readFileSync(join(path, "a.mjs"), "utf8")).not.toContain("</script>");
  expect(await import(pathToFileURL(join(path, "a.mjs")).href)).toMatchObject({ idea });
  expect(readFileSync(join(path, "sub/b.md"), "utf8")).toBe(`${idea} 2026-12-03`);
  // The placeholder stays as it is in a `.csv`, unlike in the `.mjs` and `.md` files.
  expect(readFileSync(join(path, "c.csv"), "utf8")).toBe("{{idea}}");
  mkdirSync(join(path, "node_modules"));
  // Neither of the new files shows up in git's status afterwards.
  put(path, { "node_modules/a.js": "", ".env.example": "" });
  expect(git(path, "status", "--porcelain")).toBe("");
  expect(existsSync(deps.registryFile)).toBe(true);
});
