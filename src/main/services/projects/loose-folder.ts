import { lstat, realpath } from "node:fs/promises";
import { dirname, join, resolve, sep } from "node:path";
import { errorCode, isMissing } from "../../log/error-code.ts";
import { projectFolderName } from "./folder-name.ts";

/** The folder that holds the folders of quick tasks. */
export const looseFolder = (workspace: string, messages: (key: string) => string): string =>
  join(
    workspace,
    projectFolderName(messages("folders.loose.dir"), () => false),
  );

export interface LooseTrashPorts {
  readonly looseDir: string;
  readonly isSafeProjectRoot: (path: string) => boolean;
  readonly trash?: (path: string) => Promise<void>;
}

/**
 * Moves the folder of a quick task to the system's trash: "ok", or why it stays. A folder that is not
 * exactly what the app made there, or that touches another project, is never moved.
 */
export async function trashLoose(
  target: string,
  others: readonly string[],
  ports: LooseTrashPorts,
): Promise<string> {
  if (!ports.isSafeProjectRoot(target)) return "unsafe_path";
  if (others.some((other) => overlap(other, target))) return "unsafe_path";
  try {
    const entry = await lstat(target);
    if (!entry.isDirectory()) return "unsafe_path"; // a link or a junction too
  } catch (error) {
    return isMissing(error) ? "ok" : errorCode(error);
  }

  const real = await realpath(target).catch(() => null);
  const parent = await realpath(ports.looseDir).catch(() => null);
  if (real === null || parent === null || !ports.isSafeProjectRoot(real)) return "unsafe_path";
  if (fold(dirname(real)) !== fold(parent) || fold(real) === fold(parent)) return "unsafe_path";
  for (const other of others) {
    const otherReal = await realOrWritten(other);
    if (otherReal === null || overlap(other, real) || overlap(otherReal, real))
      return "unsafe_path";
  }
  if (!ports.trash) return "no_port";
  await ports.trash(real);
  return "ok";
}

const fold = (path: string): string => resolve(path).toLowerCase();

function overlap(one: string, other: string): boolean {
  const [a, b] = [fold(one), fold(other)];
  const inside = (child: string, parent: string) =>
    child.startsWith(parent.endsWith(sep) ? parent : parent + sep);
  return a === b || inside(a, b) || inside(b, a);
}

/** Null when it can't be told where the path leads. */
async function realOrWritten(path: string): Promise<string | null> {
  try {
    return await realpath(path);
  } catch (error) {
    return isMissing(error) || errorCode(error) === "ENOTDIR" ? resolve(path) : null;
  }
}
