/*
 * Takes a message all the way to a started run: claim a slot, prepare what may wait or refuse,
 * start without waiting, and answer with the run's id. openTarget settles the project and task
 * first; the folder, session, prompt and order follow from them, and followRun takes over the
 * handle. The slot is what the steps share: it learns its task and folder on the way and gets its
 * run in start. Until it has a run, a failure must free it.
 */
import { randomBytes } from "node:crypto";
import { stat } from "node:fs/promises";
import type { IpcHandler } from "@app/shared/ipc/channels";
import type { ChatSendRequest } from "@app/shared/ipc/chat";
import type { RunMode } from "@app/shared/runs/run-modes";
import type { RunOrder } from "../../headless/agents/start-run.ts";
import { profileFailure } from "../accounts/refusal.ts";
import { checkAttachments } from "./attachments.ts";
import { announceTask, sendNotice } from "./chat-run.ts";
import type { ChatRun, ChatTarget } from "./chat-run.ts";
import type { ChatSlot, LiveChats } from "./live-chats.ts";
import { keepMessage, messageKind, messagePrompt } from "./message.ts";
import type { MessageKind } from "./message.ts";
import type { ChatDeps } from "./ports.ts";
import { chatRefusal } from "./refusal.ts";
import { followRun } from "./run-loop.ts";
import { runModeFor } from "./run-mode.ts";
import { createSessions } from "./session.ts";
import { createStatusNote } from "./team.ts";
import { openWorkFolder } from "./work-folder.ts";
import type { WorkFolder } from "./work-folder.ts";

/** How long one run may take. */
const CHAT_TIMEOUT_MS = 30 * 60_000;

const newRunId = () => `chat-${randomBytes(6).toString("hex")}`;

/** A run with all that it needs: from here on nothing waits. */
interface ReadyRun {
  readonly run: ChatRun;
  readonly order: RunOrder;
  /**
   * Something to tell the user about the work folder, sent once the run has begun; null when there
   * is nothing.
   */
  readonly notice: WorkFolder["notice"];
  /**
   * Set only when the message named a post style, and then says whether that style was known and
   * used.
   */
  readonly styleKnown?: boolean;
}

/**
 * Turns a message of the user into a run of an AI tool. The answer comes as soon as the run has begun:
 * what it does then is in run-loop.ts, and what follows it in finish.ts.
 */
export function createSend(deps: ChatDeps, live: LiveChats): IpcHandler<"chat.send"> {
  const { log, newId = newRunId } = deps;
  // Made once for all messages: the sessions of the app's own chats live in this closure and would
  // be lost if it were made anew for each message.
  const sessionOf = createSessions(deps.tasks.store, log);
  const statusNoteFor = createStatusNote(deps);

  async function prepare(
    request: ChatSendRequest,
    kind: MessageKind,
    slot: ChatSlot,
  ): Promise<ReadyRun> {
    const { projectId, profileId, text, attachments, postStyle } = request;
    const { stage, internal } = kind;
    const target = await openTarget(deps, live, slot, internal);
    const { project, task, isCopy } = target;
    const { provider } = await deps.registry.checkRun(profileId).catch((error: unknown) => {
      throw profileFailure(error);
    });
    // Null for a message that has no run mode. The order then carries no runMode, and the mode
    // cannot make the run read-only.
    const mode = kind.hasRunMode ? await runModeFor(deps.runModes, request, provider, log) : null;
    await checkAttachments(project, deps.appFolder, attachments);
    const writesPosts = request.postMode === true && stage === null;
    const style = postStyle === undefined ? {} : { styleId: postStyle };
    // What follows goes by this result and not by postMode: run.writesPosts is true only when
    // there are instructions.
    const instructions = await live.step(writesPosts ? deps.post.instructions(style) : null);

    // A stage works in the project folder itself, with no notice and no hold by the team. The
    // read-only answer of the mode is passed on, since it bears on how the folder is opened.
    const work = await live.step<WorkFolder>(
      stage === null
        ? openWorkFolder(deps, live, target, mode?.access === "read-only")
        : { folder: project.path, before: { kind: "apart" }, heldByTeam: false, notice: null },
    );
    const { folder, before, notice } = work;
    live.workIn(slot, folder);

    const id = newId();
    // Needs the work folder, because a saved session is resumed only in the folder where it began.
    // That is why the folder is opened first.
    const known = sessionOf({ projectId, task, stage, profileId, provider, folder, runId: id });
    // A new conversation loses only its resumeId. It still has keep, so its own session id
    // replaces the old one for the next message.
    const { resumeId: _before, ...fresh } = known;
    const session = request.newConversation ? fresh : known;
    const prompt = await messagePrompt(deps, request, kind, target, instructions);
    // Comes after the mode, the attachments and the folder have been accepted, so a message that
    // one of them refused is not kept in the task.
    if (task) await live.step(keepMessage(deps.tasks, task, request));
    const isPlain = !internal && !isCopy;
    const statusNote = isPlain ? await live.step(statusNoteFor(projectId)) : undefined;

    const run: ChatRun = {
      ...target,
      id,
      slot,
      folder,
      before,
      internal,
      profileId,
      text,
      session,
      writesPosts: instructions !== null,
    };
    return {
      run,
      order: {
        ...orderOf(run, request, kind, work, mode),
        provider,
        prompt,
        leadNote: deps.leadNote({ internal, copy: isCopy, statusNote }),
        // Passed as a function, so the rules are worked out when the run asks for them and not
        // here.
        rulesBlock: () => deps.rulesBlock(project),
      },
      notice,
      ...(postStyle !== undefined && {
        styleKnown: instructions !== null && deps.post.knowsStyle(postStyle),
      }),
    };
  }

  // There is no await in here, so nothing can come between the closing check and the moment when
  // slot.run is set.
  function start({ run, order, notice, styleKnown }: ReadyRun, postStyle?: string): void {
    const { id, slot, project, task } = run;
    // Checked again because prepare may have waited long enough for the program to begin closing.
    live.refuseWhenClosing();
    const handle = deps.startRun(order);
    // From here on the slot belongs to the run, and the handler no longer frees it on an error.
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
    const { projectId, taskId, postStyle } = request;
    const kind = messageKind(request);
    // Stands before the claim, so this refusal leaves no slot to free.
    if (deps.isAdopting(projectId)) throw chatRefusal("chat.error.busy");
    // No await comes before the claim, so of two messages sent at once the first has its slot
    // before the second is looked at.
    const slot = live.claim(projectId, taskId, kind.internal);
    try {
      const ready = await prepare(request, kind, slot);
      start(ready, postStyle);
      const { run, styleKnown } = ready;
      return { runId: run.id, ...(styleKnown !== undefined && { styleKnown }) };
    } catch (error) {
      // Without a run nobody else would free the slot, and the task would stay busy. With one, the
      // run goes on even if a later line of start threw, so the slot must stay taken.
      if (!slot.run) {
        live.free(slot);
        announceTask(deps, projectId, slot.taskId);
      }
      throw error;
    }
  };
}

