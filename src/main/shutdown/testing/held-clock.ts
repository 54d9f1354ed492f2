import type { Clock } from "@app/shared/time-limit";

/** A clock that only moves when it is told to. */
export function heldClock() {
  const timers = new Set<{ readonly at: number; readonly ring: () => void }>();
  let now = 0;
  const clock: Clock = {
    after(ms, ring) {
      const timer = { at: now + ms, ring };
      timers.add(timer);
      return () => void timers.delete(timer);
    },
  };
  /** Lets everything happen that waits for no clock. */
  const settle = () => new Promise<void>((resolve) => setImmediate(resolve));
  return {
    clock,
    settle,
    async pass(ms: number): Promise<void> {
      now += ms;
      await settle();
      for (const timer of Array.from(timers).filter(({ at }) => at <= now)) {
        timers.delete(timer);
        timer.ring();
      }
      await settle();
    },
    waiting: () => timers.size,
  };
}
