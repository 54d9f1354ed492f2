import { serialized } from "../files/serialized.ts";

const committing = new Set<Promise<unknown>>();

/** Git serves one at a time: whoever commits in a folder, or goes back there, waits for its turn. */
export function inGitQueue<T>(folder: string, task: () => Promise<T>): Promise<T> {
  const work = serialized(`save-points:${folder}`, task);
  committing.add(work);
  const forget = () => void committing.delete(work);
  work.then(forget, forget);
  return work;
}

/** Waits for those who commit now: a git that is ended at its work leaves its folder locked. */
export const gitAtRest = (): Promise<unknown> => Promise.allSettled(committing);
