import type { ProfileView } from "@app/shared/ipc/accounts";
import type { IpcData } from "@app/shared/ipc/channels";
import type { InstallableItem, SetupCheck, SetupItem } from "@app/shared/ipc/setup";
import type { ProviderId } from "@app/shared/runs/run-events";
import type { NoticeRecord } from "../notices/notice-record.ts";

export type HealthConsent =
  | ({ readonly kind: "install"; readonly item: InstallableItem } & IpcData<"setup.installPlan">)
  | {
      readonly kind: "login";
      readonly provider: ProviderId;
      readonly profileId: string;
      /** The command that will run, once it is known. */
      readonly display?: string;
    };

/** One press that installs everything missing, one after the other. */
export interface SetupAllRun {
  readonly items: readonly InstallableItem[];
  /** The place of the item that is being installed, from 1. */
  readonly index: number;
  readonly status: "running" | "stopped" | "done";
  readonly stopped?: InstallableItem;
  /** It stopped for the user, who installs this one from the page that has opened. */
  readonly page?: true;
}

export interface HealthState {
  readonly loaded: boolean;
  readonly checks: readonly SetupCheck[];
  readonly profiles: readonly ProfileView[];
  /** What is being installed or signed in to, the oldest first. */
  readonly running: readonly SetupItem[];
  /** Installs of which nothing has been heard for too long. */
  readonly stalled: readonly InstallableItem[];
  /** Where the providers sell their plans. */
  readonly plans: Readonly<Partial<Record<ProviderId, string>>>;
  readonly errorKey?: string;
  readonly notice?: NoticeRecord;
  readonly consent?: HealthConsent;
  /** Somebody wants to sign in to a provider of which there is no account. */
  readonly needsAccount?: ProviderId;
  readonly setup?: SetupAllRun;
}

export const INITIAL_HEALTH: HealthState = {
  loaded: false,
  checks: [],
  profiles: [],
  running: [],
  stalled: [],
  plans: {},
};
