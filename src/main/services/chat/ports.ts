import type { LockPorts } from "@app/core/locks/lock-file";
import type { ProfileRegistry } from "@app/core/profiles/profile-registry";
import type { ChatRunKind } from "@app/core/prompt/lead-note";
import type { RoleCandidate, TeamWeight } from "@app/core/team/chat-handoff";
import type { TeamRoles } from "@app/core/team/checker-rule";
import type { AppEvent } from "@app/shared/ipc/events";
import type { ProjectView } from "@app/shared/ipc/projects";
import type { TeamRunView } from "@app/shared/ipc/team";
import type { Logger } from "@app/shared/log";
import type { RunHandle } from "@app/shared/runs/adapter";
import type { RunStatus } from "@app/shared/runs/run-events";
import type { TeamStateName } from "@app/shared/team/team-phase";
import type { Messages } from "../../brand/messages.ts";
import type { RunModes } from "../../headless/agents/run-modes.ts";
import type { RunOrder } from "../../headless/agents/start-run.ts";
import type { ChatGit } from "../../headless/git/chat-git.ts";
import type { RulesStore } from "../projects/rules-store.ts";
import type { TaskCopies, TaskMerge } from "../tasks/ports.ts";
import type { TaskStore } from "../tasks/task-store.ts";
import type { ChatHistory } from "../tasks/chat-history.ts";

type Later<T> = T | Promise<T>;

/** Posts, for chats that write them. */
export interface ChatPosts {
  /** What an AI is told that writes posts; null when no channel would take them. */
  instructions(options: { readonly styleId?: string }): Later<string | null>;
  knowsStyle(styleId: string): boolean;
  /** The posts that a reply left in the project. */
  keptPosts(projectPath: string, reply: string): Later<readonly string[]>;
  /** The whole blocks in which the reply tells them. */
  blockTexts(reply: string): readonly string[];
}

export type TeamStart =
  | { readonly ok: true; readonly runId: string }
  | { readonly ok: false; readonly key: string; readonly blockedBy?: string };

/** The team of AI, as far as a chat has to do with it. */
export interface ChatTeam {
  isActive(projectId: string): Later<boolean>;
  runState(projectId: string): Later<TeamStateName | null>;
  view(projectId: string): Later<TeamRunView | null>;
  start(
    projectId: string,
    brief: string,
    roles: TeamRoles,
    weight?: TeamWeight,
  ): Promise<TeamStart>;
  /** Takes the user's notes on a plan that waits for them. */
  planMessage?(runId: string, text: string): Promise<unknown>;
}

export interface ChatTasks {
  readonly store: TaskStore;
  readonly history: ChatHistory;
  readonly copies: Pick<TaskCopies, "prepareRun" | "unmergedTip" | "isClosing">;
  readonly merge: Pick<TaskMerge, "auto" | "isMerging">;
  /** Tells the page of the task. */
  changed(projectId: string, taskId: string): unknown;
  /** Tells the user, who may look elsewhere, that the task is done. */
  ended(projectId: string, taskId: string, status: RunStatus): unknown;
}

/** What the chat is built from. */
export interface ChatDeps {
  /** Also finds the folders of the app's own chats. */
  getProject(projectId: string): Promise<ProjectView | null>;
  isAdopting(projectId: string): boolean;
  /** Makes sure that the project has a history of its own. */
  ensureRepo(project: ProjectView): Promise<unknown>;
  readonly registry: Pick<ProfileRegistry, "checkRun" | "get">;
  readonly runModes: RunModes;
  startRun(order: RunOrder): RunHandle;
  /** What the AI of a chat is told about its part; null in the app's own chats. */
  leadNote(run: ChatRunKind): string | null;
  /** The app's rules for the AI of a chat, and the user's own for the project. */
  rulesBlock(project: ProjectView): Promise<string>;
  /** The name of the app's own folder in a project. */
  readonly appFolder: string;
  git(folder: string): ChatGit;
  /** Through which merges keep a folder to themselves. */
  readonly lock: LockPorts;
  readonly messages: Messages;
  readonly tasks: ChatTasks;
  readonly post: ChatPosts;
  readonly company: { guidePrompt(stage: number, message: string): Later<string> };
  /** The info string of the block that hands work to the team. */
  readonly teamTag: string;
  readonly team: ChatTeam;
  roleCandidates(): Later<readonly RoleCandidate[]>;
  readonly rules: { readonly tag: string; readonly store: RulesStore };
  readonly quota: {
    mark(profileId: string, resetAt?: string): Later<unknown>;
    clear(profileId: string): Later<unknown>;
  };
  readonly login: {
    mark(profileId: string): Later<unknown>;
    /** Clears only the mark that was there when `seen` was asked. */
    clear(profileId: string, seen: number): Later<unknown>;
    seen(profileId: string): number;
  };
  observedModel(profileId: string, model: string): Later<unknown>;
  emit(event: AppEvent): void;
  readonly log: Logger;
  readonly newId?: () => string;
}
