import type { WakeView } from "@app/shared/ipc/accounts";

/** What starts an account's usage window early. */
export interface WakePort {
  /** Plans anew after a change of the accounts. */
  observe(): Promise<void>;
  view(): Promise<WakeView>;
  setEnabled(provider: "claude" | "codex", enabled: boolean): Promise<WakeView>;
}
