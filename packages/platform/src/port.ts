/** The one port to the operating system: its records, whatever system stands behind them. */

/** Variable names and their values, as the process environment holds them. */
export type Env = Readonly<Record<string, string | undefined>>;

/** What of the brand pack names folders on the user's machine. */
export interface Brand {
  readonly appId: string;
  readonly productName: string;
}

export interface PlatformOptions {
  readonly brand: Brand;
  /** The process's own environment when left out. */
  readonly env?: Env;
}

export type ToolId = "claude" | "codex" | "agy" | "git" | "node";

export interface PlatformPaths {
  readonly appDataDir: () => string;
  readonly profilesDir: () => string;
  readonly defaultWorkspace: () => string;
  /** False for relative paths and for everything inside the system's temporary folders. */
  readonly isSafeWorkspace: (path: string) => boolean;
  /** Also false for system folders, the home folder and the user's own collections. */
  readonly isSafeProjectRoot: (path: string) => boolean;
}

/** One way to start Python: the program and the arguments that go before the caller's own. */
export interface PythonCandidate {
  readonly exe: string;
  readonly args: readonly string[];
}

export interface SpawnRequest {
  /** Fully qualified path of a native program. */
  readonly exe: string;
  readonly args: readonly string[];
  readonly cwd: string;
  /** Laid over the few variables that every child gets; the system's own environment stays out. */
  readonly env?: Readonly<Record<string, string>>;
  readonly stdin?: string;
  /** Keeps standard input open for `write`. */
  readonly keepStdinOpen?: boolean;
}

export interface SpawnHandle {
  /** Absent when the process failed to start. */
  readonly pid?: number;
  /**
   * Standard output by lines, for one reader. It ends when the pipe closes: a descendant that
   * outlives a failed `killTree` keeps it open, so whoever has a deadline races it.
   */
  readonly lines: AsyncIterable<string>;
  /** The last 64 KiB of standard error so far. */
  readonly stderr: () => string;
  /** The exit code, null after a signal; rejected when the process could not be started. */
  readonly exit: Promise<number | null>;
  /** Like `exit`, as soon as the process itself has ended: a survivor may still hold its output. */
  readonly ended: Promise<number | null>;
  /** Does nothing without `keepStdinOpen` or once the process has ended. */
  readonly write: (text: string) => void;
  /** Ends the process and its descendants; rejected when some may be left. */
  readonly killTree: () => Promise<void>;
  /** Once the process has ended by itself: ends what still holds its output. */
  readonly endSurvivors: () => Promise<void>;
}

export interface PlatformPort {
  /** Whose rules the AI tools follow: "win" turns on what they do only on Windows. */
  readonly os: "win" | "mac";
  readonly paths: PlatformPaths;
  /** The tool's native program, or null when it is missing. */
  readonly resolveCli: (id: ToolId) => string | null;
  readonly pythonCandidates: () => readonly PythonCandidate[];
  /** Throws "spawn_refused:" and a reason before anything starts. */
  readonly spawn: (request: SpawnRequest) => SpawnHandle;
}

/** A command in a console window that the user sees. */
export interface ConsoleRequest {
  readonly exe: string;
  readonly args: readonly string[];
  readonly cwd: string;
  readonly env?: Readonly<Record<string, string>>;
  readonly doneLine: string;
  /** Its first "{code}" stands for the exit code. */
  readonly failedLine: string;
}

export interface ConsoleHandle {
  readonly exit: Promise<number | null>;
  /** Never rejected. */
  readonly cancel: () => Promise<"killed" | "gone" | "partly">;
}

export interface TaskSpec {
  /** The task's path in the scheduler's folders, separated by "\". */
  readonly name: string;
  /** HH:MM for every day, YYYY-MM-DDTHH:MM for once; the machine's local time. */
  readonly time: string;
  readonly exe: string;
  readonly args: readonly string[];
  /** Wakes the computer for the task. */
  readonly wake: boolean;
  /** Runs a missed task as soon as possible. */
  readonly startWhenAvailable?: boolean;
  /** The current user when left out. */
  readonly userId?: string;
}

export interface ScheduledTaskInfo {
  readonly time: string | null;
  readonly exe: string | null;
  readonly args: string | null;
  readonly wakeToRun: boolean;
  readonly startWhenAvailable: boolean;
}

export interface TaskPort {
  /** Creates or replaces the task. */
  readonly register: (spec: TaskSpec) => Promise<void>;
  readonly query: (name: string) => Promise<ScheduledTaskInfo | null>;
  /** A task that does not exist counts as removed. */
  readonly remove: (name: string) => Promise<void>;
}

/** Single operations that the composition root hands to the services that need them. */
export interface AppPorts {
  readonly openVisibleConsole: (request: ConsoleRequest, env: Env) => ConsoleHandle;
  /** The PATH that a newly started program would get. */
  readonly readRegistryPath: (env: Env) => Promise<string>;
  readonly wingetPath: (env: Env) => string | null;
  readonly powershellPath: (env: Env) => string | null;
  /** Ends a left-over tree, only while its id still runs the expected program. */
  readonly killPidTreeIfImage: (
    pid: number,
    image: string,
    env: Env,
  ) => Promise<"gone" | "other_image" | "killed">;
  /** In milliseconds since 1970; null when no process has this id. With the id it makes one unique. */
  readonly processStartedAt: (pid: number, env: Env) => Promise<number | null>;
  readonly createTaskPort: (env: Env) => TaskPort;
}
