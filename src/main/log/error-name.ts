/** What a log line may say of any failure. */
export const errorName = (error: unknown): string =>
  error instanceof Error ? error.name : "unknown";
