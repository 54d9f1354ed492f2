/*
 * Keeps a file of the accounts that ran out of quota and drops marks once their time has passed.
 * Reads and changes go through `inQueue`, and answers and changes alike start from the marks that
 * still live, so callers do not see a dead one. Each write also sets a timer for the next known
 * reset; when it fires, `expire` removes what is over and announces it. Shutdown stops the timer
 * but leaves the file.
 */
import type { EventLog } from "@app/shared/log";
import { QUOTA_MARKS } from "@app/shared/persisted/files/quota-marks";
import type { QuotaMarksFile } from "@app/shared/persisted/files/quota-marks";
import { errorName } from "../../log/error-name.ts";
import { writeJsonAtomic } from "../../headless/files/atomic-write.ts";
import { serialized } from "../../headless/files/serialized.ts";
import { quotaFileReader } from "./quota-file.ts";

type Marks = QuotaMarksFile["profiles"];
export type QuotaMark = Marks[string];

/** How long an account counts as out of quota when nobody said until when. */
export const QUOTA_UNKNOWN_MS = 3_600_000;
/** A timer for longer would overflow, and a computer may sleep meanwhile. */
export const QUOTA_TIMER_MAX_MS = 86_400_000;

/** Runs the action after the delay and answers how to call it off. */
export interface QuotaTimer {
  set(delayMs: number, action: () => void): () => void;
}

const idleTimer: QuotaTimer = {
  set(delayMs, action) {
    // Unreferenced, so that a waiting timer does not keep the process running.
    const timer = setTimeout(action, delayMs).unref();
    return () => clearTimeout(timer);
  },
};

/** Which accounts are out of quota, and until when. */
export interface QuotaMarks {
  alive(): Promise<Marks>;
  mark(profileId: string, resetAt?: string): Promise<void>;
  clear(profileId: string): Promise<void>;
  /** Like `clear`, for an account that is no more: nobody needs to hear of it. */
  forget(profileId: string): Promise<void>;
  shutdown(): void;
}

export interface QuotaMarksDeps {
  readonly file: string;
  readonly log: EventLog;
  readonly announce: () => void;
  readonly now: () => number;
  readonly timer?: QuotaTimer;
}

/** When the mark's quota resets, or NaN when that is not known. */
export const resetTime = ({ until }: QuotaMark): number =>
  until === undefined ? Number.NaN : Date.parse(until);

function isAlive(mark: QuotaMark, nowMs: number): boolean {
  const until = resetTime(mark);
  // A mark is over from the very millisecond of its end. One set at 10:00 without a reset time
  // lives until 11:00.
  return (Number.isNaN(until) ? Date.parse(mark.at) + QUOTA_UNKNOWN_MS : until) > nowMs;
}

export function createQuotaMarks(deps: QuotaMarksDeps): QuotaMarks {
  const { file, log, announce, now, timer = idleTimer } = deps;
  const readStored = quotaFileReader<QuotaMarksFile>(file, {
    schema: QUOTA_MARKS.versions[0].schema,
    log,
    now,
    aside: "broken",
    moveFailed: "quota_broken_move_failed",
  });
  let callOff = () => {};
  let stopped = false;

  const inQueue = <T>(task: () => Promise<T>): Promise<T> => serialized(file, task);
  const stored = async (): Promise<Marks> => (await readStored())?.profiles ?? {};
  const living = (marks: Marks): Marks => {
    const nowMs = now();
    return Object.fromEntries(Object.entries(marks).filter(([, mark]) => isAlive(mark, nowMs)));
  };

  // Call it only from a task in the queue, the same one that read the marks; otherwise a change
  // made in between would be lost.
  async function write(profiles: Marks): Promise<void> {
    await writeJsonAtomic(file, { v: 1, profiles } satisfies QuotaMarksFile);
    arm(profiles);
  }

  /** Waits for the next reset that is known. */
  function arm(marks: Marks): void {
    callOff();
    callOff = () => {};
    const resets = Object.values(marks)
      .map(resetTime)
      .filter((time) => !Number.isNaN(time));
    if (stopped || resets.length === 0) return;
    // A reset already past gives 0. One three days off gives 86,400,000 instead of 259,200,000;
    // the timer then fires early and `expire` arms it again.
    const delay = Math.min(QUOTA_TIMER_MAX_MS, Math.max(0, Math.min(...resets) - now()));
    callOff = timer.set(delay, () => void inBackground(expire));
  }

  async function expire(): Promise<void> {
    const all = await stored();
    const left = living(all);
    const count = Object.keys(all).length - Object.keys(left).length;
    // Nothing is over yet when the delay was capped, so it waits on without writing or announcing.
    if (count === 0) return arm(left);
    await write(left);
    if (stopped) return;
    log.info("quota_expired", { count });
    announce();
  }

  const inBackground = (task: () => Promise<void>): Promise<void> =>
    inQueue(task).catch((error) => log.warn("quota_timer_failed", { name: errorName(error) }));

  /** Answers whether there was a mark. */
  const drop = (profileId: string): Promise<boolean> =>
    inQueue(async () => {
      // A mark that is already over counts as absent: nothing is written, and `clear` stays
      // silent.
      const { [profileId]: gone, ...others } = living(await stored());
      if (gone) await write(others);
      return gone !== undefined;
    });

  // Picks up the timer for marks already in the file; a reset that has passed gives a delay of 0.
  void inBackground(async () => arm(await stored()));

  return {
    alive: () => inQueue(async () => living(await stored())),

    async mark(profileId, resetAt) {
      // A reset time that is no date is treated as unknown, not as a failure.
      const until = resetAt !== undefined && !Number.isNaN(Date.parse(resetAt)) ? resetAt : null;
      const isNews = await inQueue(async () => {
        const marks = living(await stored());
        const before = marks[profileId];
        const mark = { ...(until !== null && { until }), at: new Date(now()).toISOString() };
        await write({ ...marks, [profileId]: mark });
        // Repeating a mark with the same `until` renews `at` but is no news. Without a reset time
        // this still moves the end: marked at 10:00 and again at 10:30, it lasts until 11:30.
        return !before || before.until !== mark.until;
      });
      if (!isNews) return;
      log.info("quota_marked", { profileId, hasUntil: until !== null });
      announce();
    },

    async clear(profileId) {
      if (!(await drop(profileId))) return;
      log.info("quota_cleared", { profileId });
      announce();
    },

    forget: async (profileId) => {
      await drop(profileId);
    },

    shutdown() {
      // A task still in the queue may reach `arm` after this; the flag keeps it from starting a
      // new timer.
      stopped = true;
      callOff();
    },
  };
}
