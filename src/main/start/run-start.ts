/** Runs the program's start. A failure is reported and ends the process, also when the report fails. */
export async function runStart(
  start: () => Promise<void>,
  ports: {
    readonly reportError: (source: "start", error: unknown) => void;
    readonly exit: (code: number) => void;
  },
): Promise<void> {
  try {
    await start();
  } catch (error) {
    try {
      ports.reportError("start", error);
    } catch (failure) {
      const what = failure instanceof Error ? failure.name : typeof failure;
      process.stderr.write(`start: reportError threw ${what}\n`);
    }
    ports.exit(1);
  }
}
