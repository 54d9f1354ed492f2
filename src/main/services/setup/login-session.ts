import type { PlatformPort, SpawnHandle } from "@app/platform/port";
import type { LoginWaitEvent } from "@app/shared/ipc/events";
import type { LoginItem } from "@app/shared/ipc/setup";
import type { EventLog } from "@app/shared/log";
import type { ProviderId } from "@app/shared/runs/run-events";
import { within } from "@app/shared/time-limit";
import { errorName } from "../../log/error-name.ts";
import { findDeviceCode, findLoginUrl } from "./login-output.ts";
import { loginModes } from "./login-request.ts";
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

/** What the page is told while a login waits; an address only when the user has to open it. */
export type LoginView = Pick<LoginWaitEvent, "codeBox" | "deviceCode" | "url">;

export interface LoginSessionPorts {
  readonly spawn: PlatformPort["spawn"];
  /** Answers whether the page was opened. */
  readonly openPage: (url: string) => Promise<boolean>;
  readonly onWaiting: (view: LoginView) => void;
  readonly log: EventLog;
  readonly item: LoginItem;
  /** Whether a tool could open a page itself: a hidden process has no screen on every system. */
  readonly toolsOpenPages: boolean;
  /** The host of the provider's sign-in page; without one, no address is ever found. */
  readonly host: string | null;
  readonly limits?: Partial<LoginLimits>;
}

/** One login of one account, from the tool's start to its end. */
export interface LoginSession {
  /** The tool's exit code; null when it was ended or never started. Settled once. */
  readonly exit: Promise<number | null>;
  /** Why the login failed, where that is known. */
  failKey(): string | null;
  view(): LoginView;
  /** Opens the sign-in page once more. */
  reopen(): Promise<boolean>;
  /** Hands the tool the code of the sign-in page; one code a session. */
  code(text: string): boolean;
  /** Ends the tool; whether it is gone. */
  cancel(): Promise<boolean>;
  /** Starts over with a code to enter on another device; only some tools can. */
  device(): Promise<boolean>;
}

/** One run of the tool. */
interface Attempt {
  readonly mode: LoginMode;
  readonly child: SpawnHandle;
  readonly ended: Promise<number | null>;
  hasEnded: boolean;
  url: string | null;
  stopping: Promise<boolean> | null;
}

const NOTHING_YET: LoginView = { codeBox: false };

