import { resolve } from "node:path";

/** Whether two paths name one folder, by the rules of the system that we run on. */
export function sameFolder(one: string, other: string): boolean {
  const [a, b] = [resolve(one), resolve(other)];
  return process.platform === "win32" ? a.toLowerCase() === b.toLowerCase() : a === b;
}
