import type { EventLog } from "@app/shared/log";

let processLog: EventLog | undefined;

/** The log of all persisted files that are opened without one of their own. */
export function setPersistedLog(log: EventLog): void {
  processLog = log;
}

export const persistedLog = (): EventLog | undefined => processLog;
