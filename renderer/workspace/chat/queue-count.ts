const counts = new Set<() => number>();

/** Every chat tells how many of its messages wait; answers how to stop. */
export function registerQueueCount(count: () => number): () => void {
  counts.add(count);
  return () => void counts.delete(count);
}

/** The messages that would be lost with the window. */
export const queuedMessageCount = (): number =>
  Array.from(counts).reduce((sum, count) => sum + count(), 0);
