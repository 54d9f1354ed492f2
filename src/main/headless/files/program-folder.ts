import { existsSync, readFileSync } from "node:fs";
import path from "node:path";
import { fileURLToPath } from "node:url";
import type { Logger } from "@app/shared/log";
import { swallow } from "../../log/describe-error.ts";

/** The folder that holds the brand, the templates and the built pages. */
export const PROGRAM_DIR = path.resolve(path.dirname(fileURLToPath(import.meta.url)), "../..");

export const inProgram = (...parts: readonly string[]): string => path.join(PROGRAM_DIR, ...parts);

export interface BuildInfo {
  readonly version: string;
  readonly buildId: string;
}

/** A shipped build carries `build.json`; without it this is a run from the source folder. */
export const isPackaged = (): boolean => existsSync(inProgram("build.json"));

export function readBuildInfo(log?: Logger): BuildInfo {
  if (isPackaged())
    try {
      const { version, buildId } = readJson("build.json");
      if (typeof version === "string" && typeof buildId === "string") return { version, buildId };
    } catch (error) {
      if (log) swallow(log, "build_info_unreadable", error);
    }
  return { version: String(readJson("package.json").version), buildId: "dev" };
}

function readJson(name: string): Readonly<Record<string, unknown>> {
  return JSON.parse(readFileSync(inProgram(name), "utf8")) as Readonly<Record<string, unknown>>;
}
