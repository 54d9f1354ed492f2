/*
 * Makes the approval bridge for a run and carries its questions to the user and the answers back.
 * A question passes through tell, which sends it to the page and, the first time, to the notifier
 * with a label that labelOf looks up. The answer returns through the "chat.answerApproval" handler
 * to the shared bridges. Chats are wired after this, because they take its result, so a run's task
 * is looked up through later.chat at the moment of asking.
 */
import type { ApprovalEvent } from "@app/shared/ipc/events";
import type { Handlers } from "@app/shared/ipc/channels";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import { approvalPipePath } from "@app/platform/pipes";
import { createApprovalBridge, defaultTempDirs } from "../approval/bridge.ts";
import type { ApprovalBridge } from "../approval/bridge.ts";
import {
  approvalProjectLabel,
  projectLabel,
  taskNoticeLabels,
} from "../services/approvals/notice-labels.ts";
import { createApprovalNotifier } from "../services/approvals/notifier.ts";
import type { TaskNotice } from "../services/approvals/notifier.ts";
import { errorName } from "../log/error-name.ts";
import type { BridgeRequest } from "../headless/agents/steps/permissions.ts";
import {
  APPROVAL_RULES_FILE,
  createApprovalRules,
  createApprovalsHandlers,
} from "../services/approvals/approval-rules.ts";
import type { Core } from "./core.ts";
import type { Later } from "./later.ts";
import { createLiveBridges } from "../approval/live-bridges.ts";
import type { Projects } from "./projects.ts";
import type { Tasks } from "./tasks.ts";

export type Approvals = ReturnType<typeof wireApprovals>;

/** How the AI asks for permission, and how the user hears of it. */
export function wireApprovals(
  core: Core,
  { projects }: Projects,
  { store: tasks }: Tasks,
  later: Later,
) {
  const { desktop, emit, folders, home, log, machine, messages } = core;
  // Reads the settings at each call, so a preset that the user changes holds without wiring anew.
  const preset = async () => (await core.settings.get()).preset;
  const bridges = createLiveBridges();
  const rules = createApprovalRules({ file: core.inData(APPROVAL_RULES_FILE), log });
  const notifier = createApprovalNotifier({
    window: () => desktop.mainWindow(),
    notification: (notice) => desktop.notification(notice),
    messages,
    emit,
    log,
  });

  /** The project and the task of a run, as the user knows them. */
  async function labelOf(runId: string, root: string): Promise<string> {
    // Worked out before the lookups, so that there is a name to fall back on when the run belongs
    // to no task or a store fails.
    const folder = projectLabel(root);
    const place = later.chat?.taskOfRun(runId);
    if (!place) return folder;
    try {
      const [task, project] = await Promise.all([
        tasks.get(place.projectId, place.taskId),
        projects.get(place.projectId),
      ]);
      // A project that is gone gives undefined here, which counts as not loose.
      const loose = project?.loose === true;
      return approvalProjectLabel(task, project?.title ?? null, folder, messages, loose);
    } catch {
      return folder; // the question matters more than its label
    }
  }

  // Goes by object identity: the very same event object is known again, while an equal copy would
  // notify the desktop once more. Being weak, the set doesn't keep old events in memory.
  const told = new WeakSet<ApprovalEvent>();
  /** A page that was loaded anew is told again; the user's desktop is not. */
  function tell(event: ApprovalEvent, root: string): void {
    // Stands before the check below, since a page that was loaded anew needs the repeat as well.
    emit(event);
    if (told.has(event)) return;
    // Marked before the label is looked up; otherwise a repeat that came during that wait would
    // notify twice.
    told.add(event);
    const { runId, tool, class: risk, headline } = event;
    void labelOf(runId, root).then((project) =>
      notifier.notify({ runId, tool, class: risk, headline, project }),
    );
  }

  function newBridge({ runId, cwd, rulesRoot, plan, askAll }: BridgeRequest): ApprovalBridge {
    const bridge = createApprovalBridge({
      runId,
      projectRoot: cwd,
      rulesRoot,
      plan,
      askAll,
      pipePath: (token) => approvalPipePath(folders.appId, token),
      home,
      tempDirs: defaultTempDirs(machine.env(), home),
      preset,
      rules,
      // The label comes from rulesRoot, not from cwd, so a run whose working folder differs is
      // still named after the folder its rules belong to.
      emit: (event) => tell(event, rulesRoot),
      log,
    });
    // The run's id goes along because wireChats later turns the ids of waiting runs into projects.
    return bridges.assign(bridge, runId);
  }

  async function notifyTask(
    notice: Pick<TaskNotice, "kind" | "failed" | "projectId" | "taskId">,
  ): Promise<void> {
    // A notice that fails is logged and dropped, so the end of a task doesn't fail with it.
    try {
      const [task, project] = await Promise.all([
        tasks.get(notice.projectId, notice.taskId),
        projects.get(notice.projectId),
      ]);
      // A task or project deleted in the meantime gives null here, and then no notice is shown.
      if (task && project)
        notifier.notifyTask({ ...notice, ...taskNoticeLabels(project, task, messages) });
    } catch (error) {
      log.warn("task_notify_failed", { name: errorName(error) });
    }
  }

  const handlers: Handlers<"approvals" | "chat.answerApproval"> = {
    ...createApprovalsHandlers(rules),
    "chat.answerApproval": async ({ requestId, allow, ...extra }) => {
      // A false result means that the answer reached no request, so the page gets "errors.stale"
      // instead of a success.
      if (!(await bridges.answer(requestId, allow, extra)))
        throw new IpcHandlerError("failed", "errors.stale");
      return {};
    },
  };
  return { preset, bridges, newBridge, notifyTask, handlers };
}
