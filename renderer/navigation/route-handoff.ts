import type { Route } from "./routes.ts";

export interface PostingFrom {
  /** The compass stage and its task that the post is for. */
  readonly stage: number;
  readonly task: string;
}

/** What one screen leaves for the screen it opens. */
export type RouteHandoff =
  | { readonly from: PostingFrom }
  | { readonly way: "ownWork" }
  | { readonly fromProject: string };

export type Navigate = (route: Route, params?: RouteHandoff) => void;

export type SettingsSection = "general" | "health";

interface Slots {
  posting?: PostingFrom;
  ownWork: boolean;
  project?: string;
  stage?: number;
  review: boolean;
  settings?: SettingsSection;
}

/** One page, one pair of hands: the last writer wins, and a value taken once is gone. */
const slots: Slots = { ownWork: false, review: false };

/** Run by every navigation, before the route changes. */
export function setRouteHandoff(route: Route, params?: RouteHandoff): void {
  if (route !== "posting") delete slots.posting;
  else if (params && "from" in params)
    slots.posting = { stage: params.from.stage, task: params.from.task };

  slots.ownWork = route === "projects" && !!params && "way" in params;

  delete slots.project;
  if (route === "laBan") {
    if (params && "fromProject" in params) slots.project = params.fromProject;
  } else {
    delete slots.stage;
    slots.review = false;
  }
}

function take<K extends "project" | "stage" | "settings">(slot: K): Slots[K] {
  const value = slots[slot];
  delete slots[slot];
  return value;
}

/** Stays until the person leaves the posting screen. */
export function postingHandoff(): { readonly from: PostingFrom } | undefined {
  return slots.posting && { from: slots.posting };
}

export function takeOwnWorkHandoff(): boolean {
  const asked = slots.ownWork;
  slots.ownWork = false;
  return asked;
}

export const takeProjectHandoff = () => take("project");

export function openLabanStage(stage: number, navigate: Navigate): void {
  slots.stage = stage;
  navigate("laBan");
}

export const takeLabanStage = () => take("stage");

export function openLabanReview(navigate: Navigate): void {
  slots.review = true;
  navigate("laBan");
}

export function takeLabanReview(): boolean {
  const asked = slots.review;
  slots.review = false;
  return asked;
}

export function openSettingsSection(section: SettingsSection, navigate: Navigate): void {
  slots.settings = section;
  navigate("settings");
}

export const takeSettingsSection = () => take("settings");
