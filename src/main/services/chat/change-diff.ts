/*
 * Checks a request for one file's change between two commits and fetches the patch from git. Git
 * is asked only after the ids, the path and the folder have passed; its failure goes to the log,
 * and the caller gets a general refusal.
 */
import { insideRelative, isEnvFile } from "@app/core/files/project-paths";
import { cutUnits } from "@app/shared/text-length";
import type { IpcRequest } from "@app/shared/ipc/channels";
import { gitFailure } from "../../headless/git/run-git.ts";
import type { ChatDeps } from "./ports.ts";
import { badRequest, chatRefusal } from "./refusal.ts";

/**
 * Only 7 to 64 lowercase hex digits pass, so "HEAD", a branch name or an option never reaches git.
 */
const COMMIT = /^[0-9a-f]{7,64}$/;
const MAX_PATCH = 200_000;

/** What a run changed in one file. Secrets are never shown, also when they were committed. */
export async function changeDiff(
  { git, log }: Pick<ChatDeps, "git" | "log">,
  folder: string | null,
  { projectId, from, to, file }: IpcRequest<"chat.changeDiff">,
): Promise<string> {
  if (!COMMIT.test(from) || !COMMIT.test(to) || !insideRelative(file)) throw badRequest();
  if (isEnvFile(file)) throw chatRefusal("chat.error.changeDenied", "forbidden");
  if (!git || folder === null) throw chatRefusal("errors.unknown");
  try {
    return cutUnits(await git(folder).patch(from, to, file), MAX_PATCH);
  } catch (error) {
    log.warn("chat_change_diff_failed", { projectId, error: gitFailure(error) });
    throw chatRefusal("errors.unknown");
  }
}
