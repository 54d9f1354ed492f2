import { rm, stat } from "node:fs/promises";
import { machineStartedAt } from "@app/platform/process-probe";
import { TEAM_DIR } from "../files/team-state-store.ts";
import type { Git } from "./run-git.ts";

const YES_OR_NO = [0, 1];

/** The app's name for a commit in a folder whose owner never told git theirs. */
const OWN_IDENTITY = ["-c", "user.name=sandrel", "-c", "user.email=savepoint@sandrel.invalid"];

export async function readHead(git: Git): Promise<string | null> {
  const run = await git(["rev-parse", "--verify", "--quiet", "HEAD"], YES_OR_NO);
  return run.code === 0 ? (run.lines[0]?.trim() ?? null) : null;
}

/** The options that let git commit here, placed before the command. */
export async function committerOptions(git: Git): Promise<readonly string[]> {
  const { lines } = await git(["config", "user.email"], YES_OR_NO);
  return (lines[0] ?? "").trim() === "" ? OWN_IDENTITY : [];
}

/** Longer than any command of ours may take. */
const LOCK_LEFT_MS = 10 * 60_000;
/** The clock may have been set since the machine started. */
const START_MARGIN_MS = 60_000;

/**
 * Takes away the lock of a git that died at its work, with the program or with the machine: git would
 * refuse every later save point for it. Answers whether there was one.
 */
async function removeDeadLock(git: Git): Promise<boolean> {
  const place = ["rev-parse", "--path-format=absolute", "--git-path", "index.lock"];
  const file = (await git(place)).lines[0]?.trim() ?? "";
  const lock = await stat(file).catch(() => null);
  const leftBefore = Math.max(Date.now() - LOCK_LEFT_MS, machineStartedAt() - START_MARGIN_MS);
  if (lock === null || lock.mtimeMs > leftBefore) return false;
  await rm(file, { force: true });
  return true;
}

async function addAll(git: Git): Promise<void> {
  try {
    await git(["add", "-A"]);
  } catch (error) {
    // Whatever goes wrong on the way, the first failure is the one to tell.
    if (!(await removeDeadLock(git).catch(() => false))) throw error;
    await git(["add", "-A"]);
  }
}

/** A folder without a commit always gets one, so that there is something to go back to. */
export async function savePoint(git: Git, message: string): Promise<string | null> {
  await addAll(git);
  const teamDir = `:(icase)${TEAM_DIR}`;
  await git(["rm", "-r", "-q", "--cached", "--ignore-unmatch", "--", teamDir]);
  const before = await readHead(git);
  const isStaged = (await git(["diff", "--cached", "--quiet"], YES_OR_NO)).code === 1;
  if (before !== null && !isStaged) return before;
  const identity = await committerOptions(git);
  await git([...identity, "commit", "-q", "--allow-empty", "-m", message]);
  return readHead(git);
}
