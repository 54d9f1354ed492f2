import { rmSync } from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import vi from "../../brand/locales/vi.json" with { type: "json" };
import { filesWith } from "../accounts/world.ts";
import { startMachine } from "../tools/machine.mjs";
import { submitPage } from "../tools/submit-page.ts";
import { sitDownAt } from "./at-the-window.ts";
import { builtProgram, newComputer } from "./start-app.ts";

let program = "";
beforeAll(async () => {
  program = await builtProgram();
}, 120_000);
afterAll(() => rmSync(program, { recursive: true, force: true }));

/** However busy the machine is. */
const soon = { timeout: 60_000 };

const EMAIL = "linh.bepmay@mail.example";
const KEY = "sk-ant-4f1c9a7e2b8d";
const MAIN = vi["ui.accounts.defaultLabel"];
const SECOND = "Bếp Mây 2";
const MESSAGE = "Viết lời chào khách mới";

/** A computer with Claude's tool, on which nobody has signed in yet. */
async function equippedComputer() {
  const computer = newComputer(program);
  const machine = await startMachine(computer.folder, {
    scenarios: {
      "used-up": [{ fail: "quota", resets: 7200 }],
      "back-soon": [{ fail: "quota", resets: 3 }],
    },
  });
  onTestFinished(() => void machine.stop());
  for (const name of ["git", "node", "python", "claude"] as const) machine.install(name);
  return { computer, machine };
}

/** Whoever sits at the window and has to do with accounts. */
async function accountsDay() {
  const { computer, machine } = await equippedComputer();
  const seat = await sitDownAt(computer, { PATH: machine.env.PATH! });
  const { page, keyboard, picture, end } = await seat.open();
  const claude = page.locator("[data-section=claude]");
  const waiting = page.locator("[data-login-wait]");
  const composer = page.getByLabel(vi["ui.chat.composer"]);
  /** The page that the program opens in the browser, once it has opened so many. */
  async function opened(count: number): Promise<string> {
    await expect.poll(() => machine.opened().length, soon).toBe(count);
    return machine.placeOf(machine.opened().at(-1)!);
  }
  return {
    computer,
    machine,
    page,
    keyboard,
    picture,
    end,
    claude,
    waiting,
    press: (name: string) => page.getByRole("button", { name, exact: true }).click(),
    account: (name: string) =>
      claude.locator("[data-profile]", { has: page.getByText(name, { exact: true }) }),
    openAccounts: () => page.locator("[data-rail-item=accounts]").click(),
    openChat: () => page.locator("[data-task-row]").click(),

    opened,
    async signIn(count: number, email: string) {
      await submitPage(await opened(count), { email });
      await waiting.waitFor({ state: "detached" });
    },
    /** Chooses the account for the next message, in the list that is open. */
    async choose(name: string) {
      await page.getByRole("combobox", { name: vi["ui.chat.profile"], exact: true }).click();
      await page.getByRole("option", { name: `Claude · ${name}` }).click();
      await keyboard.press("Escape");
    },
    async send(message: string) {
      await composer.fill(message);
      await composer.press("Enter");
    },
  };
}

test("accounts are told apart, used up and back again, and nothing of them is written down", async () => {
  const day = await accountsDay();
  const { computer, machine, page, keyboard, picture, claude, waiting, press, account } = day;
  const used = (percent: number) =>
    account(MAIN)
      .locator("[data-usage-line=fiveHour]", { hasText: `${percent} %` })
      .waitFor();

  await day.openAccounts();
  await account(MAIN).getByRole("button", { name: vi["ui.accounts.login"] }).click();
  await waiting.waitFor();
  await picture("1-signing-in");
  await day.signIn(1, EMAIL);
  await picture("2-signed-in");

  // The second one is chosen for a chat before anybody knows whose it is.
  await claude.getByRole("button", { name: vi["ui.accounts.add"] }).click();
  await page.getByLabel(vi["ui.accounts.labelField"]).fill(SECOND);
  await picture("3-adding");
  await keyboard.press("Enter");
  await day.opened(2);
  await press(vi["setup.loginWait.cancel"]);
  await waiting.waitFor({ state: "detached" });
  await press(vi["ui.loose.add"]);
  await page.locator(".picker-button").click();
  await day.choose(SECOND);
  await day.openAccounts();
  await account(SECOND).getByRole("button", { name: vi["ui.accounts.login"] }).click();
  await day.signIn(3, EMAIL.toUpperCase());
  await account(SECOND).locator("[data-profile-blocked]").waitFor();
  await used(12);
  await picture("4-duplicate");
  await day.openChat();
  await day.send(MESSAGE);
  await page.getByText(vi["profiles.error.profile_duplicate"]).waitFor();
  await picture("5-refused");

  await press(vi["ui.chat.errorAction.switchAccount"]);
  await day.choose(MAIN);
  await picture("6-switched");
  await day.send(MESSAGE);
  await page.getByText("now holds your request").waitFor();
  await day.openAccounts();
  await used(17);
  await picture("7-used");

  const state = page.locator("[data-rail-current-state]");
  await day.openChat();
  await day.send("[[used-up]]");
  await state.waitFor();
  await picture("8-used-up");
  await day.openAccounts();
  await account(MAIN).getByText(vi["ui.accounts.quota.badge"], { exact: true }).waitFor();
  await picture("9-marked");
  await day.openChat();
  await day.send("[[back-soon]]");
  await state.waitFor({ state: "detached" });

  await day.openAccounts();
  await claude.getByRole("button", { name: vi["ui.accounts.add"] }).click();
  await claude.getByText(vi["ui.accounts.mode.apiKey"], { exact: true }).click();
  await page.getByLabel(vi["ui.accounts.labelField"]).fill("Khoá của xưởng");
  await page.getByLabel(vi["ui.accounts.keyLabelClaude"]).fill(KEY);
  await keyboard.press("Enter");
  await claude.getByText(vi["ui.accounts.key.stored"]).waitFor();
  await account(MAIN).getByText(vi["ui.accounts.inUse"]).waitFor(); // and not the one that costs money
  await picture("10-with-a-key");
  await day.end();

  const states = machine.opened().map((url) => new URL(url).searchParams.get("state")!);
  const secrets = [EMAIL, EMAIL.toUpperCase(), KEY, ...states];
  expect(filesWith(machine.state, secrets)).not.toEqual([]); // what the AI's own tool remembers
  for (const name of ["home", "tmp"])
    expect(filesWith(path.join(computer.folder, name), secrets)).toEqual([]);
}, 180_000);
