import { splitRuleChange } from "@app/core/rules/user-rules";
import { splitTeamHandoff } from "@app/core/team/chat-handoff";
import { cutUnits } from "@app/shared/text-length";
import { RULE_NOTICE_MAX } from "@app/shared/ipc/chat-records";
import type { ChatNotice } from "@app/shared/ipc/chat-records";
import type { RunFinishedEvent } from "@app/shared/runs/run-events";
import { errorName } from "../../log/error-name.ts";
import { changesNotice } from "./changes-notice.ts";
import { sendNotice } from "./chat-run.ts";
import type { ChatRun } from "./chat-run.ts";
import { hasLeaked, lookAt } from "./folder-watch.ts";
import type { NewChatRecord } from "../tasks/chat-history.ts";
import type { ChatDeps } from "./ports.ts";
import { replyExtras } from "./reply-extras.ts";
import { savePointRequest, takeSavePoint } from "./save-point.ts";
import { handOff } from "./team-start.ts";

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
  await attempt(() => closeFolder(deps, run));
  const tip = await attempt(async () =>
    run.isCopy && task ? tasks?.copies?.unmergedTip(project, task) : null,
  );
  const mayAct = succeeded && !run.internal;
  const handoffBlock = mayAct ? await attempt(() => handOver(deps, run, answer)) : null;
  const ruleBlock = mayAct ? await attempt(() => changeRule(deps, run, answer)) : null;
  const extras = await replyExtras(deps, run, answer, { handoffBlock, ruleBlock });

  if (task && tasks) {
    const keep = (record: NewChatRecord) => tasks.history.append(project.id, task.id, record);
    if (answer !== "") await keep({ type: "text", runId, text: answer });
    await keep({ type: "run", runId, event: end, ...extras });
  }
  deps.emit({ kind: "run", runId, event: end, ...extras });

  if (task && end.status !== "interrupted")
    void (async () => tasks?.ended?.(project.id, task.id, end.status))().catch((error: unknown) => {
      log.warn("chat_task_ended_failed", { runId, name: errorName(error) });
    });
  return typeof tip === "string";
}

/** Keeps what an editing run did, and tells it; or tells that a reading one changed something. */
async function closeFolder(deps: ChatDeps, run: ChatRun): Promise<void> {
  const { before, project, slot } = run;
  const tell = (notice: ChatNotice) => sendNotice(deps, run, notice);
  switch (before.kind) {
    case "apart":
      return;
    case "watched": {
      const now = await lookAt(before.git, deps.team, project.id);
      const { head } = before.seen;
      if (hasLeaked(before.seen, now)) tell({ type: "leak", ...(head !== null && { head }) });
      return;
    }
    case "saved": {
      const request = savePointRequest(run.text);
      const saved = await takeSavePoint(deps, before.git, {
        folder: run.folder,
        projectId: project.id,
        step: "after",
        request,
      });
      if (!saved.ok) tell({ type: "savePointFailed" });
      const to = saved.ok ? saved.commit : null;
      const changes = await changesNotice(before.git, before.commit, to, slot.overlap);
      if (changes) tell(changes);
    }
  }
}

/** Answers the block by which the reply handed work to the team. */
async function handOver(deps: ChatDeps, run: ChatRun, answer: string): Promise<string | null> {
  if (!deps.team || deps.teamTag === undefined || run.isCopy) return null;
  const { handoff, block } = splitTeamHandoff(answer, deps.teamTag);
  if (!handoff) return null;
  sendNotice(deps, run, await handOff(deps, handoff, run.profileId, run.project.id));
  return block;
}

/** Answers the block by which the reply changed a rule of the project. */
async function changeRule(deps: ChatDeps, run: ChatRun, answer: string): Promise<string | null> {
  if (!deps.rules) return null;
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
