import type { SetupCheck } from "@app/shared/ipc/setup";

/** What one check found; the item's own facts come to it later. */
export type CheckResult = Pick<SetupCheck, "state" | "version" | "fixKey" | "action">;