export function startLoginSession(
  ports: LoginSessionPorts,
  provider: ProviderId,
  request: LoginRequest,
): LoginSession {
  const { log, item, host } = ports;
  const limits: LoginLimits = { ...LOGIN_LIMITS, ...ports.limits };
  const [firstMode, secondMode] = loginModes[provider];
  const state = {
    view: NOTHING_YET,
    failKey: null as string | null,
    isOver: false,
    isCancelled: false,
    isSwitching: false,
    hasSwitched: false,
    codeSent: false,
  };
  let settle: (code: number | null) => void = () => {};
  const exit = new Promise<number | null>((resolve) => (settle = resolve));
  const end = (code: number | null): void => {
    state.isOver = true;
    settle(code);
  };
  const show = (view: LoginView): void => {
    state.view = view;
    ports.onWaiting(view);
  };
  const warn = (event: string, error: unknown): void =>
    log.warn(event, { item, name: errorName(error) });

  function start(mode: LoginMode): Attempt {
    const { exe, args, cwd, env } = request;
    const spawned = { exe, args: [...args, ...mode.args], cwd, env, keepStdinOpen: true };
    const child = ports.spawn(spawned);
    const ended = child.ended.catch((error: unknown) => {
      warn("setup_login_spawn_failed", error);
      return null;
    });
    const attempt: Attempt = { mode, child, ended, hasEnded: false, url: null, stopping: null };
    const giveUp = (failKey: string) => (): void => {
      state.failKey ??= failKey;
      void stop(attempt);
    };
    const scan = watchOutput(attempt);
    const scanning = setInterval(scan, limits.scanMs);
    const noUrl = setTimeout(() => {
      if (attempt.url === null) giveUp("setup.fix.login.no_url")();
    }, limits.urlWaitMs);
    const tooLong = setTimeout(giveUp("setup.fix.login.timeout"), limits[mode.limit]);
    for (const timer of [scanning, noUrl, tooLong]) timer.unref();
    void ended.then((code) => {
      for (const timer of [scanning, noUrl, tooLong]) clearTimeout(timer);
      attempt.hasEnded = true;
      if (attempt !== current || state.isSwitching || state.isOver) return;
      finish(attempt, code);
    });
    return attempt;
  }

  function finish({ url }: Attempt, code: number | null): void {
    if (url === null && !state.isCancelled) state.failKey ??= "setup.fix.login.no_url";
    end(code);
  }

  /** Reads what the tool prints until it has named its sign-in page. */
  function watchOutput(attempt: Attempt): () => void {
    const { mode, child } = attempt;
    let output = "";
    const scan = (): void => {
      const isWaiting = attempt === current && attempt.url === null && !state.isOver;
      if (!isWaiting || state.isSwitching || host === null) return;
      const errors = child.stderr();
      const text = `${output}\n${errors.slice(0, errors.lastIndexOf("\n") + 1)}`;
      const url = findLoginUrl(text, host);
      const deviceCode = mode.deviceCode ? findDeviceCode(text) : null;
      if (url === null || (mode.deviceCode && deviceCode === null)) return;
      attempt.url = url;
      log.info("setup_login_url", { item, host, device: mode.deviceCode });
      show({ codeBox: mode.codeBox, ...(deviceCode !== null && { deviceCode }) });
      if (!mode.opensBrowser || !ports.toolsOpenPages) void open(attempt);
    };
    const read = async (): Promise<void> => {
      for await (const line of child.lines) {
        if (output.length < OUTPUT_MAX) output += `${line}\n`;
        scan();
      }
    };
    read().catch((error) => warn("setup_login_read_failed", error));
    return scan;
  }

  async function open(attempt: Attempt): Promise<boolean> {
    const { url } = attempt;
    if (url === null || state.isOver) return false;
    const opened = await ports.openPage(url).catch((error) => {
      warn("setup_login_open_failed", error);
      return false;
    });
    if (!opened && !state.isOver && attempt === current) show({ ...state.view, url });
    return opened;
  }

  /** Ends the tool with all it has started; whether it is gone in time. */
  function stop(attempt: Attempt): Promise<boolean> {
    const ending = async (): Promise<boolean> => {
      await attempt.child.killTree();
      await attempt.ended;
      return true;
    };
    attempt.stopping ??= within(ending(), limits.killWaitMs, () => false)
      .catch((error) => {
        warn("setup_login_kill_failed", error);
        return false;
      })
      .finally(() => {
        attempt.stopping = null;
      });
    return attempt.stopping;
  }

  async function switchTo(mode: LoginMode): Promise<boolean> {
    const old = current;
    state.isSwitching = true;
    const gone = await stop(old);
    state.isSwitching = false;
    if (!gone || state.isCancelled) {
      if (old.hasEnded) finish(old, await old.ended);
      return false;
    }
    Object.assign(state, { view: NOTHING_YET, failKey: null });
    try {
      current = start(mode);
    } catch (error) {
      warn("setup_login_spawn_failed", error);
      state.failKey = "setup.fix.login.no_url";
      end(null);
      return false;
    }
    log.info("setup_login_device", { item });
    return true;
  }

  let current: Attempt = start(firstMode);

  return {
    exit,
    failKey: () => state.failKey,
    view: () => state.view,
    reopen: () => open(current),

    code(text) {
      const mayType = state.view.codeBox && !state.codeSent && !state.isOver;
      if (!mayType || current.hasEnded) return false;
      current.child.write(`${text}\n`);
      state.codeSent = true;
      log.info("setup_login_code", { item });
      return true;
    },

    async cancel() {
      state.isCancelled = true;
      return state.isOver || stop(current);
    },

    async device() {
      const { isOver, isCancelled, hasSwitched } = state;
      if (!secondMode || isOver || isCancelled || hasSwitched || current.stopping) return false;
      state.hasSwitched = true;
      return switchTo(secondMode);
    },
  };
}
