import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import { persistedWriter } from "../accepted-grants.ts";
import { attempt } from "../writer-lock.ts";

/** A data folder that the test may write in, gone when the test ends. */
export async function dataFolder(): Promise<string> {
  const dir = mkdtempSync(join(tmpdir(), "data-"));
  const lock = await attempt({ kind: "appData", holder: "app", dir, singleInstance: true });
  if (!lock.ok) throw new Error("no writer");
  persistedWriter(lock.grant);
  onTestFinished(async () => {
    await lock.grant.release();
    rmSync(dir, { recursive: true, force: true, maxRetries: 5 });
  });
  return dir;
}
