// npm run bench [name ...]: measures what has to stay fast. It prints ratios and fails nothing.
import { spawnSync } from "node:child_process";
import fs from "node:fs";
import path from "node:path";
import { build } from "vite";
import { installPackages, installSystemTools, ROOT } from "./prepare.mjs";

const FOLDER = path.join(ROOT, "scripts", "bench");
const BUILT = path.join(ROOT, ".cache", "bench");

installPackages();
installSystemTools();

const wanted = process.argv.slice(2);
const known = fs
  .readdirSync(FOLDER)
  .filter((file) => file.endsWith(".ts"))
  .map((file) => path.basename(file, ".ts"));
const names = wanted.length === 0 ? known : known.filter((name) => wanted.includes(name));
if (names.length === 0) {
  console.error(`There is only: ${known.join(", ")}.`);
  process.exit(1);
}

await build({
  root: ROOT,
  configFile: false,
  logLevel: "warn",
  ssr: { noExternal: [/^@app\//] },
  build: {
    ssr: true,
    outDir: BUILT,
    target: "node20",
    sourcemap: true,
    copyPublicDir: false,
    rolldownOptions: {
      input: Object.fromEntries(names.map((name) => [name, path.join(FOLDER, `${name}.ts`)])),
      output: { entryFileNames: "[name].mjs" },
    },
  },
});

for (const name of names) {
  console.log(`\n${name}`);
  // One at a time, each in a process of its own: they would slow one another down.
  const file = path.join(BUILT, `${name}.mjs`);
  const run = spawnSync(process.execPath, ["--enable-source-maps", file], {
    cwd: ROOT,
    stdio: "inherit",
  });
  if (run.status !== 0) console.log(`${name} did not finish.`);
}
