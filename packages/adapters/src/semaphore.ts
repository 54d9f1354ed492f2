export interface SlotWait {
  /** True once the slot is held, false when the wait was cancelled. */
  readonly ready: Promise<boolean>;
  readonly cancel: () => void;
}

/** Lets a number of holders in; the others wait in the order in which they came. */
export class Semaphore {
  readonly #limit: number;
  #held = 0;
  readonly #waiters: ((granted: boolean) => void)[] = [];

  constructor(limit: number) {
    this.#limit = limit;
  }

  get active(): number {
    return this.#held;
  }

  acquire(): SlotWait {
    if (this.#held < this.#limit) {
      this.#held += 1;
      return { ready: Promise.resolve(true), cancel: () => {} };
    }
    let settle = (_granted: boolean): void => {};
    const ready = new Promise<boolean>((resolve) => (settle = resolve));
    this.#waiters.push(settle);
    return {
      ready,
      cancel: () => {
        const at = this.#waiters.indexOf(settle);
        if (at < 0) return; // granted already
        this.#waiters.splice(at, 1);
        settle(false);
      },
    };
  }

  /** Hands the slot to whoever waits longest. */
  release(): void {
    const next = this.#waiters.shift();
    if (next) next(true);
    else this.#held -= 1;
  }
}
