import { existsSync, readFileSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import vi from "../../brand/locales/vi.json" with { type: "json" };
import { sitDownAt } from "./at-the-window.ts";
import { builtProgram, newComputer } from "./start-app.ts";

let program = "";
beforeAll(async () => {
  program = await builtProgram();
}, 120_000);
afterAll(() => rmSync(program, { recursive: true, force: true }));

/** A computer on which the program finds nothing to install. */
function readyComputer() {
  const computer = newComputer(program);
  const node = `[ "$1" = --version ] && echo v24.11.0 && exit\nexec "${process.execPath}" "$@"`;
  const file = path.join(computer.folder, "tools", "node");
  writeFileSync(file, `#!/bin/sh\n${node}\n`, { mode: 0o755 });
  return computer;
}

const message = "Ghi giá hộp 6 bánh hạnh nhân: 300.000 ₫";

test("somebody makes a project, has an AI work in it, takes the work back and finds the chat again", async () => {
  const computer = readyComputer();
  const seat = await sitDownAt(computer);
  const { page, keyboard, picture, end } = await seat.open();
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const reads = (text: string) => page.getByText(text).first().waitFor();

  await page.getByText(vi["projects.template.landing_vietqr.title"]).click();
  await picture("1-new-project");
  const answers = {
    "ui.projects.form.title": "Trang đặt bánh Bếp Mây",
    "ui.projects.form.shopName": "Bếp Mây",
    "ui.projects.form.product": "Hộp 6 bánh hạnh nhân",
    "ui.projects.form.price": "300000",
    "ui.projects.form.accountNumber": "0123456789",
    "ui.projects.form.accountName": "NGUYEN THI MAY",
  } as const;
  for (const [key, answer] of Object.entries(answers))
    await page.getByLabel(vi[key as keyof typeof answers], { exact: true }).fill(answer);
  await page.getByRole("combobox", { name: vi["ui.projects.form.bankBin"] }).click();
  await page.getByRole("option", { name: "Vietcombank" }).click();
  await button(vi["ui.projects.form.submit"]).click();

  await page.getByLabel(vi["ui.chat.composer"]).waitFor();
  await page.locator("[data-run-mode]").click();
  await page.locator("[data-option=manual]").click();
  await page.locator("[data-run-mode=manual]").waitFor();
  await page.getByLabel(vi["ui.chat.composer"]).focus();
  await keyboard.type(message);
  await keyboard.press("Enter");
  await keyboard.press("Enter"); // a finger that trembles sends nothing twice

  await reads(vi["ui.approval.headline.edit"]);
  await picture("2-question");
  await pause(1_000); // a key that comes at once is not taken for an answer
  await keyboard.press("1");
  await reads(vi["ui.chat.changes.title"].replace("{count}", "1"));
  await button("notes.md").click();
  await reads(`+- ${message}`);
  await picture("3-changes");
  expect(await page.locator(".bubble").count()).toBe(1);

  const workspace = path.join(computer.folder, "home", "VeltranaOS");
  const notes = path.join(workspace, readdirSync(workspace)[0]!, "notes.md");
  expect(readFileSync(notes, "utf8")).toContain(message);
  await page.getByRole("tab", { name: vi["ui.project.tab.savePoints"] }).click();
  await button(vi["ui.savePoints.restore"]).last().click();
  await button(vi["ui.savePoints.confirm"]).click();
  await reads(vi["ui.savePoints.restored"]);
  await picture("4-taken-back");
  expect(existsSync(notes)).toBe(false);

  await end();
  const tomorrow = await seat.open();
  await tomorrow.page.getByRole("button", { name: vi["ui.projects.open"], exact: true }).click();
  await tomorrow.page.getByText("now holds your request").waitFor();
  await tomorrow.picture("5-tomorrow");
  await tomorrow.end();
  const troubles = computer.log().filter(({ level }) => level !== "info");
  // Only of Google's AI: its user has yet to agree to something.
  expect(troubles.filter(({ code }) => code !== "google_notice_required")).toEqual([]);
}, 180_000);
