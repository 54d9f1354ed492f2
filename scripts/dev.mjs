// npm run dev: builds on every change and starts the program anew.
import { spawn } from "node:child_process";
import path from "node:path";
import { prepare, ROOT } from "./prepare.mjs";

await prepare();
const { createBuilder } = await import("vite");
const builder = await createBuilder({ logLevel: "warn", build: { watch: {} } });

let program;
for (const name of ["client", "bridge", "fileBridge", "main"]) {
  const watcher = await builder.build(builder.environments[name]);
  watcher.on("event", (event) => {
    if (event.code === "ERROR") console.error(event.error);
    if (event.code !== "END" || name !== "main") return;
    program?.kill();
    program = spawn(
      process.execPath,
      ["--enable-source-maps", path.join(ROOT, "dist/main/main.js")],
      { stdio: "inherit" },
    );
  });
}
