import { randomBytes } from "node:crypto";
import type { IpcHandler } from "@app/shared/ipc/channels";
import type { ChatSendRequest } from "@app/shared/ipc/chat";
import type { RunOrder } from "../../headless/agents/start-run.ts";
import { profileFailure } from "../accounts/refusal.ts";
import { checkAttachments } from "./attachments.ts";
import { announceTask, sendNotice } from "./chat-run.ts";
import type { ChatRun } from "./chat-run.ts";
import { keepMessage } from "./keep-message.ts";
import type { ChatSlot, LiveChats } from "./live-chats.ts";
import { messageKind } from "./message-kind.ts";
import type { MessageKind } from "./message-kind.ts";
import { messagePrompt } from "./message-prompt.ts";
import type { ChatDeps } from "./ports.ts";
import { chatRefusal } from "./refusal.ts";
import { followRun } from "./run-loop.ts";
import { runModeFor } from "./run-mode.ts";
import { memorySession, taskSession } from "./session.ts";
import type { ChatSession } from "./session.ts";
import { openTarget } from "./target.ts";
import { createStatusNote } from "./team-note.ts";
import { openWorkFolder } from "./work-folder.ts";
import type { WorkFolder } from "./work-folder.ts";

/** How long one run may take. */
export const CHAT_TIMEOUT_MS = 30 * 60_000;

/** A run with all that it needs: from here on nothing waits. */
interface ReadyRun {
  readonly run: ChatRun;
  readonly order: RunOrder;
  readonly notice: WorkFolder["notice"];
  readonly styleKnown?: boolean;
}

const newRunId = () => `chat-${randomBytes(6).toString("hex")}`;

/** Turns a message of the user into a run of an AI tool. The answer comes as soon as it has begun. */
export function createSend(deps: ChatDeps, live: LiveChats): IpcHandler<"chat.send"> {
  const { log, newId = newRunId } = deps;
  const sessions = new Map<string, string>();
  const statusNoteFor = createStatusNote(deps);

  async function prepare(
    request: ChatSendRequest,
    kind: MessageKind,
    slot: ChatSlot,
  ): Promise<ReadyRun> {
    const { projectId, profileId, text, attachments, postStyle, model, effort } = request;
    const target = await openTarget(deps, live, slot, kind.internal);
    const { project, task, isCopy } = target;
    const { provider } = await deps.registry.checkRun(profileId).catch((error: unknown) => {
      throw profileFailure(error);
    });
    const mode = kind.hasRunMode ? await runModeFor(deps.runModes, request, provider, log) : null;
    await checkAttachments(project, deps.appFolder, attachments);
    const writer = request.postMode && kind.stage === null ? deps.post : undefined;
    const instructions = await live.step(
      writer?.instructions({ ...(postStyle !== undefined && { styleId: postStyle }) }),
    );

    const work = await live.step<WorkFolder>(
      kind.stage === null
        ? openWorkFolder(deps, live, target, mode?.access === "read-only")
        : { folder: project.path, before: { kind: "apart" }, heldByTeam: false, notice: null },
    );
    const { folder, before, heldByTeam, notice } = work;
    const readOnly = kind.stage !== null || heldByTeam || mode?.access === "read-only";
    live.workIn(slot, folder);

    const runId = newId();
    const known =
      task && deps.tasks
        ? taskSession(
            deps.tasks.store,
            { projectId, task, profileId, provider, folder, runId },
            log,
          )
        : memorySession(sessions, projectId, profileId, kind.stage);
    const { resumeId: _before, ...fresh } = known;
    const session: ChatSession = request.newConversation ? fresh : known;
    const prompt = await messagePrompt(deps, request, kind, target, instructions);
    if (task && deps.tasks) await live.step(keepMessage(deps.tasks, task, request));
    const isPlain = !kind.internal && !isCopy;
    const statusNote = isPlain ? await live.step(statusNoteFor(projectId)) : undefined;

    return {
      run: {
        id: runId,
        slot,
        project,
        task,
        folder,
        isCopy,
        internal: kind.internal,
        profileId,
        text,
        session,
        before,
        writesPosts: instructions !== undefined,
      },
      order: {
        runId,
        provider,
        profileId,
        cwd: folder,
        ...(isCopy && { memoryRoot: project.path }),
        prompt,
        leadNote: deps.leadNote({
          internal: kind.internal,
          copy: isCopy,
          noTeam: !deps.team,
          statusNote,
        }),
        rulesBlock: () => deps.rulesBlock(project),
        role: "builder",
        access: readOnly ? "read-only" : "edit",
        timeoutMs: CHAT_TIMEOUT_MS,
        ...(session.resumeId !== undefined && { resumeId: session.resumeId }),
        ...(kind.command && { verbatim: true }),
        ...(mode && !heldByTeam && { runMode: mode.id }),
        modeRequired: kind.hasRunMode,
        ...((model !== undefined || effort !== undefined) && {
          runChoice: {
            ...(model !== undefined && { model }),
            ...(effort !== undefined && { effort }),
          },
        }),
      },
      notice,
      ...(postStyle !== undefined && {
        styleKnown: instructions !== undefined && writer?.knowsStyle(postStyle) === true,
      }),
    };
  }

  function start(ready: ReadyRun, { postStyle }: ChatSendRequest): void {
    const { run, order, notice, styleKnown } = ready;
    const { id, slot, project, task } = run;
    live.refuseWhenClosing();
    const handle = deps.startRun(order);
    slot.run = { id, handle, done: followRun(deps, live, run, handle) };
    log.info("chat_started", {
      projectId: project.id,
      runId: id,
      provider: order.provider,
      access: order.access,
      resume: order.resumeId !== undefined,
      runMode: order.runMode,
      taskId: task?.id,
      styleId: styleKnown === false ? "unknown" : postStyle,
      styleKnown,
    });
    announceTask(deps, project.id, slot.taskId);
    if (notice) sendNotice(deps, run, notice);
  }

  return async (request) => {
    live.refuseWhenClosing();
    const { projectId, taskId } = request;
    const kind = messageKind(request, deps.company !== undefined);
    if (deps.isAdopting?.(projectId)) throw chatRefusal("chat.error.busy");
    const slot = live.claim(projectId, taskId, !kind.internal && deps.tasks !== undefined);
    try {
      const ready = await prepare(request, kind, slot);
      start(ready, request);
      const { run, styleKnown } = ready;
      return { runId: run.id, ...(styleKnown !== undefined && { styleKnown }) };
    } catch (error) {
      if (!slot.run) {
        live.free(slot);
        announceTask(deps, projectId, slot.taskId);
      }
      throw error;
    }
  };
}
