// npm run dev: builds on every change and starts the program anew.
import { spawn } from "node:child_process";
import { once } from "node:events";
import path from "node:path";
import { prepare, ROOT } from "./prepare.mjs";

/** One change may concern several parts of the program. */
const QUIET_MS = 300;
const PARTS = ["client", "bridge", "fileBridge", "main"];

await prepare();
const { createBuilder } = await import("vite");
const builder = await createBuilder({ logLevel: "warn", build: { watch: {} } });

let program;
let soon;
let starting = Promise.resolve();
const built = new Set();

for (const part of PARTS) {
  const watcher = await builder.build(builder.environments[part]);
  watcher.on("event", (event) => {
    if (event.code === "ERROR") console.error(event.error);
    if (event.code !== "END") return;
    built.add(part);
    clearTimeout(soon);
    if (built.size === PARTS.length)
      soon = setTimeout(() => void (starting = starting.then(startAnew)), QUIET_MS);
  });
}

async function startAnew() {
  if (program?.kill()) await once(program, "exit"); // a program that still ends would be raised instead
  program = spawn(
    process.execPath,
    ["--enable-source-maps", path.join(ROOT, "dist/main/main.js")],
    { stdio: "inherit" },
  );
}
