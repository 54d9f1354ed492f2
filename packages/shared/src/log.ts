/** Flat facts about an event. Never a path, a person's words or a secret; absent ones are left out. */
export type LogFields = Readonly<Record<string, string | number | boolean | null | undefined>>;

/** The system's one log. Event names are in snake case. A line that cannot be written fails nobody. */
export interface Logger {
  info(event: string, fields?: LogFields): void;
  warn(event: string, fields?: LogFields): void;
  error(event: string, fields?: LogFields): void;
}

/** What the business rules get of the log. */
export type EventLog = Pick<Logger, "info" | "warn">;
