import { setImmediate as nextTurn } from "node:timers/promises";
import type { EventLog } from "@app/shared/log";
import type { Profile } from "@app/shared/persisted/files/profiles";
import type { Adapter, AuthStatus } from "@app/shared/runs/adapter";
import type { ProviderId } from "@app/shared/runs/run-events";
import { within } from "@app/shared/time-limit";
import { errorName } from "../../log/error-name.ts";
import { decideBlocked, grouped, sameMap } from "./duplicate-accounts.ts";
import type { BlockMap } from "./duplicate-accounts.ts";
import { emailFromAgyLog, emailFromCodexAuth, readable } from "./login-email.ts";

/** How one login check ended. */
export interface LoginEntry {
  readonly state: AuthStatus["state"];
  readonly at: number;
  readonly email?: string;
  /** Why the check failed. */
  readonly error?: unknown;
}

/**
 * What is known of every account's login, so that nobody has to start a tool to ask. Addresses live
 * only here: they reach no file and no log.
 */
export interface Logins {
  /** Never starts a check. */
  peek(profile: Profile): LoginEntry | null;
  /** Answers at once, and checks in the background what is missing or stale. */
  get(profile: Profile): LoginEntry | null;
  /** Waits only for an account's first check. */
  ready(profile: Profile): Promise<LoginEntry>;
  /** The login as it is after this call. */
  refresh(profile: Profile): Promise<LoginEntry>;
  /** Waits for a new check unless the last one is fresh. */
  ensureFresh(profile: Profile): Promise<LoginEntry>;
  forget(profileId: string): void;
  /** A run was refused for its login: the account counts as logged out until it has proved otherwise. */
  markLogin(profileId: string): void;
  /** The serial of the account's mark, 0 without one. */
  markOf(profileId: string): number;
  /** Takes away the mark that was seen, not a newer one. */
  clearMark(profileId: string, seen: number): boolean;
  /** After a login that went well: whether the account is logged in now. */
  confirmLogin(profile: Profile): Promise<boolean>;
  /** Waits until every account has had its first check; never fails. */
  settle(profiles: readonly Profile[]): Promise<void>;
  /** Which of these are duplicates, by what is known now. */
  blocked(profiles: readonly Profile[]): BlockMap;
}

export interface LoginsDeps {
  readonly adapters: Readonly<Record<ProviderId, Pick<Adapter, "authStatus">>>;
  readonly log: EventLog;
  /** Something that a screen shows has changed. */
  readonly emit: () => void;
  readonly now?: () => number;
  readonly staleMs?: number;
  /** The longest that anybody waits for a check. */
  readonly settleMaxMs?: number;
  readonly profiles: () => Promise<readonly Profile[]>;
  /** Keeps the duplicates and tells whether that changed anything. */
  readonly applyBlocked: (map: BlockMap) => Promise<boolean>;
  readonly readCodexAuth: (profile: Profile) => Promise<string | null>;
  readonly readAgyLog: (profile: Profile) => Promise<string | null>;
}

/** A check with what it says about the account's address: null forgets it, nothing keeps it. */
interface Checked {
  readonly entry: LoginEntry;
  readonly seen?: string | null;
}