/** Finds the project and the task of a message; without a named task it is the main one. */
async function openTarget(
  deps: ChatDeps,
  live: LiveChats,
  slot: ChatSlot,
  internal: boolean,
): Promise<ChatTarget> {
  const { projectId, taskId } = slot;
  const { store, copies, merge } = deps.tasks;
  const project = await deps.getProject(projectId);
  if (!project) throw chatRefusal("errors.unknown");
  // Returns before the store is touched, so the app's own chats never get a task.
  if (internal) return { project, task: null, isCopy: false };
  // Checked before ensureMain, so a project whose folder is gone gets no main task from this
  // message.
  if (!(await isFolder(project.path))) {
    deps.log.warn("chat_folder_missing", { projectId });
    throw chatRefusal("chat.error.folderMissing");
  }
  const task =
    taskId === null ? await store.ensureMain(projectId) : await store.get(projectId, taskId);
  // A copy that is being closed is refused like one that does not exist. From here to the merge
  // check there is no await, so no closing or merge can begin in between.
  if (!task || copies.isClosing(task.id)) throw chatRefusal("tasks.error.notFound");
  // A message that named no task claimed its slot with null; only now does the slot get the id of
  // the main task.
  live.assign(slot, task.id);
  if (merge.isMerging(projectId, task.id)) throw chatRefusal("chat.error.mergePending");
  return { project, task, isCopy: task.place === "copy" };
}

/**
 * A path that cannot be read counts as no folder, so the user gets the refusal and not a file
 * system error.
 */
const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );

/** How the run works, by what the user chose and what the folder allows. */
function orderOf(
  { id, folder, isCopy, project, profileId, session }: ChatRun,
  { model, effort }: ChatSendRequest,
  { stage, command, hasRunMode }: MessageKind,
  { heldByTeam }: WorkFolder,
  mode: RunMode | null,
): Omit<RunOrder, "provider" | "prompt"> {
  // Any one of the three is enough. With an editing mode in a folder held by the team, the run is
  // read-only and its runMode is left out, while modeRequired still follows the kind of message.
  const readOnly = stage !== null || heldByTeam || mode?.access === "read-only";
  // Optional values are left out and not set to undefined. A copy works in its own folder but has
  // the project's path as its memoryRoot.
  return {
    runId: id,
    profileId,
    cwd: folder,
    ...(isCopy && { memoryRoot: project.path }),
    role: "builder",
    access: readOnly ? "read-only" : "edit",
    timeoutMs: CHAT_TIMEOUT_MS,
    ...(session.resumeId !== undefined && { resumeId: session.resumeId }),
    ...(command && { verbatim: true }),
    ...(mode && !heldByTeam && { runMode: mode.id }),
    modeRequired: hasRunMode,
    ...((model !== undefined || effort !== undefined) && {
      runChoice: {
        ...(model !== undefined && { model }),
        ...(effort !== undefined && { effort }),
      },
    }),
  };
}
