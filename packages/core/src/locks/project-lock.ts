import { ensureExcludeLine } from "./git-exclude.ts";
import { acquireLockAt } from "./lock-file.ts";
import type { LockOwner, LockPorts, LockResult } from "./lock-file.ts";

export const PROJECT_LOCK_FILE = ".project-lock.json";
const LOCK_LINE = `/${PROJECT_LOCK_FILE}`;
const CLAIMS_LINE = `${LOCK_LINE}.takeover-*`;

/** Only work that may change the folder keeps others out. */
export function lockRequired(access: "edit" | "read-only"): boolean {
  return access === "edit";
}

/** Keeps every other editing run, merge or adoption out of the folder, whichever process it is in. */
export async function acquireProjectLock(
  project: { readonly root: string },
  owner: LockOwner,
  ports: LockPorts,
): Promise<LockResult> {
  await ensureExcludeLine(project, ports, LOCK_LINE, [LOCK_LINE, PROJECT_LOCK_FILE]);
  return acquireLockAt(ports.files.join(project.root, PROJECT_LOCK_FILE), owner, ports, () =>
    ensureExcludeLine(project, ports, CLAIMS_LINE, [CLAIMS_LINE]),
  );
}
