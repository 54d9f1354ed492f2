import { lstatSync } from "node:fs";
import { join } from "node:path";
import { projectFolderName } from "./folder-name.ts";

/** The path of a folder that does not exist yet, named after the title. */
export function freeFolder(parent: string, title: string): string {
  const isTaken = (name: string) =>
    lstatSync(join(parent, name), { throwIfNoEntry: false }) !== undefined;
  return join(parent, projectFolderName(title, isTaken));
}
