/*
 * Assembles one chat from a shared core and the parts built around it, and hands the screens a
 * single object to read and command. The parts work on the core's state, so what one changes the
 * others see. Events from the bridge reach them through `applyEvent`, but while `isLoading` holds,
 * run and chat events are kept by the history and replayed by `endLoading`. `load` puts brand,
 * team and history in place before that replay. Sending goes through `sending`, whose queue is
 * also nudged by ended runs, team changes and task changes.
 */
import type { AppEvent, ChatRunEvent, EventEnvelope } from "@app/shared/ipc/events";
import { attachOnce, modelFor } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore, type Store } from "../../foundation/store.ts";
import { getPythonInstallModel } from "../../setup/python-install-model.ts";
import { approvalHeadline } from "../approvals/approval-words.ts";
import { getApprovals } from "../approvals/approvals-model.ts";
import { getSavePointsModel } from "../save-points/save-points-model.ts";
import { projectTasks } from "../tasks/tasks-state.ts";
import { getTeamModel } from "../team/team-model.ts";
import { createChatCore } from "./chat-core.ts";
import type { ChatState } from "./chat-state.ts";
import { createAccountChoice } from "./composer/account-choice.ts";
import { createChatAttachments } from "./composer/attachments.ts";
import { createPlanAnswers } from "./composer/plan-answer.ts";
import { createRunModeSync } from "./composer/run-mode-sync.ts";
import { createRetry } from "./composer/retry.ts";
import { createSending } from "./composer/send-message.ts";
import { createComposerHelp } from "./composer/suggestions.ts";
import { registerQueueCount } from "./queue-count.ts";
import { createPythonOffer } from "./run/python-offer.ts";
import { createRunReceiver } from "./run/receive-events.ts";
import { createChatHistory } from "./transcript/history.ts";
import { createChatNotices } from "./transcript/notices.ts";
import { createTeamFollower } from "./transcript/team-follower.ts";

export type ChatModel = ReturnType<typeof createChatModel>;

/** The one chat of a task, or without a task the project's own. */
export const getChatModel = (bridge: PageBridge, projectId: string, taskId?: string): ChatModel =>
  modelFor(bridge, taskId === undefined ? `chat:${projectId}` : `chat:${projectId}:${taskId}`, () =>
    createChatModel(bridge, projectId, taskId),
  );

/** What is being written in a chat. It stays when the user goes elsewhere and comes back. */
export const composerDraftOf = (chat: ChatModel): Store<string> => chat.draft;

/**
 * One chat, put together from its parts. A message leaves by `composer/send-message.ts`, what its run
 * reports arrives in `run/receive-events.ts`, and `transcript/chat-card.tsx` draws it.
 */
