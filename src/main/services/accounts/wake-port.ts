import type { WakeView } from "@app/shared/ipc/accounts";
import type { EventLog } from "@app/shared/log";
import { errorName } from "../../log/error-name.ts";

/** What starts an account's usage window early. */
export interface WakePort {
  /** Plans anew after a change of the accounts. */
  observe(): Promise<void>;
  view(): Promise<WakeView>;
  setEnabled(provider: "claude" | "codex", enabled: boolean): Promise<WakeView>;
}

/** Has the plan made anew, without waiting for it. */
export function observeAccounts(wake: Pick<WakePort, "observe">, log: EventLog): void {
  wake.observe().catch((error) => log.warn("wake_observe_failed", { name: errorName(error) }));
}
