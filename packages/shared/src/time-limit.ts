/** Timers as a collaborator, so that tests can hold time still. */
export interface Clock {
  /** Runs the action after the delay and answers how to call it off. */
  after(ms: number, action: () => void): () => void;
}

export const realClock: Clock = {
  after(ms, action) {
    const timer = setTimeout(action, ms);
    return () => clearTimeout(timer);
  },
};

/**
 * The work's outcome, or that of `late` once the time has passed. Late work goes on; it is only no
 * longer waited for.
 */
export async function within<T, L>(
  work: Promise<T>,
  ms: number,
  late: () => L,
  clock: Clock = realClock,
): Promise<T | L> {
  let callOff = () => {};
  const limit = new Promise<() => L>((resolve) => {
    callOff = clock.after(ms, () => resolve(late));
  });
  try {
    const outcome = await Promise.race([work.then((value) => () => value), limit]);
    return outcome();
  } finally {
    callOff();
  }
}