export function createLogins(deps: LoginsDeps): Logins {
  const { adapters, log, emit, now = Date.now, staleMs = 60_000, settleMaxMs = 45_000 } = deps;
  const known = new Map<string, LoginEntry>();
  const marks = new Map<string, number>();
  const checks = new Map<string, Promise<LoginEntry>>();
  const queued = new Map<string, Promise<LoginEntry>>();
  const emails = new Map<string, string>();
  let lastMark = 0;

  const unknown = (error?: unknown): LoginEntry => ({
    state: "unknown",
    at: now(),
    ...(error !== undefined && { error }),
  });
  const capped = (what: "check" | "refresh", { id, provider }: Profile): LoginEntry => {
    log.warn(`logins_${what}_capped`, { profileId: id, provider });
    return unknown(new LoginCheckCapped(`login ${what} capped`));
  };

  const shown = (id: string, entry: LoginEntry): LoginEntry =>
    marks.has(id) && entry.state !== "logged_out" ? { ...entry, state: "logged_out" } : entry;
  const peek = (id: string): LoginEntry | null => {
    const entry = known.get(id);
    return entry ? shown(id, entry) : null;
  };
  const isStale = ({ at }: LoginEntry): boolean => now() - at >= staleMs;

  /** Does something that may change how an account is shown, and says so when it did. */
  function telling<T>(id: string, change: () => T): T {
    const before = peek(id);
    const answer = change();
    const after = peek(id);
    if (before && (before.state !== after?.state || before.email !== after.email)) emit();
    return answer;
  }

  async function ask(profile: Profile): Promise<Checked> {
    try {
      const status = await adapters[profile.provider].authStatus(profile);
      const email = readable(status.email) ?? (await emailInFiles(deps, profile, status));
      const entry = { state: status.state, at: now(), ...(email !== null && { email }) };
      return { entry, ...learnt(profile, status, email) };
    } catch (error) {
      return { entry: unknown(error) };
    }
  }

  function check(profile: Profile): Promise<LoginEntry> {
    const { id, provider, mode } = profile;
    if (mode === "apiKey") return Promise.resolve(unknown());
    const running = checks.get(id);
    if (running) return running;
    const startedAt = now();
    const late = (): Checked => ({ entry: capped("check", profile) });
    const flight = within(ask(profile), settleMaxMs, late).then(({ entry, seen }) => {
      if (checks.get(id) !== flight) return entry; // forgotten meanwhile
      checks.delete(id);
      if (seen === null) emails.delete(id);
      else if (seen !== undefined) emails.set(id, seen);
      telling(id, () => known.set(id, entry));
      const { state } = shown(id, entry);
      log.info("logins_checked", { profileId: id, provider, state, ms: entry.at - startedAt });
      if (grouped(profile)) duplicates.recompute();
      return entry;
    });
    checks.set(id, flight);
    return flight;
  }

  /** A check that begins after this call: one that runs already may have seen the old state. */
  function checkAnew(profile: Profile): Promise<LoginEntry> {
    const { id } = profile;
    const waiting = queued.get(id);
    if (waiting) return waiting;
    const running = checks.get(id);
    if (!running) return check(profile);
    const next = running.then(() => {
      if (queued.get(id) !== next) return unknown(); // forgotten meanwhile
      queued.delete(id);
      return check(profile);
    });
    queued.set(id, next);
    return next;
  }

  const refresh = (profile: Profile): Promise<LoginEntry> =>
    within(checkAnew(profile), settleMaxMs, () => capped("refresh", profile));
  const checkShown = async (profile: Profile): Promise<LoginEntry> =>
    shown(profile.id, await check(profile));

  const duplicates = keepDuplicates(deps, emails);

  const logins: Logins = {
    peek: ({ id }) => peek(id),

    get(profile) {
      const entry = peek(profile.id);
      if (!entry || isStale(entry)) void check(profile);
      return entry;
    },

    ready: async (profile) => logins.get(profile) ?? checkShown(profile),

    refresh: async (profile) => shown(profile.id, await refresh(profile)),

    async ensureFresh(profile) {
      const entry = peek(profile.id);
      return entry && !isStale(entry) ? entry : checkShown(profile);
    },

    forget(id) {
      for (const map of [known, checks, queued, emails, marks]) map.delete(id);
      duplicates.recompute();
    },

    markLogin: (id) => void telling(id, () => marks.set(id, ++lastMark)),
    markOf: (id) => marks.get(id) ?? 0,
    clearMark: (id, seen) => marks.get(id) === seen && telling(id, () => marks.delete(id)),

    async confirmLogin(profile) {
      const { id } = profile;
      const mark = marks.get(id);
      const { state, error } = await refresh(profile);
      if (mark === undefined) return state === "logged_in" && !marks.has(id);
      return state === "logged_in" && error === undefined && logins.clearMark(id, mark);
    },

    async settle(profiles) {
      const missing = profiles.filter(({ id, mode }) => mode !== "apiKey" && !known.has(id));
      const all = Promise.all(missing.map(check)).then(() => {});
      await within(all, settleMaxMs, () => {
        const count = missing.filter(({ id }) => !known.has(id)).length;
        log.warn("logins_settle_capped", { count });
      });
    },

    blocked: (profiles) => decideBlocked(profiles, emails),
  };
  return logins;
}

class LoginCheckCapped extends Error {
  override readonly name = "LoginCheckCapped";
}

const isChatGpt = (mode: string | undefined): boolean => /chatgpt/i.test(mode ?? "");

/** Some tools tell the address only in their own files. */
async function emailInFiles(
  { readCodexAuth, readAgyLog }: LoginsDeps,
  profile: Profile,
  { state, mode }: AuthStatus,
): Promise<string | null> {
  if (state !== "logged_in") return null;
  const read = async (file: LoginsDeps["readAgyLog"]) =>
    (await file(profile).catch(() => null)) ?? "";
  if (profile.provider === "codex" && isChatGpt(mode))
    return emailFromCodexAuth(await read(readCodexAuth));
  return profile.provider === "antigravity" ? emailFromAgyLog(await read(readAgyLog)) : null;
}

/** Only a clear answer changes which address an account is known by. */
function learnt(
  { provider }: Profile,
  { state, mode }: AuthStatus,
  email: string | null,
): Pick<Checked, "seen"> {
  if (state === "logged_out") return { seen: null };
  if (state !== "logged_in") return {};
  if (email !== null) return { seen: email };
  const onKey = provider === "codex" && mode !== undefined && !isChatGpt(mode);
  return onKey ? { seen: null } : {};
}

/** Keeps the accounts' list up to date about duplicates, one step after another. */
function keepDuplicates(
  { log, emit, profiles, applyBlocked }: LoginsDeps,
  emails: ReadonlyMap<string, string>,
) {
  let chain = Promise.resolve();
  let decided: BlockMap = {};
  let applied: BlockMap | null = null;

  async function step(): Promise<void> {
    const map = decideBlocked(await profiles(), emails);
    let stored = false;
    if (!applied || !sameMap(map, applied)) {
      stored = await applyBlocked(map);
      applied = map;
    }
    const before = decided;
    decided = map;
    for (const [profileId, by] of Object.entries(map))
      if (before[profileId] !== by) log.info("profiles.blocked", { profileId, by });
    for (const profileId of Object.keys(before))
      if (!Object.hasOwn(map, profileId)) log.info("profiles.unblocked", { profileId });
    if (stored || !sameMap(before, map)) emit();
  }

  return {
    recompute(): void {
      chain = chain
        .then(() => nextTurn())
        .then(step)
        .catch((error) => log.warn("logins_blocked_failed", { name: errorName(error) }));
    },
  };
}
