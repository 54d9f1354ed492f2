const MINUTE_MS = 60_000;

/** The branch on which a folder goes on after it was taken back, named by the clock that the user sees. */
export function restoreBranchName(instant: number, offsetMinutes: number): string {
  const local = new Date(instant + offsetMinutes * MINUTE_MS).toISOString();
  const [date, time] = local.slice(0, 19).replaceAll(/[-:]/g, "").split("T");
  return `restore/${date}-${time}`;
}
