import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { onTestFinished } from "vitest";
import { createPlatform } from "@app/platform/platform";
import type { Logger } from "@app/shared/log";

export const brand = { appId: "workbench.test", productName: "Work Bench" };

/** The user of the tests never told git their name. */
const env = { ...process.env, HOME: join(tmpdir(), "nobody"), XDG_CONFIG_HOME: "" };
export const platform = createPlatform({ brand, env });

/** A folder of the test's own, by its real name, gone when the test ends. */
export function scratchFolder(): string {
  const folder = realpathSync.native(mkdtempSync(join(tmpdir(), "dự án ")));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  return folder;
}

export function put(root: string, files: Readonly<Record<string, string>>): void {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), text);
  }
}

/** What git itself says, for judging what our own access did. */
export function git(root: string, ...args: readonly string[]): string {
  const own = ["-c", "core.quotepath=off", "-c", "user.name=t", "-c", "user.email=t@t.invalid"];
  return execFileSync("git", [...own, ...args], { cwd: root, encoding: "utf8" }).trim();
}

export const silentLog: Logger = { info: () => {}, warn: () => {}, error: () => {} };
