import type { PlatformPort } from "@app/platform/port";
import type { LoginWaitEvent } from "@app/shared/ipc/events";
import type { LoginItem } from "@app/shared/ipc/setup";
import type { EventLog } from "@app/shared/log";
import type { ProviderId } from "@app/shared/runs/run-events";
import { errorName } from "../../log/error-name.ts";
import { LOGIN_LIMITS, startLoginAttempt } from "./login-attempt.ts";
import type { AttemptPorts, LoginAttempt, LoginLimits } from "./login-attempt.ts";
import { loginModes } from "./login-request.ts";
import type { LoginMode, LoginRequest } from "./login-request.ts";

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

const NOTHING_YET: LoginView = { codeBox: false };

export function startLoginSession(
  ports: LoginSessionPorts,
  provider: ProviderId,
  request: LoginRequest,
): LoginSession {
  const { log, item, host } = ports;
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

  const attemptPorts: AttemptPorts = {
    spawn: ports.spawn,
    host,
    limits: { ...LOGIN_LIMITS, ...ports.limits },
    warn,
    isHeard: (attempt) => attempt === current && !state.isOver && !state.isSwitching,
    onUrl(attempt, deviceCode) {
      const { codeBox, deviceCode: device, opensBrowser } = attempt.mode;
      log.info("setup_login_url", { item, host, device });
      show({ codeBox, ...(deviceCode !== null && { deviceCode }) });
      if (!opensBrowser || !ports.toolsOpenPages) void open(attempt);
    },
    onGivenUp(failKey) {
      state.failKey ??= failKey;
    },
    onEnd(attempt, code) {
      if (attempt !== current || state.isSwitching || state.isOver) return;
      finish(attempt, code);
    },
  };
  const start = (mode: LoginMode): LoginAttempt => startLoginAttempt(attemptPorts, request, mode);

  function finish(attempt: LoginAttempt, code: number | null): void {
    if (attempt.url() === null && !state.isCancelled) state.failKey ??= "setup.fix.login.no_url";
    end(code);
  }

  async function open(attempt: LoginAttempt): Promise<boolean> {
    const url = attempt.url();
    if (url === null || state.isOver) return false;
    const opened = await ports.openPage(url).catch((error) => {
      warn("setup_login_open_failed", error);
      return false;
    });
    if (!opened && !state.isOver && attempt === current) show({ ...state.view, url });
    return opened;
  }

  async function switchTo(mode: LoginMode): Promise<boolean> {
    const old = current;
    state.isSwitching = true;
    const gone = await old.stop();
    state.isSwitching = false;
    if (!gone || state.isCancelled) {
      if (old.hasEnded()) finish(old, await old.ended);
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

  let current: LoginAttempt = start(firstMode);

  return {
    exit,
    failKey: () => state.failKey,
    view: () => state.view,
    reopen: () => open(current),

    code(text) {
      const mayType = state.view.codeBox && !state.codeSent && !state.isOver;
      if (!mayType || current.hasEnded()) return false;
      current.write(`${text}\n`);
      state.codeSent = true;
      log.info("setup_login_code", { item });
      return true;
    },

    async cancel() {
      state.isCancelled = true;
      return state.isOver || current.stop();
    },

    async device() {
      const { isOver, isCancelled, hasSwitched } = state;
      if (!secondMode || isOver || isCancelled || hasSwitched || current.isStopping()) return false;
      state.hasSwitched = true;
      return switchTo(secondMode);
    },
  };
}
