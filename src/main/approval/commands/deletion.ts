/** Deletions that nobody could take back: the save points lie in the project's folder too. */
import type { ApprovalClass } from "@app/shared/runs/approval-classes";
import { driveForm } from "../folders.ts";

const set = (names: string): ReadonlySet<string> => new Set(names.split(" "));

const DELETERS = set("rm rmdir rd del erase ri remove-item rimraf");
export const isDeleter = (program: string): boolean => DELETERS.has(program);
const RECURSIVE = /^(?:-[a-z]*r[a-z]*|--recursive|\/s)$/i;
const OPTION = /^(?:-|\/[a-z]$)/i;
/** With these, a search finds only some of the files. */
const PICKS = /^-(?:i?name|i?path|i?regex|wholename|empty)$/;
const MIRRORS = /^(?:--del|\/\/?(?:mir|purge)$)/i;
const HERE = /^(?:\.|\$?\{?PWD\}?|~\+)[\\/]*$/;

const spelling = (folder: string): string =>
  driveForm(folder)
    .replace(/[\\/]+/g, "/")
    .replace(/\/$/, "")
    .toLowerCase();

/**
 * The class of what a command deletes with all that lies below it: "history" for the whole project,
 * "write_out" for folders that only the command before it knows.
 */
export function deletionClass(
  program: string,
  later: readonly string[],
  projectRoot: string,
  takesInput: boolean,
): ApprovalClass | null {
  const root = spelling(projectRoot);
  const isProject = (word: string): boolean => HERE.test(word) || spelling(word) === root;

  if (DELETERS.has(program)) {
    if (program !== "rimraf" && !later.some((word) => RECURSIVE.test(word))) return null;
    const targets = later.filter((word) => !OPTION.test(word));
    // With "-Force", PowerShell's "*" stands for hidden files too.
    const isAll = later.some((word) => /^-fo/i.test(word)) ? /^(?:\.[\\/])?\*$/ : /^$/;
    if (targets.some((word) => isProject(word) || isAll.test(word))) return "history";
    return takesInput && targets.length === 0 ? "write_out" : null;
  }
  // A call in PowerShell: "$_.Delete()".
  if (/(?:\.|::)delete$/.test(program)) return "write_out";
  if (program === "find") {
    const [folder = "."] = later;
    const deletes = later.some(
      (word, at) =>
        word === "-delete" || (word.startsWith("-exec") && DELETERS.has(later[at + 1] ?? "")),
    );
    const picks = later.some(
      (word, at) => PICKS.test(word) && !/^(?:!|-not)$/.test(later[at - 1] ?? ""),
    );
    return deletes && !picks && (folder.startsWith("-") || isProject(folder)) ? "history" : null;
  }
  if (program === "robocopy" || program === "rsync") {
    const [, ...targets] = later.filter((word) => !OPTION.test(word) && !MIRRORS.test(word));
    const spares = later.some((word) => /\.git[\\/]?$/.test(word));
    const mirrors = later.some((word) => MIRRORS.test(word)) && targets.some(isProject);
    return mirrors && !spares ? "history" : null;
  }
  return null;
}
