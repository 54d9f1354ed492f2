/*
 * Shows elapsed time and the current step, and adds a notice after ninety seconds without an
 * event. WorkingIndicator makes a clock whose store receives a new time every second while
 * mounted. The view computes its spans from that time and its props, and owns no timer, so another
 * clock can drive it.
 */
import { useState } from "react";
import { useModel, type ScreenModel } from "./model.ts";
import { createStore, useStore } from "./store.ts";
import { useT } from "./text.tsx";
import type { WorkingStep } from "./working-step.ts";

const TICK_MS = 1_000;
const QUIET_MS = 90_000;

export interface TimeSource {
  readonly now: () => number;
  /** Calls back every so many milliseconds; answers how to stop. */
  readonly every: (ms: number, tick: () => void) => () => void;
}

const systemTime: TimeSource = {
  now: Date.now,
  every(ms, tick) {
    const timer = setInterval(tick, ms);
    return () => clearInterval(timer);
  },
};

export type WorkingClock = ScreenModel<{ readonly now: number }>;

export function createWorkingClock(time: TimeSource = systemTime): WorkingClock {
  const store = createStore({ now: time.now() });
  const tick = () => store.set({ now: time.now() });
  return {
    store,
    // Sets the time at once on mounting, as the interval first fires a full second later.
    load: async () => tick(),
    attach: () => time.every(TICK_MS, tick),
  };
}

export interface WorkingIndicatorProps {
  readonly startedAt?: number;
  readonly lastEventAt?: number;
  readonly step?: WorkingStep;
  readonly waitingApproval?: boolean;
}

/** Shows that an AI is at work: since when, on what, and when it has gone quiet. */
export function WorkingIndicator(props: WorkingIndicatorProps) {
  // The empty list keeps one clock across renders; a new one each time would restart the timer.
  const clock = useModel(createWorkingClock, []);
  // The initializer runs once, so this fallback start stays put while the clock moves on.
  const [mountedAt] = useState(() => clock.store.get().now);
  return <WorkingIndicatorView {...props} clock={clock} mountedAt={mountedAt} />;
}

interface ViewProps extends WorkingIndicatorProps {
  readonly clock: Pick<WorkingClock, "store">;
  readonly mountedAt: number;
}

export function WorkingIndicatorView({
  startedAt,
  lastEventAt,
  step = "thinking",
  waitingApproval,
  clock,
  mountedAt,
}: ViewProps) {
  const t = useT();
  const { now } = useStore(clock.store);
  const start = startedAt ?? mountedAt;
  // Without any event yet, quiet is counted from the start.
  const quiet = now - (lastEventAt ?? start);
  // Waiting for approval hides whatever step was passed.
  const shown = waitingApproval ? "approval" : step;
  return (
    <div className="working" data-working>
      <p className="row">
        <span className="spinner" aria-hidden data-working-spinner />
        <span data-working-elapsed>
          {t("ui.working.elapsed", { time: formatElapsed(now - start) })}
        </span>
      </p>
      <p role="status" aria-live="polite" data-working-step={shown}>
        {t(`ui.working.step.${shown}`)}
      </p>
      {quiet >= QUIET_MS && (
        <p data-working-quiet>{t("ui.working.quiet", { time: formatElapsed(quiet) })}</p>
      )}
    </div>
  );
}

/** 1:05, or 1:02:05 from the first hour on. */
export function formatElapsed(ms: number): string {
  // A start or event later than the last tick gives a negative span, which is held at 0:00.
  const total = Math.max(0, Math.floor(ms / 1_000));
  const pair = (value: number) => String(value).padStart(2, "0");
  const hours = Math.floor(total / 3_600);
  const minutes = Math.floor(total / 60) % 60;
  // 3,725 seconds give 1 hour, 62 % 60 = 2 minutes and 5 seconds, so `1:02:05`. Minutes are padded
  // only behind an hour.
  return `${hours ? `${hours}:${pair(minutes)}` : minutes}:${pair(total % 60)}`;
}
