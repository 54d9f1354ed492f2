// node scripts/demo-machine.mjs: starts the program on a bare computer, where nothing is installed and nobody
// is signed in, to walk the whole road by hand. Its web pages are stand-ins, its AI tools are scripted.
import { spawn } from "node:child_process";
import { rmSync, watchFile } from "node:fs";
import path from "node:path";
import { startMachine } from "../test/tools/machine.mjs";
import { findBrowser } from "./find-browser.mjs";
import { ROOT, hasDisplay, prepare } from "./prepare.mjs";

await prepare();
const folder = path.join(ROOT, ".cache", "demo-machine");
rmSync(folder, { recursive: true, force: true });
const hasScreen = process.platform !== "linux" || hasDisplay();
const machine = await startMachine(folder, { openReally: hasScreen });

console.log("Every page that the program opens is told here, with the place of its stand-in.");
let told = 0;
const tell = () => {
  const pages = machine.opened();
  for (const url of pages.slice(told))
    console.log(`${new URL(url).hostname}: ${machine.placeOf(url)}`);
  told = pages.length;
};
watchFile(machine.openedFile, { interval: 300 }, tell);

const program = spawn(
  process.execPath,
  ["--enable-source-maps", path.join(ROOT, "dist/main/main.js"), ...process.argv.slice(2)],
  {
    stdio: "inherit",
    env: {
      ...machine.env,
      WORKBENCH_BROWSER: findBrowser() ?? "",
      ...(!hasScreen && { WORKBENCH_HEADLESS: "1" }),
    },
  },
);
for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => program.kill(signal));
const code = await new Promise((done) => program.on("exit", done));
await machine.stop();
process.exit(code ?? 1);
