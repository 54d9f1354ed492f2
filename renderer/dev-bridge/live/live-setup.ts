/*
 * Acts out installs and logins over time. A request answers at once, and timers later change the
 * checks or the profile and send a `finished` event. Timers are not cancelled; when one fires, it
 * compares its attempt or login with the current one and does nothing if that has moved on.
 * Several items can install side by side, but there is one login at a time.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import type { InstallableItem, LoginItem, SetupCheck, SetupItem } from "@app/shared/ipc/setup";
import type { ProviderId } from "@app/shared/runs/run-events";
import { FAKE_SETUP_CHECKS } from "../answers/setup.ts";
import { FakeBridgeError } from "../fake-bridge-error.ts";
import type { World } from "../world.ts";
import type { Pause } from "./pause.ts";

/** What one command can install; the AI tools come from their makers' pages. */
const PACKAGES: Readonly<Partial<Record<InstallableItem, string>>> = {
  git: "Git.Git",
  node: "OpenJS.NodeJS.LTS",
  python: "Python.Python.3.13",
};

interface Login {
  readonly profileId: string;
  readonly item: LoginItem;
  readonly attempt: string;
}

/** Installs that end well after a while, and logins whose user is quick in the browser. */
export function liveSetup(world: World, pause: Pause): Partial<Handlers<"setup">> {
  const { seed, profiles, emit, emitSoon, freshId } = world;
  // `pass` puts a new list here, so the seed's own list stays unchanged.
  let checks = seed.checks ?? FAKE_SETUP_CHECKS;
  const installs = new Map<InstallableItem, string>();
  let login: Login | undefined;

  // An item that is not in the list counts as fine and not blocking.
  const checkOf = (item: SetupItem): SetupCheck =>
    checks.find((check) => check.item === item) ?? { item, state: "ok", blocking: false };

  // Marks an item as ok and drops the fix and the action offered for it. An item missing from the
  // list is not added.
  function pass(item: SetupItem): void {
    const { fixKey: _fixKey, action: _action, ...check } = checkOf(item);
    checks = checks.map((other) => (other.item === item ? { ...check, state: "ok" } : other));
  }

  function endInstall(item: InstallableItem, attempt: string): void {
    // Ends an install once: after that the attempt is no longer the current one, and a later timer
    // stops here.
    if (installs.get(item) !== attempt) return;
    installs.delete(item);
    emit({ kind: "setup", item, phase: "finished", attempt, check: checkOf(item) });
  }

  function endLogin(ended: Login, loggedIn: boolean): void {
    // Compares the object itself and not its attempt, because a switch to a device code keeps the
    // attempt but makes a new object.
    if (login !== ended) return;
    login = undefined;
    const { item, attempt, profileId } = ended;
    const profile = profiles.get(profileId);
    if (profile && loggedIn) {
      profiles.set(profileId, {
        ...profile,
        loginState: "logged_in",
        email: profile.email ?? "linh.bepmay@mail.example",
      });
      pass(item);
    }
    // Sent after `pass`, so a successful login carries the new check. A cancelled one carries the
    // old.
    emit({
      kind: "setup",
      item,
      phase: "finished",
      attempt,
      check: checkOf(item),
      profileId,
      profileState: loggedIn ? "logged_in" : "logged_out",
    });
    emit({ kind: "logins" });
  }

  /** The page opens, and some time later the user has signed in there. */
  async function waitForUser(waiting: Login, provider: ProviderId, device = false): Promise<void> {
    await pause(1_500);
    if (login !== waiting) return;
    emit({
      kind: "loginWait",
      item: waiting.item,
      attempt: waiting.attempt,
      codeBox: provider === "claude",
      ...(device && { deviceCode: "BEPM-1042" }),
    });
    // Together with the first pause this makes 13,500 ms from the start to being signed in, unless
    // a code or a cancel ends the login sooner.
    await pause(12_000);
    endLogin(waiting, true);
  }

  return {
    "setup.check": () => ({ checks }),
    "setup.checkItem": ({ item }) => ({ check: checkOf(item) }),
    "setup.installPlan"({ item }) {
      const name = PACKAGES[item];
      return name === undefined
        ? { method: "download_page", display: `https://tools.example/${item}` }
        : { method: "command", display: `winget install --id ${name} -e` };
    },
    "setup.install"({ item }) {
      const running = installs.get(item);
      // Asking again during an install joins the running attempt and starts no second timer.
      if (running !== undefined) return { started: true, attempt: running };
      const attempt = freshId("install-");
      installs.set(item, attempt);
      emitSoon({ kind: "setup", item, phase: "started", attempt });
      // A page is all that opens; the user installs from there, and a later check finds it.
      if (PACKAGES[item] === undefined) void pause(300).then(() => endInstall(item, attempt));
      void pause(6_000).then(() => {
        // A page item has ended its attempt after 300 ms, so it passes here without that test, and
        // the next call does nothing for it. A command passes only if its attempt was not
        // cancelled.
        if (PACKAGES[item] === undefined || installs.get(item) === attempt) pass(item);
        endInstall(item, attempt);
      });
      return { started: true, attempt };
    },
    "setup.cancel"({ item }) {
      const attempt = installs.get(item);
      if (attempt === undefined) return { result: "not_running" };
      // The install stays current until this pause is over, then finishes with its check as it
      // stands. The long timer afterwards finds the attempt gone.
      void pause(300).then(() => endInstall(item, attempt));
      return { result: "killed" };
    },
    "setup.login"({ profileId }) {
      const provider = profiles.get(profileId)?.provider;
      if (!provider) throw new FakeBridgeError("failed", "errors.unknown");
      // Holds across all profiles: a login for another account is refused as well.
      if (login) throw new FakeBridgeError("failed", "setup.fix.login.busy");
      // The login needs the provider's command line tool, so its check has to be ok first.
      if (checkOf(`cli_${provider}`).state !== "ok")
        throw new FakeBridgeError("unsupported", "setup.fix.login.cli_missing");
      login = { profileId, item: `login_${provider}`, attempt: freshId("login-") };
      const { item, attempt } = login;
      emitSoon({ kind: "setup", item, phase: "started", attempt, profileId });
      void waitForUser(login, provider);
      return { started: true };
    },
    "setup.loginStep"({ attempt, action }) {
      const current = login;
      // The attempt is over or unknown. A cancel has then got what it wanted, while other actions
      // came too late.
      if (current?.attempt !== attempt) return { done: action === "cancel" };
      if (action === "cancel") void pause(300).then(() => endLogin(current, false));
      if (action === "code") void pause(1_000).then(() => endLogin(current, true));
      if (action === "device") {
        // The copy makes the first `waitForUser` and its timer outdated, so they cannot end the
        // login early. The wait starts again, now with a device code.
        login = { ...current };
        void waitForUser(login, "codex", true);
      }
      return { done: true };
    },
  };
}
