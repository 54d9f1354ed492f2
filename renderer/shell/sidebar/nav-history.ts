import type { Route } from "../../navigation/routes.ts";

/** A place that the user was at. */
export interface NavEntry {
  readonly route: Route;
  readonly projectId?: string;
  readonly taskId?: string;
}

export interface NavHistory {
  readonly entries: readonly NavEntry[];
  /** The place shown; -1 while there is none. */
  readonly index: number;
}

export const EMPTY_HISTORY: NavHistory = { entries: [], index: -1 };

const ENTRIES_MAX = 50;

export const samePlace = (a: NavEntry, b: NavEntry): boolean =>
  a.route === b.route && a.projectId === b.projectId && a.taskId === b.taskId;

/** The same project, whose task was not chosen yet. */
export const isTaskOf = (task: NavEntry, project: NavEntry): boolean =>
  project.projectId !== undefined &&
  project.taskId === undefined &&
  task.taskId !== undefined &&
  task.route === project.route &&
  task.projectId === project.projectId;

export const canGoBack = ({ index }: NavHistory): boolean => index > 0;

export const canGoForward = ({ entries, index }: NavHistory): boolean =>
  index >= 0 && index < entries.length - 1;

export function stepHistory(
  history: NavHistory,
  step: 1 | -1,
): { readonly history: NavHistory; readonly entry: NavEntry } | undefined {
  const index = history.index + step;
  const entry = history.entries[index];
  return entry && { history: { ...history, index }, entry };
}

export function pushHistory(history: NavHistory, entry: NavEntry): NavHistory {
  const { entries, index } = history;
  const current = entries[index];
  if (!current) return { entries: [entry], index: 0 };
  if (samePlace(current, entry)) return history;
  // Opening a project and choosing its task are one step for the user.
  if (isTaskOf(entry, current)) return { entries: entries.with(index, entry), index };
  const kept = [...entries.slice(0, index + 1), entry].slice(-ENTRIES_MAX);
  return { entries: kept, index: kept.length - 1 };
}
