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

/** A folder without a commit always gets one, so that there is something to go back to. */
export async function savePoint(git: Git, message: string): Promise<string | null> {
  await git(["add", "-A"]);
  const teamDir = `:(icase)${TEAM_DIR}`;
  await git(["rm", "-r", "-q", "--cached", "--ignore-unmatch", "--", teamDir]);
  const before = await readHead(git);
  const isStaged = (await git(["diff", "--cached", "--quiet"], YES_OR_NO)).code === 1;
  if (before !== null && !isStaged) return before;
  const identity = await committerOptions(git);
  await git([...identity, "commit", "-q", "--allow-empty", "-m", message]);
  return readHead(git);
}
