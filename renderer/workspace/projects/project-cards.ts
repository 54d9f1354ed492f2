/*
 * Handles renaming and removing from the project cards. The manage part of the store holds what
 * the cards show: errors and blockers by project id, one project being renamed, one being asked
 * about, and one pending flag. The plain rename and remove talk to the service and answer with an
 * error key or undefined; saveRename and confirmRemove wrap them with the checks, the pending flag
 * and the card's error.
 */
import { withinCodePoints } from "@app/shared/text-length";
import type { Blocker } from "@app/shared/ipc/errors";
import { TITLE_MAX } from "@app/shared/clean-title";
import { ipcErrorKey } from "../../foundation/ipc-error-key.ts";
import { replaceProject, type ProjectsContext } from "./projects-context.ts";
import type { ManageState } from "./projects-state.ts";

/**
 * Blockers are kept only beside this error; any other error, or none, drops them for that card.
 */
const REMOVE_BUSY = "projects.error.remove_busy";

function without<T>(
  record: Readonly<Record<string, T>> | undefined,
  id: string,
): Readonly<Record<string, T>> {
  // Builds a new record and leaves the given one untouched, so the earlier state stays valid for
  // views that hold it. A missing record counts as empty.
  return Object.fromEntries(Object.entries(record ?? {}).filter(([key]) => key !== id));
}

/** The card's new error, or none. What blocked a removal stays only beside the error that it explains. */
function withCardError(manage: ManageState, id: string, errorKey?: string): ManageState {
  const errors = without(manage.errors, id);
  return {
    ...manage,
    errors: errorKey ? { ...errors, [id]: errorKey } : errors,
    blockers: errorKey === REMOVE_BUSY ? manage.blockers : without(manage.blockers, id),
  };
}

/** Renames projects, and takes them off the list; their folders stay. */
export function projectCards({ bridge, store, change, open, refreshList }: ProjectsContext) {
  // The state is read at the moment of the call, so a change made after an await builds on what
  // happened meanwhile.
  const manage = (next: (current: ManageState) => ManageState) =>
    change({ manage: next(store.get().manage) });
  const setCardError = (id: string, errorKey?: string) =>
    manage((current) => withCardError(current, id, errorKey));

  const rename = async (projectId: string, title: string): Promise<string | undefined> => {
    const answer = await bridge.invoke("projects.rename", { projectId, title });
    if (!answer.ok) return ipcErrorKey(answer.error);
    change({ projects: replaceProject(store.get().projects, answer.data.project) });
    return undefined;
  };

  const remove = async (projectId: string): Promise<string | undefined> => {
    const answer = await bridge.invoke("projects.remove", { projectId });
    if (!answer.ok) {
      // The blockers are stored before the error key is returned. The caller sets that key next,
      // and withCardError then keeps them or drops them according to it.
      const blockers: readonly Blocker[] = answer.error.blockers ?? [];
      if (blockers.length > 0)
        manage((current) => ({
          ...current,
          blockers: { ...current.blockers, [projectId]: blockers },
        }));
      return ipcErrorKey(answer.error) ?? "errors.unknown";
    }
    // An open project is closed before the list loses it, so openId does not point at a project
    // that is gone.
    if (store.get().openId === projectId) open();
    await refreshList((projects) => projects.filter(({ id }) => id !== projectId));
    return undefined;
  };

  return {
    rename,
    remove,

    startRename: (projectId: string) =>
      manage((current) => ({
        ...withCardError(current, projectId),
        renaming: projectId,
        confirm: undefined,
      })),
    cancelRename: () => manage((current) => ({ ...current, renaming: undefined })),
    async saveRename(projectId: string, typed: string): Promise<void> {
      // The flag is shared by all cards: while one rename or removal is running, another save or
      // confirmation does nothing.
      if (store.get().manage.pending) return;
      const title = typed.trim();
      if (!title || !withinCodePoints(title, TITLE_MAX))
        return setCardError(projectId, "projects.error.bad_title");
      manage((current) => ({ ...current, pending: true }));
      const errorKey = await rename(projectId, title);
      setCardError(projectId, errorKey);
      // After a failure the title stays in editing beside its error; after a success the editing
      // ends.
      manage((current) => ({
        ...current,
        pending: false,
        renaming: errorKey ? current.renaming : undefined,
      }));
    },

    askRemove: (projectId: string) =>
      manage((current) => ({
        ...withCardError(current, projectId),
        confirm: projectId,
        renaming: undefined,
      })),
    cancelRemove: () => manage((current) => ({ ...current, confirm: undefined })),
    async confirmRemove(): Promise<void> {
      // The id is taken out before confirm is cleared below, because the removal still needs it
      // after the question has closed.
      const { pending, confirm } = store.get().manage;
      if (pending || !confirm) return;
      manage((current) => ({ ...current, pending: true, confirm: undefined }));
      setCardError(confirm, await remove(confirm));
      manage((current) => ({ ...current, pending: false }));
    },
  };
}
