/*
 * Compares two save points and builds the notice that lists the changed files. A save point that
 * is null and a failing git call end in the same notice.
 */
import type { ChatNotice } from "@app/shared/ipc/chat-records";
import type { ChatGit } from "../../headless/git/chat-git.ts";

const CHANGES_MAX = 50;

/** What lies between the save points before and after a run; null when nothing does. */
export async function changesNotice(
  git: Pick<ChatGit, "changes">,
  from: string | null,
  to: string | null,
  shared: boolean,
): Promise<ChatNotice | null> {
  if (from === null || to === null) return { type: "changesNoBasis" };
  if (from === to) return null;
  try {
    const files = await git.changes(from, to);
    if (files.length === 0) return null;
    // With 53 files, 50 are listed and more is 3; with 50, more is 0 and left out.
    const more = files.length - CHANGES_MAX;
    return {
      type: "changes",
      from,
      to,
      files: files.slice(0, CHANGES_MAX),
      ...(more > 0 && { more }),
      ...(shared && { shared }),
    };
  } catch {
    return { type: "changesNoBasis" };
  }
}
