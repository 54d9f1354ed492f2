/*
 * Turns a read-only seed into the mutable state that the handlers share. Seed lists become maps
 * keyed by id, so handlers can look up and replace single entries while the seed stays as it was.
 * The caller supplies emit and heard; the clock, the id counters and the delayed emitSoon are made
 * here, once per world.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import type { BrandInfo } from "@app/shared/ipc/app";
import type { ApprovalRuleProject } from "@app/shared/ipc/approvals";
import type { ChatRecord } from "@app/shared/ipc/chat-records";
import type { AppEvent } from "@app/shared/ipc/events";
import type { ProjectView } from "@app/shared/ipc/projects";
import type { SafetyPreset } from "@app/shared/ipc/settings";
import type { TaskView } from "@app/shared/ipc/tasks";
import type { TeamRunView } from "@app/shared/ipc/team";
import { FAKE_BRAND } from "./answers/app.ts";
import type { FakeBridgeSeed } from "./seed.ts";

/** What the handlers of all areas share: the state of one invented computer. */
export interface World {
  readonly seed: FakeBridgeSeed;
  readonly brand: BrandInfo;
  workspaceDir: string;
  preset: SafetyPreset;
  rules: readonly ApprovalRuleProject[];
  readonly profiles: Map<string, ProfileView>;
  readonly projects: Map<string, ProjectView>;
  /**
   * By project id. The lists are read-only, so a change puts a new list in the map, as live-team
   * does when it publishes.
   */
  readonly tasks: Map<string, readonly TaskView[]>;
  readonly histories: Map<string, readonly ChatRecord[]>;
  readonly teams: Map<string, TeamRunView>;
  readonly now: () => string;
  readonly freshId: (prefix: string) => string;
  readonly freshTaskId: () => string;
  /** The listeners hear it before the request is answered. */
  readonly emit: (event: AppEvent) => void;
  /** The listeners hear it right after the request is answered. */
  readonly emitSoon: (...events: readonly AppEvent[]) => void;
  /** Settles once somebody listens: what is told earlier, no page ever learns. */
  readonly heard: Promise<void>;
}

const FIXED_START = "2026-10-24T03:00:00.000Z";

export function createWorld(
  seed: FakeBridgeSeed,
  emit: World["emit"],
  heard: World["heard"],
): World {
  // Without a clock in the seed, time stands still: each call gives the same stamp, which keeps
  // results repeatable.
  const now = () => (seed.now?.() ?? new Date(FIXED_START)).toISOString();
  let ids = 0;
  let taskIds = 0;
  // A seeded list replaces the default account altogether, so an empty list means no accounts at
  // all. A profile that leaves out inUse counts as not in use.
  const profiles: readonly ProfileView[] = seed.profiles?.map((profile) => ({
    ...profile,
    inUse: profile.inUse ?? false,
  })) ?? [
    {
      id: "claude:default",
      provider: "claude",
      label: "default",
      mode: "login",
      createdAt: now(),
      loginState: "logged_in",
      hasApiKey: false,
      inUse: false,
    },
  ];
  return {
    seed,
    brand: { ...FAKE_BRAND, ...seed.brand },
    workspaceDir: "C:\\Workspace",
    preset: "safe",
    rules: seed.approvalRules ?? [],
    profiles: new Map(profiles.map((profile) => [profile.id, profile])),
    projects: new Map(seed.projects?.map((project) => [project.id, project])),
    tasks: new Map(Object.entries(seed.tasks ?? {})),
    histories: new Map(Object.entries(seed.taskHistory ?? {})),
    teams: new Map(seed.teams?.map((run) => [run.runId, run])),
    now,
    // One counter serves all prefixes, so "team" followed by "run" gives team1 and run2. Task ids
    // count separately from t1.
    freshId: (prefix) => `${prefix}${(ids += 1)}`,
    freshTaskId: () => `t${(taskIds += 1)}`,
    emit,
    // The microtask runs after the current synchronous code, so a handler can return a run's id
    // before the run's events are told. Events keep their order.
    emitSoon: (...events) => queueMicrotask(() => events.forEach(emit)),
    heard,
  };
}
