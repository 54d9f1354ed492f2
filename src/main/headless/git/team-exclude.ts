import { dirname } from "node:path";
import type { FileStore } from "@app/core/files/file-store";
import type { VcsPort } from "@app/core/git/vcs-port";
import { withLines } from "./add-lines.ts";
import { TEAM_DIR } from "../files/team-state-store.ts";

const LINE = `/${TEAM_DIR}/`;

/** Keeps the team's files out of the project's history. False without a repository of its own. */
export async function excludeTeamDir(
  vcs: Pick<VcsPort, "excludeFile">,
  files: Pick<FileStore, "readText" | "ensureDir" | "writeText">,
): Promise<boolean> {
  const file = await vcs.excludeFile();
  if (file === null) return false;
  const old = (await files.readText(file)) ?? "";
  if (old.split("\n").some((line) => line.trim() === LINE)) return true;
  await files.ensureDir(dirname(file));
  await files.writeText(file, withLines(old, [LINE]));
  return true;
}
