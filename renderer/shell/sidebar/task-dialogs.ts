/*
 * Takes renaming, closing, promoting and adopting through the dialog kept in the sidebar's store.
 * A submit gets the open dialog from free, marks it pending, waits for the call and hands the
 * outcome to answer. Since the user may close that dialog or open another meanwhile, the asked
 * dialog is kept and compared with the one open at the end. Outcomes that still have something to
 * tell wait in held until closeDialog brings them up. Promoting and adopting end by loading the
 * tasks again and going to the result.
 */
import { withinCodePoints } from "@app/shared/text-length";
import type { TaskView } from "@app/shared/ipc/tasks";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import type { AdoptAnswer } from "../../workspace/tasks/task-actions.ts";
import { isMainTask, projectTasks } from "../../workspace/tasks/tasks-state.ts";
import type { SidebarContext } from "./sidebar-context.ts";
import type { SidebarDialog, SidebarDialogOf } from "./sidebar-state.ts";

const TITLE_MAX = 80;

/** The typed title, or nothing when it can't be one. */
function typedTitle(typed: string): string | undefined {
  // Trimming comes before the length check, so blanks at the ends don't count towards the limit.
  // Blanks alone leave nothing and give undefined.
  const title = typed.trim();
  return title && withinCodePoints(title, TITLE_MAX) ? title : undefined;
}

export const hasUnmergedWork = ({ merge }: TaskView): boolean =>
  merge === "needsUser" || merge === "failed";

/**
 * Compares what a dialog is about, not its contents: pending, errorKey and target change while it
 * is open, and each change stores a new object.
 */
const isSameDialog = (a: SidebarDialog, b: SidebarDialog): boolean =>
  a.kind === b.kind && a.projectId === b.projectId && a.taskId === b.taskId;

