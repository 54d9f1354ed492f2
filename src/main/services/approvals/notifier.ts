/*
 * Draws the user back with a flashing window and a desktop notice when a run waits for approval or
 * a task needs attention or ends. Both kinds of notice are turned into one common form and take
 * the same path: stop if the window has focus, start flashing, check the time limit for the key,
 * then show. A click brings the window forward and tells the page what to open. The flashing lasts
 * until the window gains focus.
 */
import type { AppEvent } from "@app/shared/ipc/events";
import type { EventLog, LogFields } from "@app/shared/log";
import type { ApprovalClass } from "@app/shared/runs/approval-classes";
import type { Messages } from "../../brand/messages.ts";

/** What the notices need of the main window. */
export interface NoticeWindow {
  destroyed(): boolean;
  isFocused(): boolean;
  flash(on: boolean): void;
  show(): void;
  focus(): void;
  /**
   * Answers a function that takes the listener off again.
   */
  on(event: "focus", listener: () => void): () => void;
}

export interface ApprovalNotice {
  readonly runId: string;
  readonly tool: string;
  readonly class?: ApprovalClass;
  readonly headline?: string;
  /** As the user knows it. */
  readonly project: string;
}

export interface TaskNotice {
  readonly kind: "needsUser" | "done";
  /**
   * Counts only together with the kind "done".
   */
  readonly failed?: boolean;
  readonly projectId: string;
  readonly taskId: string;
  readonly project: string;
  readonly task: string;
}

export interface NotifierDeps {
  readonly window: () => NoticeWindow | null | undefined;
  /** False when the desktop can't show one. */
  readonly notification: (notice: {
    readonly title: string;
    readonly body: string;
    readonly onClick: () => void;
  }) => boolean;
  readonly messages: Messages;
  readonly emit: (event: AppEvent) => void;
  readonly log: EventLog;
  readonly now?: () => number;
  readonly throttleMs?: number;
}

export interface ApprovalNotifier {
  notify(notice: ApprovalNotice): void;
  notifyTask(notice: TaskNotice): void;
}

interface Attention {
  /** Notices of one key come at most every few seconds. */
  readonly key: string;
  readonly title: string;
  readonly body: string;
  /** Sent to the page when the notice is clicked. */
  readonly event: AppEvent;
  readonly logged: readonly [string, LogFields];
}

/** Calls the user back to the window, but never while they are looking at it. */
export function createApprovalNotifier(deps: NotifierDeps): ApprovalNotifier {
  const { messages, emit, log, now = Date.now, throttleMs = 10_000 } = deps;
  // Holds the time of the last notice actually shown, by key.
  const shownAt = new Map<string, number>();
  // Windows that are flashing now, so each has one focus listener at a time. Being weak, the set
  // doesn't keep a closed window in memory.
  const flashing = new WeakSet<NoticeWindow>();
  const mainWindow = (): NoticeWindow | null => {
    const window = deps.window();
    return window && !window.destroyed() ? window : null;
  };

  function flash(window: NoticeWindow): void {
    if (flashing.has(window)) return;
    flashing.add(window);
    window.flash(true);
    const off = window.on("focus", () => {
      off();
      flashing.delete(window);
      // A destroyed window must not be called any more, though its entry is still cleared.
      if (!window.destroyed()) window.flash(false);
    });
  }

  function callAttention({ key, title, body, event, logged }: Attention): void {
    const window = mainWindow();
    if (window?.isFocused()) return;
    // Comes before the time limit, so a notice that is held back still makes the window flash.
    // Without a window, the desktop notice alone is shown.
    if (window) flash(window);
    const last = shownAt.get(key);
    // With the default, a notice shown at 0 holds back the same key until 9,999 ms; at 10,000 ms
    // it may appear again.
    if (last !== undefined && now() - last < throttleMs) return;
    const onClick = (): void => {
      // Looked up at the click, because the window may have been closed or replaced since. The
      // event is sent even when there is none.
      const target = mainWindow();
      target?.show();
      target?.focus();
      emit(event);
    };
    // A notice that couldn't be shown leaves no time behind, so the next one for this key is tried
    // at once.
    if (!deps.notification({ title, body, onClick })) return;
    shownAt.set(key, now());
    log.info(...logged);
  }

  function headlineOf({ headline, tool, class: risk = "unknown" }: ApprovalNotice): string {
    if (headline) return headline;
    const key = `ui.approval.headline.${risk}`;
    const text = messages(key, { tool });
    // Getting the key itself back means there is no text for this class; the tool's name is then
    // used, as in "Bash".
    return text === key ? tool : text;
  }

  return {
    notify(notice) {
      const { runId, project } = notice;
      callAttention({
        key: `approval:${runId}`,
        title: messages("ui.approval.notify.title"),
        body: messages("ui.approval.notify.body", { project, headline: headlineOf(notice) }),
        event: { kind: "approvalFocus", runId },
        logged: ["approval_notified", { runId }],
      });
    },
    notifyTask({ kind, failed, projectId, taskId, project, task }) {
      // Picks only the wording. The key below uses kind, so a failed and a successful end of one
      // task share a time limit, while "needsUser" has its own.
      const family = kind === "done" && failed ? "failed" : kind;
      callAttention({
        key: `${kind}:${taskId}`,
        title: messages(`ui.tasks.notify.${family}.title`),
        body: messages(`ui.tasks.notify.${family}.body`, { project, task }),
        event: { kind: "taskFocus", projectId, taskId },
        logged: ["task_notified", { taskId, kind }],
      });
    },
  };
}
