import type { LockPorts } from "./lock-file.ts";

/**
 * Keeps a file of ours out of a project's version control, by the list that stays on this computer.
 * A folder without a repository of its own has no such list.
 */
export async function ensureExcludeLine(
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
