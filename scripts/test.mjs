// npm test: makes the machine ready, then checks the whole project. With names of test files or
// folders it runs just those tests.
import { spawnSync } from "node:child_process";
import path from "node:path";
import { BROWSER_VARIABLE, findBrowser } from "./find-browser.mjs";
import { Missing, prepare, ROOT } from "./prepare.mjs";

const bin = (name) => path.join(ROOT, "node_modules", ".bin", name);

function check(title, command, args) {
  const begun = Date.now();
  const { status } = spawnSync(command, args, {
    cwd: ROOT,
    stdio: "inherit",
    shell: process.platform === "win32",
    env: { ...process.env, [BROWSER_VARIABLE]: findBrowser() ?? "" },
  });
  if (status !== 0) {
    console.error(`\n${title}: failed.`);
    process.exit(status ?? 1);
  }
  console.log(`${title}: fine, ${((Date.now() - begun) / 1000).toFixed(1)} s`);
}

try {
  await prepare();
} catch (error) {
  if (!(error instanceof Missing)) throw error;
  console.error(error.message);
  process.exit(1);
}

const wanted = process.argv.slice(2);
if (wanted.length === 0) {
  check("Format", bin("oxfmt"), ["--check"]);
  check("Types", bin("tsc"), ["-b"]);
  check("Lint", bin("oxlint"), ["--type-aware"]);
}
check("Tests", bin("vitest"), ["run", ...wanted]);