function createChatModel(bridge: PageBridge, projectId: string, taskId?: string) {
  const core = createChatCore(bridge, projectId, taskId);
  const { store, change, tasks } = core;
  const approvals = getApprovals(bridge);
  const team = getTeamModel(bridge, projectId);
  const savePoints = getSavePointsModel(bridge, projectId);
  // The project's own chat gets a key that ends in the colon. `ChatView` uses it as the React key
  // of the transcript, so another task mounts a fresh transcript instead of reusing the old one.
  const scrollKey = `${projectId}:${taskId ?? ""}`;

  const draft = createStore("");
  const modes = createRunModeSync(core);
  const accounts = createAccountChoice(core, modes);
  const python = createPythonOffer(core);
  // `sending` is declared only on the next line, because it needs `runs` itself. The arrow reads
  // it when it is called, so the receiver must not call it while it is being created: that would
  // throw a ReferenceError.
  const runs = createRunReceiver(core, python, () => void sending.queue.sendNext());
  const sending = createSending({ core, runs, modes, team, draft });
  const retry = createRetry(core, modes, sending);
  const plans = createPlanAnswers(core, modes, sending);
  const teamCards = createTeamFollower(core, team);
  const notices = createChatNotices(core, runs, team, teamCards);
  const history = createChatHistory(core, runs, notices);
  const help = createComposerHelp(core);
  const attachments = createChatAttachments(core);
  // A task's chat starts out loading, so run and chat events that come before its history are
  // kept. The project's own chat applies them from the start.
  let isLoading = taskId !== undefined;
  let isMerging = false;

  // Run events are passed on from every project and task; telling whose they are is left to
  // `runs`. Only chat notices are matched here, and for the project's own chat that means notices
  // without a task id.
  function applyEvent(event: AppEvent): void {
    // Quiet, since the user didn't ask for this listing and a failure should not put an error into
    // the chat.
    if (event.kind === "logins") void accounts.loadProfiles(true);
    if (event.kind === "chat" && event.projectId === projectId && event.taskId === taskId)
      notices.applyNotice(event.notice, event.runId, false);
    if (event.kind === "run") hear(event);
    python.follow(event);
  }

  function hear(event: ChatRunEvent): void {
    // When the receiver lacks the words of a run, they are fetched from the history first and
    // handed over together with the event. Otherwise the event is heard at once.
    if (runs.lacksWords(event.runId, event.event))
      void history.lastWords(event.runId).then((words) => runs.complete(event, words));
    else runs.hear(event);
  }

  function mirrorMerge(): void {
    if (taskId === undefined) return;
    const task = projectTasks(tasks.store.get(), projectId).tasks.find(({ id }) => id === taskId);
    const { merge } = store.get();
    // The files are compared by their joined text, since equal lists may be different arrays:
    // `["a.md", "b.md"]` gives `a.md|b.md` both times. Without this return, each change to any
    // task would write to this chat's state.
    if (merge?.state === task?.merge && merge?.files?.join("|") === task?.files?.join("|")) return;
    change({
      merge: task && { state: task.merge, ...(task.files && { files: task.files }) },
    });
  }

  /** What waited for the planner may go to the AI now. */
  function followTeam(): void {
    // Has to be read before `teamCards.update()`, because only the step from a waiting planner to
    // none sends the queue on. A queue that is held stays with the user.
    const before = store.get().planner;
    teamCards.update();
    const { planner, queueHeld } = store.get();
    if (before && !planner && !queueHeld) void sending.queue.sendNext();
  }

  // Nothing is awaited in here, so no live event can slip in between the kept ones, and they are
  // applied in the order in which the history releases them.
  function endLoading(): void {
    isLoading = false;
    for (const { event } of history.release()) applyEvent(event);
    change({ awayFromLatest: undefined });
  }

  return {
    projectId,
    taskId,
    store,
    scrollKey,
    draft,
    team,
    savePoints,
    approvals,
    installer: getPythonInstallModel(bridge),

    async load(): Promise<void> {
      // Not awaited here, because the first answer can take as long as the AI tools need to start.
      // The promise is picked up again further down.
      const areAccountsKnown = accounts.loadProfiles(false); // what was said can be read meanwhile
      await accounts.loadBrand();
      await team.load();
      await history.loadHistory();
      // The subscription to the tasks reports later changes only, so the merge state of this
      // moment is taken over by hand.
      mirrorMerge();
      teamCards.join();
      endLoading();
      // Needs both the history's runs and the accounts. If the listing failed the names are left
      // out, and the chat still counts as loaded.
      if (await areAccountsKnown) runs.nameAccounts();
      change({ loaded: true });
    },
    /** The chat goes on while another screen is shown, so it listens as long as the page lives. */
    attach: attachOnce(() => {
      bridge.onEvent((envelope: EventEnvelope) => {
        const { kind } = envelope.event;
        // Other kinds, such as logins, don't depend on the history and are applied even while it
        // loads.
        if (isLoading && (kind === "run" || kind === "chat")) history.keep(envelope);
        else applyEvent(envelope.event);
      });
      if (taskId !== undefined)
        tasks.store.subscribe(() => {
          // The merge state is copied before the queue is resumed, so that a message waiting for
          // the merge is judged by the current state.
          mirrorMerge();
          sending.queue.resume();
        });
      team.attach();
      team.store.subscribe(followTeam);
      approvals.onAnswered((item, allowed) => {
        // Answered questions get no note, nor do approvals of runs that belong neither to this
        // chat nor to a team called from it. The team's run ids are asked for at each answer, as
        // teams may have joined since.
        if (item.questions || !(runs.isOwned(item.runId) || teamCards.runIds().has(item.runId)))
          return;
        core.transcript.add({ kind: "approvalNote", allowed, headline: approvalHeadline(item) });
      });
      // Passes a function rather than a number, so the length is read from the store whenever
      // somebody asks.
      registerQueueCount(() => store.get().queue.length);
    }),

    /** The teams that were called from this chat. */
    teamRunIds: teamCards.runIds,
    wantsComposerFocus: (): boolean =>
      taskId !== undefined && tasks.wantsComposerFocus(projectId, taskId),
    composerFocused(): void {
      // The wish for focus is cleared only if it was meant for this task; one for another task
      // stays until its own composer takes it.
      if (taskId !== undefined && tasks.wantsComposerFocus(projectId, taskId))
        tasks.clearComposerFocus();
      void help.loadCommands();
    },
    /** Whether the user reads further up, where new cards must not pull the text away. */
    setAway(away: boolean): void {
      // The state holds `true` or `undefined`, never `false`. A missing value therefore counts as
      // `false`, and repeated reports of the same position change nothing.
      if (away !== (store.get().awayFromLatest ?? false))
        change({ awayFromLatest: away || undefined });
    },

    ...help,
    attachFiles: attachments.attachFiles,
    removeAttachment: attachments.removeAttachment,
    async send(...message: Parameters<typeof sending.send>): Promise<boolean> {
      // A message sent right after opening waits until the accounts are known, and one sent right
      // after a paste waits for its attachments. Sending earlier could leave out either.
      await Promise.all([accounts.known(), attachments.attached()]);
      return sending.send(...message);
    },
    sendNextQueued: sending.queue.sendNext,
    removeQueued: sending.queue.remove,
    async retry(...failed: Parameters<typeof retry>): Promise<boolean> {
      await accounts.known();
      return retry(...failed);
    },
    compact: sending.compact,
    stop: sending.stop,
    ...plans,

    selectProfile: accounts.selectProfile,
    selectModel: accounts.selectModel,
    selectEffort: accounts.selectEffort,
    agreeG1: accounts.agreeG1,
    loginAgain: accounts.loginAgain,
    async setRunMode(runMode: string): Promise<boolean> {
      const { profileId } = store.get();
      // `false` stands both for a chat without an account and for a mode that could not be
      // written.
      if (profileId === undefined) return false;
      return (await modes.writeRunMode(profileId, { runMode })) !== undefined;
    },
    setModeOpen: (open: boolean) => change({ modeOpen: open || undefined }),
    setPlanNotes: (planNotes?: string) => change({ planNotes }),
    setPickerOpen(pickerOpen: boolean): void {
      // Opening and closing both put away the submenu. Asking for the state that already holds
      // leaves an open submenu alone.
      if (pickerOpen !== store.get().pickerOpen)
        change({ pickerOpen, pickerSub: undefined, pickerNarrow: undefined });
    },
    // `narrow` counts only together with a submenu: `("older", true)` sets it, `(undefined, true)`
    // leaves it undefined.
    setPickerSub: (pickerSub?: ChatState["pickerSub"], narrow = false) =>
      change({ pickerSub, pickerNarrow: (pickerSub && narrow) || undefined }),

    /** Merges the task into its project. */
    async merge(): Promise<void> {
      // The flag is set before the first await, so a second press during a merge returns at once.
      if (taskId === undefined || isMerging) return;
      isMerging = true;
      const errorKey = await tasks.merge(projectId, taskId);
      isMerging = false;
      if (errorKey !== undefined) change({ errorKey });
    },
    /** What one file's change was; nothing when it can't be shown. */
    async changeDiff(from: string, to: string, file: string): Promise<string | null> {
      const request = { ...core.place, from, to, file };
      const answer = await bridge.invoke("chat.changeDiff", request);
      return answer.ok ? answer.data.patch : null;
    },
    async askLeakRestore(head: string): Promise<void> {
      // The list is loaded first, because a restore is asked for only when one of the save points
      // has `head` as its id. Otherwise the chat shows an error.
      await savePoints.load();
      if (savePoints.store.get().savePoints.some(({ id }) => id === head))
        savePoints.askRestore(head);
      else change({ errorKey: "ui.savePoints.none" });
    },
  };
}
