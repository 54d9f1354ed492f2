/** The one error of scheduled tasks that the system's scheduler refused or could not be asked for. */
export class TaskError extends Error {
  override readonly name = "TaskError";
  readonly code = "task_failed";
  /** The scheduler's exit code, or null when it could not be run. */
  readonly exit: number | null;

  constructor(exit: number | null) {
    super(`task_failed:${exit}`);
    this.exit = exit;
  }
}
