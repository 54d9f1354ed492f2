/*
 * Finds the `.env` files directly inside a project folder, lists the names they set, or moves
 * their values to the secret store. The move goes in strict order: parse, store, read back,
 * compare the files with what was read, and only then delete. A refusal at one of these checks
 * leaves the files in place, though values already stored stay in the store.
 */
import { readFile, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import type { Logger } from "@app/shared/log";
import { projectSecretName } from "../secrets/project-env.ts";
import type { SecretStore } from "../secrets/secret-store.ts";
import { readEnv } from "./env-text.ts";
import { refusal } from "./refusal.ts";

interface EnvFile {
  readonly path: string;
  readonly text: string;
}

async function readEnvFiles(folder: string): Promise<readonly EnvFile[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  // Case is ignored, so a disk that tells case apart may give several files, such as `.env` and
  // `.ENV`. Links and folders of that name are passed over.
  const files = entries.filter((entry) => entry.isFile() && entry.name.toLowerCase() === ".env");
  const paths = files.map((entry) => join(folder, entry.name));
  return Promise.all(paths.map(async (path) => ({ path, text: await readFile(path, "utf8") })));
}

/** The names that the folder's `.env` files give a value, sorted. */
export async function envNamesOf(folder: string): Promise<readonly string[]> {
  const files = await readEnvFiles(folder);
  return [...new Set(files.flatMap(({ text }) => [...readEnv(text).values.keys()]))].toSorted();
}

/**
 * Moves a project's `.env` values to the secret store. The files go last: until every value has been
 * read back, they stay as they are.
 */
export async function moveEnvToSecrets(
  projectId: string,
  folder: string,
  secrets: SecretStore,
  log: Logger,
): Promise<readonly string[]> {
  const refuse = () => refusal("projects.error.env_import");
  const files = await readEnvFiles(folder);
  const read = files.map(({ text }) => readEnv(text));
  const problems = read.reduce((sum, env) => sum + env.problems, 0);
  // One unreadable line stops the whole import before anything is stored, since deleting the file
  // would lose that line.
  if (problems > 0) {
    log.warn("env_import_refused", { projectId, files: files.length, problems });
    throw refuse();
  }

  const values = new Map(read.flatMap((env) => [...env.values]));
  for (const [name, value] of values) await secrets.set(projectSecretName(projectId, name), value);
  // The check starts only after the last write, so it also notices a value that a later write
  // disturbed.
  for (const [name, value] of values) {
    if ((await secrets.get(projectSecretName(projectId, name))) === value) continue;
    log.warn("env_import_unverified", { projectId, name });
    throw refuse();
  }
  for (const { path, text } of files) {
    // An edit made during the import is not in the store and would vanish with the file. A file
    // that is gone reads as null and refuses too.
    if ((await readFile(path, "utf8").catch(() => null)) === text) continue;
    log.warn("env_import_changed", { projectId });
    throw refuse();
  }
  for (const { path } of files) await rm(path);
  log.info("env_imported", { projectId, count: values.size, files: files.length });
  // Only names go back to the caller, as only names and counts go to the log.
  return [...values.keys()].toSorted();
}
