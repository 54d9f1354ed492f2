/*
 * Turns command-line arguments into runs of the agent stack and prints a timeline of each. One
 * world and one stack, made for the chosen preset, serve the selected providers one after another,
 * with the user's answers fixed by flags before the first run. Each run is read to its end as a
 * stream of events before the next one starts, and the world is removed last.
 */
import { parseArgs } from "node:util";
import { startingMode } from "@app/main/headless/agents/run-modes";
import { isPidAlive } from "@app/platform/process-probe";
import type { SafetyPreset } from "@app/shared/ipc/settings";
import { PROVIDERS } from "@app/shared/runs/run-events";
import { createWorld } from "../adapters/world.ts";
import { createStack } from "../agents/stack.ts";

/**
 * Plays a scenario through each tool's whole stack, in a project of its own, and prints what happens:
 * the run's events, and what the user is asked and answers.
 */
export async function play(args: readonly string[]): Promise<void> {
  const { values, positionals } = parseArgs({
    args: [...args],
    allowPositionals: true,
    options: {
      tool: { type: "string" },
      preset: { type: "string", default: "safe" },
      interrupt: { type: "string" },
      timeout: { type: "string", default: "0" },
      refuse: { type: "boolean", default: false },
      remember: { type: "boolean", default: false },
      twice: { type: "boolean", default: false },
    },
  });
  let begun = 0;
  const print = (what: string): void =>
    console.log(`${(performance.now() - begun).toFixed(0).padStart(7)} ms  ${what}`);

  const preset = values.preset as SafetyPreset;
  const world = createWorld();
  const stack = await createStack(world, preset);
  stack.setUser(({ tool, target, class: risk }) => {
    // Refusing wins when both flags are given.
    const verdict = values.refuse ? "no" : values.remember ? "yes, always" : "yes";
    print(`the user is asked: ${tool} ${target} (${risk}); says ${verdict}`);
    return { allow: !values.refuse, remember: values.remember };
  });
  const tools = PROVIDERS.filter((provider) => !values.tool || values.tool === provider);
  // With two tools, `--twice` plays a, b, a, b on the same stack, so the second round meets
  // whatever the first left there.
  for (const provider of values.twice ? [...tools, ...tools] : tools) {
    const runMode = startingMode(provider, preset);
    console.log(`\n${provider}, ${runMode}`);
    // `print` counts from here, so each run's times start near 0.
    begun = performance.now();
    const prompt = `[[${positionals[0] ?? "default"}]] Write down what the shop sells`;
    const timeoutMs = Number(values.timeout);
    const run = stack.runner().start(world.options(provider, prompt, { runMode, timeoutMs }));
    // The value is still a string, so `--interrupt 0` is truthy and does interrupt, at once. The
    // timer is cleared when the run ends sooner.
    const stop = values.interrupt
      ? setTimeout(() => void run.interrupt(), Number(values.interrupt))
      : undefined;
    for await (const event of run) print(JSON.stringify(event));
    clearTimeout(stop);
    const left = world.tools.notes().findLast((note) => note.left !== undefined)?.left;
    if (left !== undefined)
      print(`the child that the tool has left is ${isPidAlive(left) ? "still there" : "gone"}`);
  }
  world.remove();
}
