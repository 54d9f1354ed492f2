/*
 * Checks that the reported starts of the machine and of this process stay put when a faked Date
 * jumps 365 days ahead.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { machineStartedAt, ownStartedAt } from "./process-probe.ts";

test("what was written before the clock was set forward is still of this start", () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const written = Date.now();
  vi.setSystemTime(written + 365 * 86_400_000);
  expect(Math.max(machineStartedAt(), ownStartedAt())).toBeLessThanOrEqual(written);
});
