import type { ChatGit } from "../../headless/git/chat-git.ts";
import { inGitQueue } from "../../headless/git/git-queue.ts";
import { gitFailure } from "../../headless/git/run-git.ts";
import type { ChatDeps } from "./ports.ts";

export type SavePoint =
  | {
      readonly ok: true;
      /** What the folder holds now; null for a folder without a history of its own. */
      readonly commit: string | null;
    }
  | { readonly ok: false };

export interface SavePointRequest {
  readonly folder: string;
  readonly projectId: string;
  readonly step: "before" | "after";
  /** What the user asked for, for the name of the save point. */
  readonly request: string;
}

/** Keeps what the folder holds, so that the user can go back to it. Never fails the run. */
export const takeSavePoint = (
  deps: Pick<ChatDeps, "messages" | "log">,
  git: ChatGit,
  request: SavePointRequest,
): Promise<SavePoint> => inGitQueue(request.folder, () => savePoint(deps, git, request));

async function savePoint(
  { messages, log }: Pick<ChatDeps, "messages" | "log">,
  git: ChatGit,
  { projectId, step, request }: SavePointRequest,
): Promise<SavePoint> {
  try {
    // Asked at once, since somebody waits for the answer.
    const [own, status, head] = await Promise.allSettled([git.isRepo(), git.status(), git.head()]);
    if (!valueOf(own)) return { ok: true, commit: null };
    const commit = valueOf(head);
    // Even an empty folder gets a first save point: without it no change could be told.
    if (commit !== null && valueOf(status) === "") return { ok: true, commit };
    if (await git.hasEnvFileStaged()) throw new Error("env_file_would_be_committed");
    const key = `savePoints.chat.${step}`;
    return { ok: true, commit: await git.commitAll(messages(key, { request })) };
  } catch (error) {
    log.warn("chat_save_point_failed", { projectId, step, error: gitFailure(error) });
    return { ok: false };
  }
}

function valueOf<T>(result: PromiseSettledResult<T>): T {
  if (result.status === "rejected") throw result.reason;
  return result.value;
}

/** The beginning of the user's message, in one line. */
export const savePointRequest = (text: string): string =>
  Array.from(text.replace(/\s+/g, " ").trim()).slice(0, 60).join("");
