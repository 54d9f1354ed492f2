/*
 * Claims the folder and opens one window, or says only "second" when the claim fails. The tests in
 * process.test.ts wait for these very lines, so their wording matters, and "open" comes only once
 * the page has loaded.
 */
import { createShell } from "@app/shell/create-shell";

/** A small program with one window. It says on standard output what happens to it. */
const [folder = "", pages = "", bridge = "", display = ""] = process.argv.slice(2);
const say = (line: string) => process.stdout.write(`${line}\n`);

const shell = createShell({
  name: "Small program",
  locale: "en",
  folder,
  pages,
  headless: display !== "screen",
});

if (await shell.claimInstance(folder, (argv) => say(`called ${argv.at(-1)}`))) {
  const window = shell.createWindow({
    title: "Small program",
    width: 900,
    height: 600,
    guards: { navigate: () => false },
    bridge,
  });
  let asked = 0;
  window.contents.handle(async (channel) => void say(channel));
  window.onClose(() => {
    say("asked");
    // The first press counts to 1 and keeps the window; the second counts to 2 and lets it close.
    return ++asked > 1;
  });
  window.contents.on("gone", (reason) => say(`gone ${reason}`));
  window.on("resize", () => say(`${window.contentSize().width} wide`));
  window.on("closed", () => shell.quit());
  await window.contents.load({ file: `${pages}/index.html` });
  say("open");
} else {
  say("second");
}
