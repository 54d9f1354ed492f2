import { runExtras } from "@app/shared/ipc/chat-records";
import { errorName } from "../../log/error-name.ts";
import type { ChatRun } from "./chat-run.ts";
import type { ChatDeps } from "./ports.ts";

/** What a reply leaves behind besides its words, as the page and the history take it. */
export interface ReplyExtras {
  readonly handoffBlock?: string;
  readonly posts?: readonly string[];
  readonly postBlocks?: readonly string[];
}

export interface TakenBlocks {
  readonly handoffBlock: string | null;
  readonly ruleBlock: string | null;
}

/**
 * Gathers them. One that is too long is left out: the page would refuse the whole event with it, and
 * the chat would seem to run for ever.
 */
export async function replyExtras(
  { post, log }: Pick<ChatDeps, "post" | "log">,
  run: ChatRun,
  reply: string,
  { handoffBlock, ruleBlock }: TakenBlocks,
): Promise<ReplyExtras> {
  const attempt = async (
    event: string,
    read: () => readonly string[] | Promise<readonly string[]>,
  ): Promise<readonly string[]> => {
    try {
      return await read();
    } catch (error) {
      log.warn(event, { name: errorName(error) });
      return [];
    }
  };
  const writer = run.writesPosts ? post : undefined;
  const kept = await attempt(
    "chat_post_blocks_failed",
    () => writer?.keptPosts(run.project.path, reply) ?? [],
  );
  const blocks = await attempt(
    "chat_post_block_texts_failed",
    () => writer?.blockTexts(reply) ?? [],
  );
  const posts = kept.filter((post) => runExtras.posts([post])).slice(0, 5);
  const postBlocks = [...blocks, ...(ruleBlock === null ? [] : [ruleBlock])]
    .filter((block) => runExtras.postBlocks([block]))
    .slice(-5);
  return {
    ...(runExtras.handoffBlock(handoffBlock) && { handoffBlock }),
    ...(posts.length > 0 && { posts }),
    ...(postBlocks.length > 0 && { postBlocks }),
  };
}
