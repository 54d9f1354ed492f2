import { randomBytes } from "node:crypto";
import { lstat, mkdir, writeFile } from "node:fs/promises";
import path from "node:path";
import type { ProjectView } from "@app/shared/ipc/projects";
import { chatRefusal } from "./refusal.ts";

/** The files that a message can carry. */
const ATTACH_EXTENSIONS: ReadonlySet<string> = new Set([
  ".png",
  ".jpg",
  ".jpeg",
  ".gif",
  ".webp",
  ".pdf",
]);
const FOLDER = "attachments";
const NAME_MAX = 80;

/** A name that is one on every system: "Ảnh chụp.PNG" becomes "Anh-chup.PNG". */
export function safeFileName(name: string): string {
  const plain = path.posix
    .basename(path.win32.basename(name))
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .replace(/[Đđ]/g, "d")
    .replace(/[^A-Za-z0-9._-]+/g, "-")
    .replace(/^[.-]+/, "");
  return plain.slice(-NAME_MAX) || "image";
}

/** Keeps a file for a message; the answer names it below the project folder. */
export async function attachFile(
  project: ProjectView,
  appFolder: string,
  fileName: string,
  dataBase64: string,
): Promise<string> {
  const name = safeFileName(fileName);
  if (!ATTACH_EXTENSIONS.has(path.extname(name).toLowerCase()))
    throw chatRefusal("chat.error.not_image", "unsupported");
  const folder = path.join(project.path, appFolder, FOLDER);
  await mkdir(folder, { recursive: true });
  const stored = `${randomBytes(4).toString("hex")}-${name}`;
  await writeFile(path.join(folder, stored), Buffer.from(dataBase64, "base64"));
  return [appFolder, FOLDER, stored].join("/");
}

/** A message may name only what was attached before. */
export async function checkAttachments(
  project: ProjectView,
  appFolder: string,
  refs: readonly string[],
): Promise<void> {
  const folder = path.resolve(project.path, appFolder, FOLDER);
  for (const ref of refs) {
    const file = path.resolve(project.path, ref);
    if (path.dirname(file) !== folder) throw chatRefusal("errors.not_allowed", "forbidden");
    const isFile = await lstat(file).then(
      (found) => found.isFile(),
      () => false,
    );
    if (!isFile) throw chatRefusal("chat.error.attachment_missing", "forbidden");
  }
}
