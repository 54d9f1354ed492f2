/*
 * Checks what the three ways of running a command report when the child outlives its time limit.
 * Each run gets a fake child that hangs until killTree, lets 5 ms pass, and shows what becomes of
 * half an output, a late exit code of 0 and a failed kill.
 */
import { expect, test } from "vitest";
import type { SpawnHandle } from "./port.ts";
import { execCollect, runCapture, runChecked } from "./process-runs.ts";

const request = { exe: "/bin/x", args: [], cwd: "/" };

/** A child that ends, with code 0 and half of its output, only when it is killed. */
function hanging(killFailure?: string) {
  let end = (): void => {};
  const ended = new Promise<void>((resolve) => (end = resolve));
  const handle: SpawnHandle = {
    pid: 1,
    lines: (async function* () {
      yield "half";
      await ended;
    })(),
    stderr: () => "",
    exit: ended.then(() => 0),
    ended: ended.then(() => 0),
    write: () => {},
    killTree: async () => {
      // The end comes before the failure, so output and exit code settle and no run waits out its
      // grace period.
      end();
      if (killFailure !== undefined) throw new Error(killFailure);
    },
    endSurvivors: () => Promise.resolve(),
  };
  return { spawn: () => handle };
}

test("a run that was cut short is never taken for a success", async () => {
  expect(await runCapture(hanging(), request, 5)).toMatchObject({
    lines: ["half"],
    timedOut: true,
  });
  // The killed child answers 0, and 0 || null gives null, hence the ending of the message.
  await expect(runChecked(hanging(), "probe", request, 5)).rejects.toThrow("probe_failed:null");
});

test("a tree that may live on is an error for whoever gathers evidence", async () => {
  const stubborn = hanging("kill_tree_failed:1");
  await expect(execCollect(stubborn, { ...request, timeoutMs: 5 })).rejects.toThrow(
    "kill_tree_failed:1",
  );
  expect((await runCapture(hanging("kill_tree_failed:1"), request, 5)).timedOut).toBe(true);
});
