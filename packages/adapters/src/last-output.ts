/** How long a run waits for output once its process is gone or can't be ended. */
export const OUTPUT_GRACE_MS = 2_000;

/**
 * The end of a run's output when its pipe doesn't close by itself: a server that the AI has started
 * holds it open for as long as it runs.
 */
export class LastOutput {
  readonly #graceMs: number;
  #timer: NodeJS.Timeout | undefined;
  #over = false;
  #cut = false;
  #stopWaiting = (): void => {};

  constructor(graceMs = OUTPUT_GRACE_MS) {
    this.#graceMs = graceMs;
  }

  /** Somebody still held the pipe when the grace was over. */
  get wasCut(): boolean {
    return this.#cut;
  }

  /** From now on, only output that comes within the grace counts. */
  readonly expect = (): void => {
    if (!this.#over) this.#timer ??= setTimeout(() => this.close(), this.#graceMs);
  };

  /** Nobody waits any longer. */
  close(): void {
    clearTimeout(this.#timer);
    this.#over = true;
    this.#stopWaiting();
  }

  /** The promise's value, or null when the grace ends first. What is there already is always taken. */
  #within<T>(promise: Promise<T>): Promise<T | null> {
    return new Promise((resolve, reject) => {
      this.#stopWaiting = () => setImmediate(resolve, null);
      promise.then(resolve, reject);
      if (this.#over) this.#stopWaiting();
    });
  }

  async *lines(lines: AsyncIterable<string>): AsyncGenerator<string, void, undefined> {
    const iterator = lines[Symbol.asyncIterator]();
    try {
      for (;;) {
        const next = await this.#within(iterator.next());
        this.#cut = next === null;
        if (next === null || next.done) return;
        yield next.value;
      }
    } finally {
      // Not awaited: it takes effect when a survivor that holds the pipe speaks or ends.
      void iterator.return?.();
    }
  }

  /**
   * The exit code, once the streams have closed or the grace is over; null when there is none or the
   * process is still there.
   */
  async exitCode(
    exit: Promise<number | null>,
    ended: Promise<number | null>,
  ): Promise<number | null> {
    return (await this.#within(exit)) ?? this.#within(ended);
  }
}
