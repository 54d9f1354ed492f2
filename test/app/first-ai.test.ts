import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import vi from "../../brand/locales/vi.json" with { type: "json" };
import { startMachine } from "../tools/machine.mjs";
import { submitPage } from "../tools/submit-page.ts";
import { builtProgram, newComputer } from "./start-app.ts";

let program = "";
beforeAll(async () => {
  program = await builtProgram();
}, 120_000);
afterAll(() => rmSync(program, { recursive: true, force: true }));

/** However busy the machine is. */
const soon = { timeout: 30_000 };

/** A person at the program's window, on a computer without Git, script runtime and AI tools. */
async function sitDown() {
  const folder = mkdtempSync(path.join(tmpdir(), "bare-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  const machine = await startMachine(folder);
  onTestFinished(() => void machine.stop());
  const { PATH = "" } = machine.env;
  const app = await newComputer(program).start({
    ownPage: true,
    env: { PATH, HOME: machine.home },
  });
  const run = (code: string) => app.page.run(code);
  const reads = (text: string) =>
    expect.poll(() => run("document.body.innerText"), soon).toContain(text);
  return {
    app,
    machine,
    run,
    reads,
    /** Presses the control with this name, as soon as it can be pressed. */
    async press(name: string): Promise<void> {
      const code = `(() => {
        const named = (it) => [it.ariaLabel, it.innerText?.trim()].includes(${JSON.stringify(name)});
        const it = [...document.querySelectorAll("button")].find(
          (each) => named(each) && !each.disabled && !each.ariaBusy && each.checkVisibility());
        it?.click();
        return !!it;
      })()`;
      await expect.poll(() => run(code), soon).toBe(true);
    },
    /** The page of this host, once the program has opened it in the browser. */
    async opened(host: string): Promise<string> {
      const find = () => machine.opened().find((url) => new URL(url).hostname === host);
      await expect.poll(find, soon).toBeDefined();
      return machine.placeOf(find()!);
    },
  };
}

test("a bare computer gets its first AI by the window alone", async () => {
  const { run, reads, press, opened } = await sitDown();
  await press(vi["nav.settings"]);
  await press(vi["ui.settings.tab.health"]);
  await reads(vi["ui.health.notReady"]);
  const missing = {
    git: "git-scm.com",
    node: "nodejs.org",
    cli_claude: "code.claude.com",
  };
  for (const [item, host] of Object.entries(missing)) {
    await press(vi["ui.health.setupAll"]);
    expect(await submitPage(await opened(host))).toContain("Installed");
    await run("dispatchEvent(new Event('focus'))"); // the user comes back from the browser
    const isThere = `!document.querySelector("[data-health-open-rows] [data-health-item=${item}]")`;
    await expect.poll(() => run(isThere), soon).toBe(true);
  }

  await press(vi["ui.health.login"]);
  await press(vi["ui.health.consent.loginConfirm"]);
  await submitPage(await opened("claude.ai"), { email: "linh.bepmay@mail.example" });
  await reads(vi["ui.health.ready"]);
  await expect
    .poll(() => run(`document.querySelector("[data-rail-current]")?.innerText`), soon)
    .toContain("Claude");
  await expect.poll(() => run(`document.querySelector("[data-login-wait]")`), soon).toBeNull();
});
