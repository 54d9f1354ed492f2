/*
 * Holds the steps of the work folder dialog and makes the calls that pick, open or create a
 * folder. The dialog's state is `workFolder` in the shared store; undefined there means closed.
 * Actions do nothing while a call is pending, and the calls that pick, open or create run inside
 * `whilePending`, which sets that mark. Success hands the project to `openAdded` and drops the
 * state; a refusal leaves the dialog open with an error key.
 */
import { ipcErrorKey } from "../../foundation/ipc-error-key.ts";
import type { ProjectsContext } from "./projects-context.ts";
import { newWorkFolderState, type WorkFolderState, type WorkFolderStep } from "./projects-state.ts";

/**
 * Counted after trimming: 60 characters pass, 61 do not.
 */
const FOLDER_NAME_MAX = 60;

/** Makes a project of a folder that is there already, or of a new one. Drives the work folder dialog. */
export function workFolderFlow({ bridge, store, change, openAdded }: ProjectsContext) {
  /** The dialog's state, when it takes an action now. */
  const free = (): WorkFolderState | undefined => {
    const { workFolder } = store.get();
    // Undefined means closed or busy; callers treat both alike.
    return workFolder?.pending ? undefined : workFolder;
  };
  const changeDialog = (part: Partial<WorkFolderState>) => {
    // Read anew on each call, so an answer that comes late joins the current state and cannot
    // bring back a closed dialog.
    const { workFolder } = store.get();
    if (workFolder) change({ workFolder: { ...workFolder, ...part } });
  };
  const whilePending = async <T>(work: () => Promise<T>): Promise<T> => {
    changeDialog({ pending: true });
    try {
      return await work();
    } finally {
      // Also runs when the call throws, or the dialog would stay locked. After a success the state
      // is gone and this does nothing.
      changeDialog({ pending: false });
    }
  };

  return {
    openWorkFolder(step: WorkFolderStep = "choose"): void {
      if (!store.get().workFolder?.pending) change({ workFolder: newWorkFolderState(step) });
    },
    closeWorkFolder(): void {
      if (free()) change({ workFolder: undefined });
    },
    async chooseWorkFolder(step: "have" | "new"): Promise<void> {
      const dialog = free();
      if (!dialog) return;
      const { workspaceDir } = dialog;
      change({ workFolder: { ...newWorkFolderState(step), workspaceDir } });
      if (step !== "new") return;
      // Not marked as pending, so the name can be typed meanwhile. If it fails, the folder carried
      // over above stays.
      const answer = await bridge.invoke("settings.get", {});
      if (answer.ok) changeDialog({ workspaceDir: answer.data.workspaceDir });
    },
    backWorkFolder(): void {
      const dialog = free();
      if (!dialog) return;
      const { workspaceDir } = dialog;
      change({ workFolder: { ...newWorkFolderState("choose"), workspaceDir } });
    },

    async pickFolder(purpose: "open" | "parent"): Promise<void> {
      if (!free()) return;
      const answer = await whilePending(() => bridge.invoke("projects.pickFolder", { purpose }));
      if (answer.ok) {
        // The agreement was given for the folder picked before, so a new pick takes it back.
        if (purpose === "open") changeDialog({ picked: answer.data, agreed: false });
        else change({ parent: answer.data.path });
        changeDialog({ errorKey: undefined });
        return;
      }
      const errorKey = ipcErrorKey(answer.error);
      if (!errorKey) return; // the picker was closed: all stays as it was
      if (purpose === "open") changeDialog({ picked: undefined, agreed: false });
      else change({ parent: undefined });
      changeDialog({ errorKey });
    },
    setSavePointsAgreed(agreed: boolean): void {
      if (free()) changeDialog({ agreed });
    },
    setFolderName(name: string): void {
      if (free()) changeDialog({ name, nameError: false });
    },

    async openFolder(onOpened?: () => void): Promise<boolean> {
      const dialog = free();
      if (!dialog?.picked) return false;
      const bare = dialog.picked.repo === "none";
      if (bare && !dialog.agreed) return false;
      return whilePending(async () => {
        changeDialog({ errorKey: undefined });
        // Only the agreement is sent, not the path.
        const answer = await bridge.invoke("projects.openFolder", bare ? { savePoints: true } : {});
        if (!answer.ok) {
          changeDialog({ errorKey: ipcErrorKey(answer.error) });
          return false;
        }
        const { project, envNames: names } = answer.data;
        openAdded(project, "chat");
        // An empty `names` also clears an offer left from an earlier project.
        change({
          workFolder: undefined,
          envMoved: undefined,
          envOffer: names.length > 0 ? { projectId: project.id, names } : undefined,
        });
        onOpened?.();
        return true;
      });
    },

    async createFolder(onCreated?: () => void): Promise<boolean> {
      const dialog = free();
      if (!dialog) return false;
      const name = dialog.name.trim();
      if (!name || name.length > FOLDER_NAME_MAX) {
        changeDialog({ nameError: true });
        return false;
      }
      return whilePending(async () => {
        changeDialog({ errorKey: undefined, nameError: false });
        const answer = await bridge.invoke("projects.createFolder", { name });
        if (!answer.ok) {
          changeDialog({ errorKey: ipcErrorKey(answer.error) });
          return false;
        }
        openAdded(answer.data.project, "chat");
        // With `parent` gone, the next new folder starts from the workspace folder again.
        change({
          workFolder: undefined,
          parent: undefined,
          envOffer: undefined,
          envMoved: undefined,
        });
        onCreated?.();
        return true;
      });
    },
  };
}
