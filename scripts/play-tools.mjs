// Runs a scenario of the scripted AI tools through each tool's whole stack and prints what happens:
//   node scripts/play-tools.mjs [scenario] [--tool codex] [--preset safe] [--refuse] [--remember] [--twice]
//     [--interrupt ms] [--timeout ms]
import { join } from "node:path";
import { runnerImport } from "vite";

const { module } = await runnerImport(join(import.meta.dirname, "..", "test", "tools", "play.ts"), {
  configFile: false,
  logLevel: "error",
  ssr: { noExternal: [/^@app\//] },
});
await module.play(process.argv.slice(2));
