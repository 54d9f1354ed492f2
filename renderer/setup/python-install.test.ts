/*
 * Drives the model against a fake bridge, from the question to the end of an install. The table
 * covers the endings that arrive as events, and the last test the one that never arrives, where
 * the watchdog has to step in.
 */
import type { SetupEvent } from "@app/shared/ipc/events";
import { expect, test, vi } from "vitest";
import { createFakeBridge } from "../dev-bridge/fake-bridge.ts";
import { INSTALL_WATCHDOG_MS } from "./install-watchdog.ts";
import { createPythonInstallModel } from "./python-install-model.ts";

const python = { kind: "setup", item: "python" } as const;
const check = { item: "python", state: "ok", blocking: false } as const;

/**
 * Brings a fresh model to the point where the install runs, and checks on the way that a yes
 * counts for nothing before the question.
 */
async function agree() {
  const bridge = createFakeBridge();
  const model = createPythonInstallModel(bridge);
  expect(await model.confirm()).toBeNull(); // nobody has been asked
  await model.ask();
  expect(model.store.get().consent?.display).toBe("install python");
  // The running install travels inside an object. Returned bare, the async function would wait for
  // it, and no test could send the ending.
  return { bridge, model, ending: model.confirm() };
}

test.each<[string, Omit<SetupEvent, "kind" | "item">, string | undefined]>([
  ["is there", { phase: "finished", check }, undefined],
  ["failed without a word", { phase: "failed" }, "setup.fix.python.install_failed"],
  [
    "is not there",
    { phase: "finished", check: { ...check, state: "missing", fixKey: "setup.install.denied" } },
    "setup.install.denied",
  ],
])("an install that ends tells whether Python %s", async (_case, end, errorKey) => {
  const { bridge, model, ending } = await agree();
  expect(model.store.get().installing).toBe(true);
  bridge.emit({ ...python, phase: "started" });
  bridge.emit({ ...python, ...end });
  // The case "failed without a word" brings no check, so null is expected there.
  expect(await ending).toEqual(end.check ?? null);
  expect(model.store.get()).toEqual({ installing: false, errorKey });
});

test("nobody waits for ever for an install that never ends", async () => {
  vi.useFakeTimers();
  try {
    const { model, ending } = await agree();
    // The async form also lets promises settle between timers, which the steps after the watchdog
    // need.
    await vi.advanceTimersByTimeAsync(INSTALL_WATCHDOG_MS);
    expect(await ending).toMatchObject({ state: "ok" }); // as the computer itself says
    expect(model.store.get().installing).toBe(false);
  } finally {
    // Also after a failed expectation, or later tests would run on a stopped clock.
    vi.useRealTimers();
  }
});
