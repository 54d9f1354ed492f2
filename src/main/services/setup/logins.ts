/*
 * Runs account logins one at a time and reports their progress as events. `login` turns a profile
 * into a command, and `begin` starts the session and hands its exit to `followUp`, whose hooks
 * refresh the stored login, judge the outcome and free the slot. `loginStep` and `stopLogins`
 * reach the live session through the shared `running`. Once `stopLogins` has been called, this
 * service starts no further login.
 */
import { randomUUID } from "node:crypto";
import type { PlatformPort } from "@app/platform/port";
import type { IpcRequest } from "@app/shared/ipc/channels";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import type { LoginWaitEvent, SetupEvent } from "@app/shared/ipc/events";
import type { LoginItem, SetupCheck } from "@app/shared/ipc/setup";
import type { Profile } from "@app/shared/persisted/files/profiles";
import type { ProviderId } from "@app/shared/runs/run-events";
import { CLI_IDS } from "@app/shared/runs/tool-facts";
import { errorName } from "../../log/error-name.ts";
import { followUp } from "./follow-up.ts";
import type { FollowUpDeps } from "./follow-up.ts";
import { PROVIDER_ITEMS } from "./login-check.ts";
import type { LoginPorts } from "./login-ports.ts";
import { loginRequest, shownRequest } from "./login-request.ts";
import type { LoginRequest } from "./login-request.ts";
import { startLoginSession } from "./login-session.ts";
import type { LoginSession } from "./login-session.ts";

export interface LoginsServiceDeps extends Omit<FollowUpDeps, "emit"> {
  readonly platform: Pick<PlatformPort, "os" | "resolveCli" | "spawn">;
  readonly system: { readonly userProfileDir: () => string };
  readonly emit: (event: SetupEvent | LoginWaitEvent) => void;
  readonly getProfile: (profileId: string) => Promise<Profile | null>;
  readonly providerLogins: LoginPorts["providerLogins"];
  readonly refreshLogin: LoginPorts["refreshLogin"];
  /** Opens the address only when it lies on this host; whether it was opened. */
  readonly openLoginPage: (url: string, host: string) => Promise<boolean>;
  readonly loginHost: (provider: ProviderId) => string | undefined;
}

export type LoginStep = IpcRequest<"setup.loginStep">["action"];

/** Logs accounts in through their tools' own commands, one at a time. */
export interface LoginsService {
  /** The command as the user sees it before. */
  loginPlan(profileId: string): Promise<string>;
  /**
   * Resolves when the tool has been started, not when the user has logged in; the outcome comes
   * later through events.
   */
  login(profileId: string): Promise<{ readonly started: true }>;
  loginStep(item: LoginItem, attempt: string, action: LoginStep, code?: string): Promise<boolean>;
  /** Ends the login and takes no other; answers the items whose tool could not be ended. */
  stopLogins(): Promise<{ readonly failed: readonly LoginItem[] }>;
}

/**
 * `attempt` is a fresh id for each login, which lets a step meant for an earlier login of the same
 * item be told apart.
 */
interface RunningLogin {
  readonly item: LoginItem;
  readonly attempt: string;
  readonly session: LoginSession;
}

