interface Bus<A extends readonly unknown[]> {
  readonly emit: (...args: A) => void;
  readonly on: (listener: (...args: A) => void) => () => void;
}

function createBus<A extends readonly unknown[]>(): Bus<A> {
  const listeners = new Set<(...args: A) => void>();
  return {
    emit(...args) {
      for (const listener of Array.from(listeners)) listener(...args);
    },
    on(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

const accounts = createBus<[]>();
const health = createBus<[]>();
const feedback = createBus<[]>();
const guide = createBus<[path: string]>();

// Any view may ask for these pages, however deep it stands; the shell opens them.
export const openAccounts = accounts.emit;
export const onOpenAccounts = accounts.on;
export const openHealth = health.emit;
export const onOpenHealth = health.on;
export const openFeedback = feedback.emit;
export const onOpenFeedback = feedback.on;
/** Takes a page of the guide, with its fragment. */
export const openGuide = guide.emit;
export const onOpenGuide = guide.on;
