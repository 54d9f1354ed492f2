/*
 * Drives the built program through its own page, from a first request for work to a restart of the
 * program. The program is copied once, and each start gets a set of hands that sends code into the
 * page and polls until the wanted element or text is there. The steps lean on each other: notes.md
 * must have been written before it can be taken back, and the second start uses the same computer,
 * so that what the first one stored can be found again.
 */
import { existsSync, readFileSync, rmSync } from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import vi from "../../brand/locales/vi.json" with { type: "json" };
import { builtProgram, newComputer } from "./start-app.ts";
import type { App } from "./start-app.ts";

let program = "";
// The limit of two minutes covers both the preparation and the copying; the test needs the path
// that is set here.
beforeAll(async () => {
  program = await builtProgram();
}, 120_000);
afterAll(() => rmSync(program, { recursive: true, force: true }));

/** However busy the machine is. */
const soon = { timeout: 30_000 };

/** Somebody at the program's window. */
function handsOn({ page }: App) {
  /** Does something with an element, as soon as it is there and can be used. */
  const once = (selector: string, act: string, name?: string) =>
    expect
      .poll(
        () =>
          page.run(`(() => {
            const name = ${JSON.stringify(name)};
            const it = [...document.querySelectorAll(${JSON.stringify(selector)})].find((each) =>
              !each.disabled && each.checkVisibility() &&
              (!name || [each.ariaLabel, each.innerText.trim().split("\\n")[0]].includes(name)));
            if (it) { it.focus(); ${act}; }
            return !!it;
          })()`),
        soon,
      )
      .toBe(true);
  // These differ in how an element is found: press goes by a button's label or the first line of
  // its text, click by a selector alone. Both pass over what is disabled or hidden, and take the
  // first match.
  return {
    press: (name: string) => once("button", "it.click()", name),
    click: (selector: string) => once(selector, "it.click()"),
    write: (text: string) =>
      once(
        "[data-chat-composer]",
        `document.execCommand("insertText", false, ${JSON.stringify(text)})`,
      ),
    /** A key where the focus is. */
    key: (name: string) =>
      page.run(`document.activeElement.dispatchEvent(
        new KeyboardEvent("keydown", { key: "${name}", bubbles: true, cancelable: true }))`),
    reads: (text: string) =>
      expect.poll(() => page.run("document.body.innerText"), soon).toContain(text),
  };
}

test("a first piece of work is asked for, allowed, seen, taken back, and still there tomorrow", async () => {
  const computer = newComputer(program);
  const app = await computer.start({ ownPage: true });
  const { press, click, reads, key, write } = handsOn(app);
  await press(vi["ui.loose.add"]);
  await click("[data-run-mode]");
  await click("[data-run-mode-menu] [data-option=manual]");
  await click("[data-run-mode=manual]"); // it has been taken over
  await click("[data-run-mode=manual]");

  await write("Ghi giá bánh: 300.000");
  await key("Enter");
  await reads(vi["ui.approval.allow"]);
  await new Promise((resolve) => setTimeout(resolve, 700)); // a key that comes at once is not meant
  await key("1");
  await reads("now holds your request");
  await reads(vi["ui.chat.changes.title"].replace("{count}", "1"));

  const { projects } = await app.ask("projects.list", {});
  const notes = path.join(projects[0]!.path, "notes.md");
  expect(readFileSync(notes, "utf8")).toContain("300.000");
  await press(vi["ui.project.tab.savePoints"]);
  await click("main ol > li:last-child .btn"); // the oldest: before the AI came
  await press(vi["ui.savePoints.confirm"]);
  await reads(vi["ui.savePoints.restored"]);
  expect(existsSync(notes)).toBe(false);

  // An orderly end gives the code 0. A process that the signal itself had ended would give null
  // here, and the test would fail.
  app.process.kill("SIGTERM");
  expect(await app.ended).toBe(0);
  const next = handsOn(await computer.start({ ownPage: true }));
  // The text of the request is now the name of a button, which can only come from what the first
  // start has stored.
  await next.press("Ghi giá bánh: 300.000");
  await next.reads("now holds your request");
});