export function createLoginsService(deps: LoginsServiceDeps): LoginsService {
  const { platform, system, emit, log } = deps;
  let running: RunningLogin | null = null;
  // Covers the time in which `login` still awaits its profile and `running` is null; without it
  // two quick calls could both start a tool.
  let isStarting = false;
  let isClosed = false;

  async function requestOf(profileId: string): Promise<{
    readonly profile: Profile;
    readonly request: LoginRequest;
  }> {
    const profile = await deps.getProfile(profileId);
    if (!profile) throw new IpcHandlerError("failed", "errors.unknown");
    const exe = platform.resolveCli(CLI_IDS[profile.provider]);
    if (exe === null) throw new IpcHandlerError("unsupported", "setup.fix.login.cli_missing");
    const request = loginRequest(profile, exe, system.userProfileDir());
    if (!request) throw new IpcHandlerError("unsupported", "setup.error.no_login");
    return { profile, request };
  }

  /** How the account itself stands: the item may be fine through another one. */
  async function stateOf(
    { id, provider }: Profile,
    item: LoginItem,
  ): Promise<NonNullable<SetupEvent["profileState"]>> {
    // A failed lookup becomes an empty list, which ends as "check_failed" below, so the judging of
    // a finished login goes on.
    const rows = await deps.providerLogins(provider).catch((error) => {
      log.warn("setup_login_check_failed", { item, profileId: id, name: errorName(error) });
      return [];
    });
    const row = rows.find(({ profileId }) => profileId === id);
    return !row || row.failed ? "check_failed" : row.state;
  }

  function begin(profile: Profile, request: LoginRequest): void {
    const { id: profileId, provider } = profile;
    const item = PROVIDER_ITEMS[provider].login;
    const attempt = randomUUID();
    const about = { kind: "setup", item, attempt, profileId } as const;
    // Sent before the tool is started, so a "failed" event from the catch below always follows a
    // "started" one with the same attempt.
    emit({ ...about, phase: "started" });
    log.info("setup_login", { profileId, provider });
    // Without a known host the session finds no address, and `openPage` answers false.
    const host = deps.loginHost(provider) ?? null;
    let session: LoginSession;
    try {
      session = startLoginSession(
        {
          spawn: (spawned) => platform.spawn(spawned),
          openPage: async (url) => host !== null && deps.openLoginPage(url, host),
          onWaiting: (view) => emit({ kind: "loginWait", item, attempt, ...view }),
          log,
          item,
          host,
          toolsOpenPages: platform.os === "win",
        },
        provider,
        request,
      );
    } catch (error) {
      emit({ ...about, phase: "failed" });
      throw error;
    }
    // No await lies between the session's start and this line, so no step or second login can come
    // in between.
    running = { item, attempt, session };
    // Not awaited, so `login` can answer while the tool is still waiting for the user.
    void followUp(deps, {
      item,
      kind: "login",
      attempt,
      profileId,
      exit: session.exit,
      // An exit code of 0 confirms the login; any other code, or null for a tool that was ended,
      // has it asked anew.
      beforeCheck: (code) => deps.refreshLogin(profile, code),
      judge: async (check) => {
        const profileState = await stateOf(profile, item);
        // The account's real state outranks the session's story: a login that timed out but left
        // the account logged in shows no failure. Otherwise the session's key replaces the check's
        // `fixKey` while its `state` stays, so an item that is "ok" through another account can
        // still carry "setup.fix.login.timeout".
        const failKey = profileState === "logged_in" ? null : session.failKey();
        const judged: SetupCheck = failKey === null ? check : { ...check, fixKey: failKey };
        return { check: judged, profileState };
      },
      // Until this runs, `login` answers busy, even if the tool has already exited.
      release: () => {
        running = null;
      },
    });
  }

  return {
    loginPlan: async (profileId) => shownRequest((await requestOf(profileId)).request),

    async login(profileId) {
      if (running || isStarting) throw new IpcHandlerError("failed", "setup.fix.login.busy");
      isStarting = true;
      try {
        const { profile, request } = await requestOf(profileId);
        // Looked at after the await, because `stopLogins` may have run meanwhile and found nothing
        // in `running` to end.
        if (isClosed) throw new IpcHandlerError("failed", "errors.unknown");
        begin(profile, request);
      } finally {
        isStarting = false;
      }
      return { started: true };
    },

    async loginStep(item, attempt, action, code) {
      // A step for a login that has ended or been replaced must not touch the current one. Cancel
      // still answers true, since what it asks for has already come about.
      if (!running || running.item !== item || running.attempt !== attempt)
        return action === "cancel"; // there is nothing left to cancel
      const { session } = running;
      switch (action) {
        case "reopen":
          return session.reopen();
        case "device":
          return session.device();
        case "code":
          return code !== undefined && session.code(code);
        case "cancel": {
          const gone = await session.cancel();
          log.info("setup_login_cancel", { item, gone });
          return gone;
        }
      }
    },

    async stopLogins() {
      // Set before anything is awaited, so a login still being prepared is turned away even when
      // this returns at once with nothing failed.
      isClosed = true;
      if (!running) return { failed: [] };
      const { item, session } = running;
      // `running` is left alone here; the `release` hook clears it.
      if (await session.cancel()) return { failed: [] };
      log.warn("setup_login_stop_failed", { items: item });
      return { failed: [item] };
    },
  };
}
