/*
 * Scales timers by the seed's pace: 6,000 ms at 0.5 takes 3,000.
 */
import type { LiveSeed } from "./live-seed.ts";

export type Pause = (ms: number) => Promise<void>;

export const pauseOf =
  ({ pace = 1 }: LiveSeed): Pause =>
  (ms) =>
    new Promise((done) => setTimeout(done, ms * pace));
