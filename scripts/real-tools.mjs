// Installs the real AI tools beside the project, for the tests that run them, and prints where they are:
//   eval "$(node scripts/real-tools.mjs)" && npx vitest run --project e2e test/adapters/real-tools.test.ts
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const PACKAGES = { "@anthropic-ai/claude-code": "2.1.356", "@openai/codex": "0.177.3" };

const folder = join(import.meta.dirname, "..", ".cache", "real-tools");
const modules = join(folder, "node_modules");
const platform = `${process.platform}-${process.arch}`;
const end = process.platform === "win32" ? ".exe" : "";

/** The native programs lie inside the packages; their install scripts are not needed. */
function programs() {
  const vendor = join(modules, "@openai", `codex-${platform}`, "vendor");
  const target = existsSync(vendor) ? readdirSync(vendor)[0] : "";
  return {
    CLAUDE: join(modules, "@anthropic-ai", `claude-code-${platform}`, `claude${end}`),
    CODEX: join(vendor, target, "bin", `codex${end}`),
  };
}

const isInstalled = () => Object.values(programs()).every((program) => existsSync(program));

if (!isInstalled()) {
  mkdirSync(folder, { recursive: true });
  const manifest = { name: "real-tools", private: true, dependencies: PACKAGES };
  writeFileSync(join(folder, "package.json"), JSON.stringify(manifest));
  const args = ["install", "--ignore-scripts", "--no-audit", "--no-fund"];
  // The output goes to standard error: standard output holds the variables alone.
  const { status } = spawnSync("npm", args, {
    cwd: folder,
    stdio: ["ignore", 2, 2],
    shell: process.platform === "win32",
  });
  if (status !== 0 || !isInstalled()) {
    console.error("The real tools could not be installed.");
    process.exit(1);
  }
}
for (const [name, program] of Object.entries(programs()))
  console.log(`export ${name}='${program}'`);
