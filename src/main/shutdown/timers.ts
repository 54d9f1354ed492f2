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

/** Waits for the work, but no longer than the limit; tells which came first. */
export async function within<T>(
  work: Promise<T>,
  ms: number,
  clock: Clock,
): Promise<{ readonly done: true; readonly value: T } | { readonly done: false }> {
  let callOff = () => {};
  const limit = new Promise<{ done: false }>((resolve) => {
    callOff = clock.after(ms, () => resolve({ done: false }));
  });
  try {
    return await Promise.race([work.then((value) => ({ done: true as const, value })), limit]);
  } finally {
    callOff();
  }
}
