import { splitRuleChange } from "@app/core/rules/user-rules";
import { splitTeamHandoff } from "@app/core/team/chat-handoff";
import { cutUnits } from "@app/shared/text-length";
import { RULE_NOTICE_MAX, runExtras } from "@app/shared/ipc/chat-records";
import type { RunFinishedEvent } from "@app/shared/runs/run-events";
import { errorName } from "../../log/error-name.ts";
import type { NewChatRecord } from "../tasks/chat-history.ts";
import { sendNotice } from "./chat-run.ts";
import type { ChatRun } from "./chat-run.ts";
import type { ChatDeps } from "./ports.ts";
import { handOff } from "./team.ts";
import { closeWorkFolder } from "./work-folder.ts";

/**
 * Does what follows a run. The page relies on the order: first the notices, then the answer and the
 * end in the history, then the end as an event. Answers whether a copy holds work to be merged.
 */
export async function finishRun(
  deps: ChatDeps,
  run: ChatRun,
  end: RunFinishedEvent,
  answer: string,
): Promise<boolean> {
  const { tasks, log } = deps;
  const { id: runId, project, task } = run;
  const succeeded = end.status === "success";
  /** One step that fails must not cost the user the others. */
  async function attempt<T>(step: () => Promise<T>): Promise<T | null> {
    try {
      return await step();
    } catch (error) {
      log.warn("chat_finish_failed", { runId, name: errorName(error) });
      return null;
    }
  }

  if (succeeded && end.sessionId !== "") await attempt(() => run.session.keep(end.sessionId));
  await attempt(() => closeWorkFolder(deps, run));
  const tip = await attempt(async () =>
    run.isCopy && task ? tasks.copies.unmergedTip(project, task) : null,
  );
  const mayAct = succeeded && !run.internal;
  const handoffBlock = mayAct ? await attempt(() => handOver(deps, run, answer)) : null;
  const ruleBlock = mayAct ? await attempt(() => changeRule(deps, run, answer)) : null;
  const extras = await replyExtras(deps, run, answer, { handoffBlock, ruleBlock });

  if (task) {
    const keep = (record: NewChatRecord) => tasks.history.append(project.id, task.id, record);
    if (answer !== "") await keep({ type: "text", runId, text: answer });
    await keep({ type: "run", runId, event: end, ...extras });
  }
  deps.emit({ kind: "run", runId, event: end, ...extras });

  if (task && end.status !== "interrupted")
    void (async () => tasks.ended(project.id, task.id, end.status))().catch((error: unknown) => {
      log.warn("chat_task_ended_failed", { runId, name: errorName(error) });
    });
  return typeof tip === "string";
}

/** Answers the block by which the reply handed work to the team. */
async function handOver(deps: ChatDeps, run: ChatRun, answer: string): Promise<string | null> {
  if (run.isCopy) return null;
  const { handoff, block } = splitTeamHandoff(answer, deps.teamTag);
  if (!handoff) return null;
  sendNotice(deps, run, await handOff(deps, handoff, run.profileId, run.project.id));
  return block;
}

/** Answers the block by which the reply changed a rule of the project. */
async function changeRule(deps: ChatDeps, run: ChatRun, answer: string): Promise<string | null> {
  const { change, block } = splitRuleChange(answer, deps.rules.tag);
  if (!change) return null;
  const result = await deps.rules.store.change(run.project.path, change);
  if (result.ok) {
    const text = cutUnits(result.line.replace(/^- /, ""), RULE_NOTICE_MAX);
    sendNotice(deps, run, { type: "rule", op: change.op, text });
  } else {
    deps.log.warn("rules_refused", { code: result.code });
    sendNotice(deps, run, { type: "ruleRefused", code: result.code });
  }
  return block;
}

/** What a reply leaves behind besides its words, as the page and the history take it. */
interface ReplyExtras {
  readonly handoffBlock?: string;
  readonly posts?: readonly string[];
  readonly postBlocks?: readonly string[];
}

interface TakenBlocks {
  readonly handoffBlock: string | null;
  readonly ruleBlock: string | null;
}

/**
 * Gathers them. One that is too long is left out: the page would refuse the whole event with it, and
 * the chat would seem to run for ever.
 */
async function replyExtras(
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
      return run.writesPosts ? await read() : [];
    } catch (error) {
      log.warn(event, { name: errorName(error) });
      return [];
    }
  };
  const kept = await attempt("chat_post_blocks_failed", () =>
    post.keptPosts(run.project.path, reply),
  );
  const blocks = await attempt("chat_post_block_texts_failed", () => post.blockTexts(reply));
  const posts = kept.filter((each) => runExtras.posts([each])).slice(0, 5);
  const postBlocks = [...blocks, ...(ruleBlock === null ? [] : [ruleBlock])]
    .filter((block) => runExtras.postBlocks([block]))
    .slice(-5);
  return {
    ...(runExtras.handoffBlock(handoffBlock) && { handoffBlock }),
    ...(posts.length > 0 && { posts }),
    ...(postBlocks.length > 0 && { postBlocks }),
  };
}
