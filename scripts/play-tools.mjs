// Runs a scenario of the scripted AI tools through each tool's adapter and prints the events:
//   node scripts/play-tools.mjs [scenario] [--tool codex] [--interrupt ms] [--timeout ms] [--refuse]
import { join } from "node:path";
import { runnerImport } from "vite";

const { module } = await runnerImport(join(import.meta.dirname, "..", "test", "tools", "play.ts"), {
  configFile: false,
  logLevel: "error",
  ssr: { noExternal: [/^@app\//] },
});
await module.play(process.argv.slice(2));
