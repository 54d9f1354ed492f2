import { getEnv } from "../environment.ts";
import type { Env } from "../port.ts";
import { isFullyQualified } from "./environment.ts";

/** The usable folders of PATH, in their order. */
export const pathDirs = (env: Env): string[] =>
  (getEnv(env, "PATH") ?? "")
    .split(";")
    .map((piece) => piece.trim().replace(/^"(.*)"$/, "$1"))
    .filter((folder) => folder !== "" && isFullyQualified(folder));
