import type { CloseAnswer } from "../../workspace/tasks/task-actions.ts";
import type { TaskRef } from "../../workspace/tasks/tasks-state.ts";
import { EMPTY_HISTORY, type NavHistory } from "./nav-history.ts";

/** Stand among project ids, which never begin with this character. */
export const LOOSE_GROUP_KEY = "\0loose-group";
export const LOOSE_CREATING_KEY = "\0loose-creating";

interface DialogRequest extends TaskRef {
  /** The dialog's request is under way. */
  readonly pending?: boolean;
  readonly errorKey?: string;
}

export type SidebarDialog =
  | (DialogRequest & { readonly kind: "rename" })
  | (DialogRequest & { readonly kind: "promote" })
  /** `unmerged`: part of the task's work is not in the project yet. */
  | (DialogRequest & { readonly kind: "close"; readonly unmerged: boolean })
  /** What stayed on disk of a closed task, and why. */
  | (TaskRef & {
      readonly kind: "kept";
      readonly folder?: string;
      readonly branch?: string;
      readonly kept?: CloseAnswer["reason"];
    })
  | (DialogRequest & {
      readonly kind: "adopt";
      readonly target?: string;
      readonly reasonKey?: string;
    });

export type SidebarDialogOf<K extends SidebarDialog["kind"]> = Extract<
  SidebarDialog,
  { readonly kind: K }
>;

export interface SidebarState {
  /** The groups, by project id or `LOOSE_GROUP_KEY`, that show all their rows. */
  readonly seeAll: ReadonlySet<string>;
  readonly filterOpen: boolean;
  readonly history: NavHistory;
  /** The time against which the ages of rows are told. */
  readonly nowMs: number;
  /** Where a task is being made: a project's id, or `LOOSE_CREATING_KEY`. */
  readonly creating?: string;
  readonly looseError?: string;
  /** The key of the task whose menu is open. */
  readonly menu?: string;
  readonly dialog?: SidebarDialog;
  /** The question on a quick task's row whether to remove it. */
  readonly looseRemove?: {
    readonly projectId: string;
    readonly pending?: boolean;
    readonly errorKey?: string;
  };
  readonly palette?: { readonly query: string; readonly active: number };
}

export const initialSidebarState = (nowMs: number): SidebarState => ({
  seeAll: new Set(),
  filterOpen: false,
  history: EMPTY_HISTORY,
  nowMs,
});
