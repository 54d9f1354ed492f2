import type { PlatformPort } from "@app/platform/port";
import { within } from "@app/shared/time-limit";
import { findDeviceCode, findLoginUrl } from "./login-output.ts";
import type { LoginMode, LoginRequest } from "./login-request.ts";

export const LOGIN_LIMITS = {
  urlWaitMs: 15_000,
  browserMs: 300_000,
  codeMs: 900_000,
  scanMs: 250,
  killWaitMs: 5_000,
} as const;
export type LoginLimits = Readonly<Record<keyof typeof LOGIN_LIMITS, number>>;

const OUTPUT_MAX = 32_768;

export interface AttemptPorts {
  readonly spawn: PlatformPort["spawn"];
  /** The host of the provider's sign-in page; without one, no address is ever found. */
  readonly host: string | null;
  readonly limits: LoginLimits;
  warn(event: string, error: unknown): void;
  /** Whether the session still waits for what this run prints. */
  isHeard(attempt: LoginAttempt): boolean;
  /** The tool has named its sign-in page, and the code to enter there where it has one. */
  onUrl(attempt: LoginAttempt, deviceCode: string | null): void;
  /** It takes too long: the run is being ended. */
  onGivenUp(failKey: string): void;
  onEnd(attempt: LoginAttempt, code: number | null): void;
}

/** One run of a tool's login command. */
export interface LoginAttempt {
  readonly mode: LoginMode;
  /** The exit code; null when the tool never started. */
  readonly ended: Promise<number | null>;
  hasEnded(): boolean;
  /** The sign-in page, once the tool has named it. */
  url(): string | null;
  write(text: string): void;
  isStopping(): boolean;
  /** Ends the tool with all it has started; whether it is gone in time. */
  stop(): Promise<boolean>;
}

export function startLoginAttempt(
  ports: AttemptPorts,
  { exe, args, cwd, env }: LoginRequest,
  mode: LoginMode,
): LoginAttempt {
  const { host, limits, warn } = ports;
  const child = ports.spawn({
    exe,
    args: [...args, ...mode.args],
    cwd,
    env,
    keepStdinOpen: true,
  });
  const ended = child.ended.catch((error: unknown) => {
    warn("setup_login_spawn_failed", error);
    return null;
  });
  let hasEnded = false;
  let url: string | null = null;
  let output = "";
  let stopping: Promise<boolean> | null = null;

  /** Reads what the tool prints until it has named its sign-in page. */
  function scan(): void {
    if (url !== null || host === null || !ports.isHeard(attempt)) return;
    const errors = child.stderr();
    const text = `${output}\n${errors.slice(0, errors.lastIndexOf("\n") + 1)}`;
    const found = findLoginUrl(text, host);
    const deviceCode = mode.deviceCode ? findDeviceCode(text) : null;
    if (found === null || (mode.deviceCode && deviceCode === null)) return;
    url = found;
    ports.onUrl(attempt, deviceCode);
  }

  async function read(): Promise<void> {
    for await (const line of child.lines) {
      if (output.length < OUTPUT_MAX) output += `${line}\n`;
      scan();
    }
  }

  async function end(): Promise<boolean> {
    await child.killTree();
    await ended;
    return true;
  }

  function stop(): Promise<boolean> {
    stopping ??= within(end(), limits.killWaitMs, () => false)
      .catch((error) => {
        warn("setup_login_kill_failed", error);
        return false;
      })
      .finally(() => {
        stopping = null;
      });
    return stopping;
  }

  function giveUp(failKey: string): void {
    ports.onGivenUp(failKey);
    void stop();
  }

  const attempt: LoginAttempt = {
    mode,
    ended,
    hasEnded: () => hasEnded,
    url: () => url,
    write: (text) => child.write(text),
    isStopping: () => stopping !== null,
    stop,
  };
  const timers = [
    setInterval(scan, limits.scanMs),
    setTimeout(() => {
      if (url === null) giveUp("setup.fix.login.no_url");
    }, limits.urlWaitMs),
    setTimeout(() => giveUp("setup.fix.login.timeout"), limits[mode.limit]),
  ];
  for (const timer of timers) timer.unref();
  void ended.then((code) => {
    for (const timer of timers) clearTimeout(timer);
    hasEnded = true;
    ports.onEnd(attempt, code);
  });
  read().catch((error) => warn("setup_login_read_failed", error));
  return attempt;
}
