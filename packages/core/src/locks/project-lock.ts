import { ensureExcludeLine } from "./git-exclude.ts";
import { acquireLockAt, lockHolderAt } from "./lock-file.ts";
import type { Lock, LockOwner, LockPorts, LockResult } from "./lock-file.ts";

const PROJECT_LOCK_FILE = ".project-lock.json";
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

export const projectLockHolder = (
  project: { readonly root: string },
  ports: LockPorts,
): Promise<Lock | null> => lockHolderAt(ports.files.join(project.root, PROJECT_LOCK_FILE), ports);
