import { lstatSync } from "node:fs";
import { join } from "node:path";
import { isDeviceName } from "../../headless/files/path-segment.ts";

const MAX_LENGTH = 60;

/** The text in plain letters, as "Quan ca phe" for "Quán cà phê". */
export function foldToAscii(text: string): string {
  return text.normalize("NFD").replace(/\p{M}/gu, "").replaceAll("đ", "d").replaceAll("Đ", "D");
}

/** A folder's name, made from a title, that is not taken yet. */
export function projectFolderName(title: string, isTaken: (name: string) => boolean): string {
  const plain = foldToAscii(title)
    .replace(/[^A-Za-z0-9]+/g, "-")
    .replace(/^-|-$/g, "");
  const name = plain.slice(0, MAX_LENGTH).replace(/-$/, "") || "du-an";
  // On Windows a folder "Con" can't be made: the name is a device's.
  if (!isDeviceName(name) && !isTaken(name)) return name;
  let number = 2;
  while (isTaken(`${name}-${number}`)) number++;
  return `${name}-${number}`;
}

/** The path of a folder that does not exist yet, named after the title. */
export function freeFolder(parent: string, title: string): string {
  const isTaken = (name: string) =>
    lstatSync(join(parent, name), { throwIfNoEntry: false }) !== undefined;
  return join(parent, projectFolderName(title, isTaken));
}
