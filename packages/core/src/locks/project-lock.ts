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

/**
 * Keeps a file of ours out of a project's version control, by the list that stays on this computer.
 * A folder without a repository of its own has no such list.
 */
async function ensureExcludeLine(
  project: { readonly root: string },
  { files, log }: Pick<LockPorts, "files" | "log">,
  line: string,
  accepted: readonly string[],
): Promise<void> {
  const git = files.join(project.root, ".git");
  if (!(await files.isDirectory(git))) {
    log.info("memory.git_exclude_skipped", { reason: "no_git_dir" });
    return;
  }
  const info = files.join(git, "info");
  const list = files.join(info, "exclude");
  const old = (await files.readText(list)) ?? "";
  if (old.split("\n").some((known) => accepted.includes(known.trim()))) return;
  await files.ensureDir(info);
  const gap = old === "" || old.endsWith("\n") ? "" : "\n";
  await files.writeText(list, `${old}${gap}${line}\n`);
  log.info("memory.git_exclude_added", { line });
}
