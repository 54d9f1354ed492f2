import { resolve } from "node:path";

/** The last task of each key that has work; an idle key has no entry. */
const queues = new Map<string, Promise<void>>();

const settled = () => undefined;

/**
 * Runs the tasks of one key one after another; a task that fails does not stop the next. A key is a
 * path, compared without case, or any other name. A task must not wait for a later one of its own key.
 */
export function serialized<T>(key: string, task: () => T | Promise<T>): Promise<T> {
  const name = resolve(key).toLowerCase();
  const result = (queues.get(name) ?? Promise.resolve()).then(task);
  const tail = result.then(settled, settled).then(() => {
    if (queues.get(name) === tail) queues.delete(name);
  });
  queues.set(name, tail);
  return result;
}
