import { parseArgs } from "node:util";
import { isPidAlive } from "@app/platform/process-probe";
import { PROVIDERS } from "@app/shared/runs/run-events";
import type { ProviderId } from "@app/shared/runs/run-events";
import type { RunOptions } from "@app/shared/runs/adapter";
import { approvals } from "../adapters/approvals.ts";
import { createWorld } from "../adapters/world.ts";

/** Plays a scenario through each tool's adapter, in a project of its own, and prints what happens. */
export async function play(args: readonly string[]): Promise<void> {
  const { values, positionals } = parseArgs({
    args: [...args],
    allowPositionals: true,
    options: {
      tool: { type: "string" },
      interrupt: { type: "string" },
      timeout: { type: "string" },
      refuse: { type: "boolean", default: false },
    },
  });
  const prompt = `[[${positionals[0] ?? "default"}]] Write down what the shop sells`;
  for (const provider of PROVIDERS) {
    if (values.tool !== undefined && values.tool !== provider) continue;
    console.log(`\n${provider}`);
    const world = createWorld();
    const begun = performance.now();
    const print = (what: string): void =>
      console.log(`${(performance.now() - begun).toFixed(0).padStart(7)} ms  ${what}`);
    const bridge = await approvals((asked) => {
      print(`asks: ${asked.tool_name} ${JSON.stringify(asked.input).slice(0, 200)}`);
      return { allow: !values.refuse };
    });
    const more: Readonly<Record<ProviderId, Partial<RunOptions>>> = {
      claude: { runMode: "manual", permissionArgs: bridge.claudeArgs("manual") },
      codex: {},
      antigravity: { agyApproval: bridge.agyApproval, runMode: "auto" },
    };
    const timeoutMs = Number(values.timeout ?? 0);
    const options = world.options(provider, prompt, { ...more[provider], timeoutMs });
    const run = world.adapter(provider).startRun(options);
    const stop =
      values.interrupt === undefined
        ? undefined
        : setTimeout(() => void run.interrupt(), Number(values.interrupt));
    for await (const event of run) print(JSON.stringify(event));
    clearTimeout(stop);
    bridge.close();
    const left = world.tools.notes().find((note) => note.left !== undefined)?.left;
    if (left !== undefined)
      print(`the child that the tool has left is ${isPidAlive(left) ? "still there" : "gone"}`);
    world.remove();
  }
}
