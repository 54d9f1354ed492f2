/*
 * Drives the shutdown gate on a held clock, so that its limits pass without real waiting. The
 * helper builds a gate over a given shutdown and given children, and flattens its log into strings
 * for the tests to compare. Time moves only through pass, while promise steps that wait for no
 * timer run on their own.
 */
import { expect, test } from "vitest";
import type { SpawnHandle } from "@app/platform/port";
import type { LogFields } from "@app/shared/log";
import { createShutdownGate } from "./gate.ts";
import { heldClock } from "./testing/held-clock.ts";

const never = () => new Promise<never>(() => {});
const child = (pid: number, killTree: () => Promise<void>) =>
  ({ pid, killTree }) as unknown as SpawnHandle;

function gateOf(shutdown: () => Promise<void>, children: readonly SpawnHandle[] = []) {
  const lines: string[] = [];
  // Keeps the field values and drops their names, so { pid: 7, ok: true } ends up as
  // "shutdown_child_killed 7 true".
  const line = (event: string, fields: LogFields = {}) =>
    void lines.push([event, ...Object.values(fields)].join(" "));
  const { clock, pass, waiting } = heldClock();
  const log = { info: line, warn: line, error: line };
  const gate = createShutdownGate({ shutdown, leftovers: () => children, log, clock });
  return { gate, lines, pass, waiting };
}

test("services end once, however many wait for it, and then what they left behind", async () => {
  let times = 0;
  const killed: number[] = [];
  const kill = (pid: number) => child(pid, async () => void killed.push(pid));
  const shutdown = async () => {
    times++;
  };
  const { gate, lines, waiting } = gateOf(shutdown, [kill(7), kill(8)]);
  expect([gate.running, gate.done]).toEqual([false, false]);
  // The second call comes while the first is still under way, so both must share one run.
  const runs = [gate.run(), gate.run()];
  expect([gate.running, gate.done]).toEqual([true, false]);
  await Promise.all(runs);
  expect([times, killed, waiting()]).toEqual([1, [7, 8], 0]);
  expect([gate.running, gate.done]).toEqual([false, true]);
  expect(lines).toEqual(["shutdown_child_killed 7 true", "shutdown_child_killed 8 true"]);
});

test("nothing that hangs or fails keeps the program from ending", async () => {
  const failing = gateOf(
    () => Promise.reject(new Error()),
    [child(7, () => Promise.reject(new Error()))],
  );
  await failing.gate.run();
  expect(failing.lines).toEqual(["shutdown_failed", "shutdown_child_killed 7 false"]);

  const hanging = gateOf(never, [child(7, never)]);
  void hanging.gate.run();
  // Two passes are needed: the kill limit is armed only after the service limit has rung at
  // 10,000, so it falls due at 15,000. One pass of 15,000 would arm it for 20,000 and leave the
  // gate undone.
  await hanging.pass(10_000);
  expect(hanging.gate.done).toBe(false);
  await hanging.pass(5_000);
  expect([hanging.gate.done, hanging.lines]).toEqual([true, ["shutdown_limit_hit"]]);
});