/** Renames, closes and moves tasks, each in a dialog. */
export function taskDialogs(bridge: PageBridge, context: SidebarContext) {
  const { store, change, tasks, projects, navigate } = context;
  /** Answers for dialogs that were closed meanwhile. They wait for the one that is open now. */
  const held: SidebarDialog[] = [];

  const show = (dialog: SidebarDialog) => change({ menu: undefined, dialog });
  // With A and B held, the first close shows A, the next B, and the one after leaves no dialog, as
  // shift gives undefined on an empty list.
  const closeDialog = () => change({ dialog: held.shift() });

  /** The open dialog of that kind, when it takes an action now. */
  function free<K extends SidebarDialog["kind"]>(kind: K): SidebarDialogOf<K> | undefined {
    const { dialog } = store.get();
    // A pending dialog counts as not free, so a second press during a call does nothing. Kinds
    // without a pending field pass.
    if (dialog?.kind !== kind || ("pending" in dialog && dialog.pending)) return undefined;
    return dialog as SidebarDialogOf<K>;
  }

  /** Writes an answer into the dialog that asked, never into another that was opened since. */
  function answer(asked: SidebarDialog, next: SidebarDialog | undefined): void {
    // If the asking dialog is still open, it gets the answer or closes. Otherwise an answer waits
    // behind another open dialog, or shows at once if there is none. A plain success for a dialog
    // already closed needs no words.
    const { dialog } = store.get();
    if (dialog && isSameDialog(dialog, asked)) {
      if (next) change({ dialog: next });
      else closeDialog();
    } else if (next) {
      if (dialog) held.push(next);
      else change({ dialog: next });
    }
  }

  /** Shows a project's task, as far as there is one. */
  async function showAgain(projectId: string, taskId?: string): Promise<void> {
    // Forgetting comes first, so the task is looked up in a list loaded after the move.
    tasks.forgetList(projectId);
    await tasks.ensureListed(projectId);
    const shown = taskId ?? projectTasks(tasks.store.get(), projectId).tasks.find(isMainTask)?.id;
    if (shown === undefined) projects.open(projectId);
    else tasks.focusTask(projectId, shown);
    navigate("projects");
  }

  return {
    closeDialog,

    openRename: (projectId: string, { id: taskId }: TaskView) =>
      show({ kind: "rename", projectId, taskId }),
    async submitRename(typed: string): Promise<void> {
      const asked = free("rename");
      if (!asked) return;
      const { kind, projectId, taskId } = asked;
      const title = typedTitle(typed);
      if (!title) return change({ dialog: { ...asked, errorKey: "errors.unknown" } });
      // Built from single fields rather than a spread, so an earlier errorKey is gone while the
      // call runs.
      change({ dialog: { kind, projectId, taskId, pending: true } });
      if (await tasks.rename(projectId, taskId, title)) return answer(asked, undefined);
      // Has to be read before clearError.
      const { errorKey } = tasks.store.get();
      tasks.clearError(); // the dialog tells it
      answer(asked, { kind, projectId, taskId, errorKey });
    },

    openClose: (projectId: string, task: TaskView) =>
      show({ kind: "close", projectId, taskId: task.id, unmerged: hasUnmergedWork(task) }),
    async confirmClose(discard: boolean): Promise<void> {
      const asked = free("close");
      if (!asked) return;
      const { projectId, taskId } = asked;
      change({ dialog: { ...asked, pending: true, errorKey: undefined } });
      const closed = await tasks.close(projectId, taskId, discard);
      const { errorKey, keptFolder: folder, keptBranch: branch, reason: kept } = closed;
      if (errorKey) {
        // Once known as unmerged it stays so. A dialog opened with false turns to true when the
        // call is refused for unmerged work.
        const unmerged = asked.unmerged || errorKey === "tasks.error.unmerged";
        return answer(asked, { kind: "close", projectId, taskId, unmerged, errorKey });
      }
      const stayed = folder !== undefined || branch !== undefined;
      answer(asked, stayed ? { kind: "kept", projectId, taskId, folder, branch, kept } : undefined);
    },

    openPromote: (projectId: string, { id: taskId }: TaskView) =>
      show({ kind: "promote", projectId, taskId }),
    async submitPromote(typed: string): Promise<void> {
      const asked = free("promote");
      if (!asked) return;
      const { kind, projectId, taskId } = asked;
      const title = typedTitle(typed);
      if (!title) return change({ dialog: { ...asked, errorKey: "projects.error.bad_title" } });
      change({ dialog: { kind, projectId, taskId, pending: true } });
      // A rejected call becomes an error key, so the dialog doesn't stay pending. No key means
      // success.
      const errorKey = await projects.promote(projectId, title).catch(() => "errors.unknown");
      if (errorKey) return answer(asked, { kind, projectId, taskId, errorKey });
      answer(asked, undefined);
      await showAgain(projectId);
    },

    openAdopt: (projectId: string, { id: taskId }: TaskView) =>
      show({ kind: "adopt", projectId, taskId }),
    chooseAdoptTarget(target: string): void {
      const dialog = free("adopt");
      // Only a listed project that isn't a quick task can be the target; any other id is ignored.
      const isProject = projects.store
        .get()
        .projects.some(({ id, loose }) => id === target && !loose);
      if (!dialog || !isProject) return;
      const { kind, projectId, taskId } = dialog;
      change({ dialog: { kind, projectId, taskId, target } });
    },
    async submitAdopt(): Promise<void> {
      const asked = free("adopt");
      if (!asked?.target) return;
      const { kind, projectId, taskId, target } = asked;
      change({ dialog: { kind, projectId, taskId, target, pending: true } });
      const adopted = await tasks
        .adopt(projectId, target)
        .catch((): AdoptAnswer => ({ ok: false, key: "errors.unknown" }));
      if (!adopted.ok) {
        const reasonKey = adopted.reason && `ui.tasks.cannotAdd.${adopted.reason}`;
        return answer(asked, { kind, projectId, taskId, target, errorKey: adopted.key, reasonKey });
      }
      // If the list can't be had, the old one stays and the move still counts as done.
      const list = await bridge.invoke("projects.list", {});
      if (list.ok) projects.store.set((state) => ({ ...state, projects: list.data.projects }));
      answer(asked, undefined);
      // Looks under the target, because the task now belongs there.
      await showAgain(target, adopted.taskId);
    },
    adoptToPromote(): void {
      const dialog = free("adopt");
      if (!dialog) return;
      const { projectId, taskId } = dialog;
      change({ dialog: { kind: "promote", projectId, taskId } });
    },
  };
}
