import { mkdtemp, readFile, rm } from "node:fs/promises";
import os from "node:os";
import path from "node:path";
import { getEnv } from "../environment.ts";
import type { Env } from "../port.ts";
import { capture } from "./capture.ts";
import type { Run } from "./capture.ts";
import { systemExe } from "./environment.ts";

export const MACHINE_KEY = "HKLM\\SYSTEM\\CurrentControlSet\\Control\\Session Manager\\Environment";
export const USER_KEY = "HKCU\\Environment";

/** The PATH that a newly started program would get: the machine's folders, then the user's. */
export async function readRegistryPath(env: Env, run: Run = capture): Promise<string> {
  const reg = systemExe(env, "reg.exe");
  const parts: string[] = [];
  for (const key of [MACHINE_KEY, USER_KEY]) {
    const value = expandEnvRefs(await exportedPath(reg, key, run), env);
    if (value !== "") parts.push(value);
  }
  if (parts.length === 0) throw new Error("registry_path_unreadable");
  return parts.join(";");
}

/**
 * An export is UTF-16 and holds the exact value. A query answers in the console's code page, which
 * garbles folders with Vietnamese letters.
 */
async function exportedPath(reg: string, key: string, run: Run): Promise<string> {
  const folder = await mkdtemp(path.join(os.tmpdir(), "path-"));
  const file = path.join(folder, "key.reg");
  try {
    const { code } = await run(reg, ["export", key, file, "/y"]);
    return code === 0 ? parseRegPath(await readFile(file, "utf16le")) : "";
  } catch {
    return ""; // the other key may still answer; when neither does, the caller hears of it
  } finally {
    // A virus scanner may hold the new file for a moment; the value is read by now.
    await rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
  }
}

/** The `Path` value of an exported key, or nothing: written as text, or as the bytes of a text. */
function parseRegPath(text: string): string {
  const [, key = ""] = text.replace(/,\\\r?\n\s*/g, ",").split(/^\[.*\]\r?$/m);
  const plain = /^"Path"="((?:[^"\\]|\\.)*)"/im.exec(key)?.[1];
  if (plain !== undefined) return plain.replace(/\\(.)/g, "$1").trim();
  const bytes = /^"Path"=hex\(2\):([0-9a-f,]*)/im.exec(key)?.[1];
  if (bytes === undefined) return "";
  return Buffer.from(bytes.replaceAll(",", ""), "hex")
    .toString("utf16le")
    .split("\0", 1)[0]!
    .trim();
}

/** Fills in the variables between percent signs; one that is not set stays as written. */
const expandEnvRefs = (value: string, env: Env): string =>
  value.replace(/%([^%;]+)%/g, (written, name: string) => getEnv(env, name) ?? written);
