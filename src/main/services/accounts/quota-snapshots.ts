/*
 * Keeps the latest usage figures of each account in one JSON file, with a copy in memory. Figures
 * are either handed in, from run events, a Codex log or windows a caller already has, or fetched
 * by asking the provider's tool behind a time limit. Both ways end in the same merge, which runs
 * in a queue keyed by the file, so each change starts from the result of the one before it. A
 * change goes to disk first, then into memory, and is announced last. What the page sees is worked
 * out from the stored figures and the clock at each request.
 */
import { isDeepStrictEqual } from "node:util";
import type { UsageView } from "@app/shared/ipc/accounts";
import type { EventLog } from "@app/shared/log";
import { QUOTA_STATE } from "@app/shared/persisted/files/quota-state";
import type { QuotaStateFile, StoredWindow } from "@app/shared/persisted/files/quota-state";
import type { Profile } from "@app/shared/persisted/files/profiles";
import type { ProviderId, QuotaRead, RunEvent } from "@app/shared/runs/run-events";
import { errorName } from "../../log/error-name.ts";
import { writeJsonAtomic } from "../../headless/files/atomic-write.ts";
import { serialized } from "../../headless/files/serialized.ts";
import { readClaudeUsageOutput } from "./claude-usage.ts";
import { codexRpcWindows, readCodexRolloutWindows } from "./codex-usage.ts";
import { quotaFileReader } from "./quota-file.ts";
import { agyWindows, windowView } from "./usage-windows.ts";
import type { UsageWindows } from "./usage-windows.ts";

/**
 * The last known usage of every account. Recording and reading never reject: nothing about usage may
 * stop a run.
 */
export interface QuotaSnapshots {
  /**
   * Events of a type other than "quota" are ignored, so a caller can pass on whatever a run emits.
   */
  recordClaude(profileId: string, event: RunEvent): Promise<void>;
  /** Takes what a finished Codex run wrote into its thread's log. */
  readCodexRollout(profileId: string, codexHome: string, threadId: string): Promise<void>;
  recordCodex(profileId: string, windows: UsageWindows): Promise<void>;
  /**
   * Does nothing for an account of another provider; otherwise it is the same limited read as
   * refresh.
   */
  refreshAntigravity(profile: Profile): Promise<void>;
  /** Asks the account's tool, at most once every five minutes. */
  refresh(profile: Profile): Promise<void>;
  /** By profile id; an account without figures has none. */
  views(): Promise<Readonly<Record<string, UsageView>>>;
  forget(profileId: string): Promise<void>;
}

type Reader = (profile: Profile) => Promise<string | null>;

export interface QuotaSnapshotsDeps {
  readonly file: string;
  readonly log: EventLog;
  readonly onChange: () => void;
  /** What each tool prints about the account's usage; null when it can't tell. */
  readonly runUsage: Reader;
  readonly runClaudeUsage: Reader;
  readonly runCodexRateLimits: Reader;
  /**
   * The version decides whether Claude may be asked: a version that proved costly is not asked
   * again.
   */
  readonly claudeVersion: () => Promise<string | null>;
  readonly now?: () => number;
}

const READ_EVERY_MS = 300_000;

const SOURCES = { claude: "claude", codex: "codex", antigravity: "agy" } as const;

export function createQuotaSnapshots(deps: QuotaSnapshotsDeps): QuotaSnapshots {
  const { file, log, onChange, now = Date.now } = deps;
  const readStored = quotaFileReader<QuotaStateFile>(file, {
    schema: QUOTA_STATE.versions[0].schema,
    log,
    now,
    aside: "bad",
    moveFailed: "quota_move_failed",
  });
  let loaded: QuotaStateFile | null = null;

  // The first task loads the file and later ones work on the copy in memory. If loading fails,
  // loaded stays null and the next task tries again.
  const inQueue = <T>(task: (state: QuotaStateFile) => T | Promise<T>): Promise<T> =>
    serialized(file, async () => {
      loaded ??= (await readStored()) ?? QUOTA_STATE.empty;
      return task(loaded);
    });

  /** A change that answers null leaves everything as it is. */
  const change = (step: (state: QuotaStateFile) => QuotaStateFile | null): Promise<void> =>
    inQueue(async (state) => {
      const next = step(state);
      if (!next) return;
      // Writing comes before the assignment: if it fails, memory still matches the last state that
      // was stored, and nobody is told of a change.
      await writeJsonAtomic(file, next);
      loaded = next;
      onChange();
    });

  const record = (
    profileId: string,
    provider: ProviderId,
    { fiveHour, weekly }: UsageWindows,
  ): Promise<void> =>
    change((state) => {
      // A window missing from the new reading keeps its old figures: a reading with only weekly
      // leaves the stored fiveHour in place.
      const old = state.profiles[profileId];
      const windows = {
        fiveHour: fiveHour ?? old?.fiveHour,
        weekly: weekly ?? old?.weekly,
      };
      const source = SOURCES[provider];
      // An unknown window is left out instead of being set to undefined. The strict comparison
      // below tells a missing key from an undefined one, and an entry loaded from JSON has no
      // undefined keys.
      const entry = {
        ...(windows.fiveHour && { fiveHour: windows.fiveHour }),
        ...(windows.weekly && { weekly: windows.weekly }),
        at: new Date(now()).toISOString(),
        source,
      };
      log.info("quota_recorded", {
        profileId,
        provider,
        source,
        fiveHourUsedPct: windows.fiveHour?.usedPct ?? null,
        weeklyUsedPct: windows.weekly?.usedPct ?? null,
      });
      // The time tells when the figures last changed, not when they were last heard.
      if (old && isDeepStrictEqual({ ...old, at: entry.at }, entry)) return null;
      return { ...state, profiles: { ...state.profiles, [profileId]: entry } };
    });

  // Turns a failed task into a warning with only the error's name, so the promise handed to the
  // caller still resolves.
  async function guarded(
    profileId: string,
    provider: ProviderId,
    task: () => Promise<void>,
  ): Promise<void> {
    try {
      await task();
    } catch (error) {
      const what = SOURCES[provider];
      log.warn("quota_read_failed", { profileId, what, name: errorName(error) });
    }
  }

  // An entry outlives its read: flight goes back to null when the read ends, while startedAt stays
  // to hold off the next one.
  const reads = new Map<string, { readonly startedAt: number; flight: Promise<void> | null }>();

  /** One read at a time and one every five minutes, also when it fails: each starts a tool. */
  function limited(key: string, read: () => Promise<void>): Promise<void> {
    const last = reads.get(key);
    // Whoever asks during a read waits for that same read instead of starting the tool a second
    // time.
    if (last?.flight) return last.flight;
    const startedAt = now();
    // Counted from the start of the last read, not its end. After a read begun at 0, a call at
    // 299,999 ms resolves without asking and one at 300,000 ms reads again.
    if (last && startedAt - last.startedAt < READ_EVERY_MS) return Promise.resolve();
    // The callback may name entry before its declaration, because finally runs it asynchronously,
    // after the lines below have set entry.
    const flight = read().finally(() => {
      entry.flight = null;
    });
    const entry = { startedAt, flight: flight as Promise<void> | null };
    reads.set(key, entry);
    return flight;
  }

  const missed = (profileId: string, provider: ProviderId): void =>
    log.warn("quota_parse_miss", { profileId, provider });

  // Asks only while this version isn't marked as costly. The mark holds one version string, so a
  // changed version is tried again; when the version can't be told, "unknown" is compared like any
  // other.
  async function askClaude(profile: Profile): Promise<void> {
    const version = (await deps.claudeVersion()) ?? "unknown";
    const disabledFor = await inQueue((state) => state.disabled?.claudeUsage);
    if (disabledFor === version) return;
    const output = await deps.runClaudeUsage(profile);
    // No output ends the attempt silently here, whereas for Codex it is logged as a miss.
    if (output === null) return;
    const { costly, windows } = readClaudeUsageOutput(output, now());
    if (costly) {
      // Spreading the old disabled part keeps its other marks. Figures from a costly answer are
      // not recorded.
      await change((state) => ({
        ...state,
        disabled: { ...state.disabled, claudeUsage: version },
      }));
      log.warn("quota_usage_disabled", { provider: "claude", version });
    } else if (windows) await record(profile.id, "claude", windows);
    else missed(profile.id, "claude");
  }

  async function askCodex(profile: Profile): Promise<void> {
    const output = await deps.runCodexRateLimits(profile);
    const windows = output === null ? null : codexRpcWindows(output);
    if (windows) await record(profile.id, "codex", windows);
    else missed(profile.id, "codex");
  }

  async function askAntigravity(profile: Profile): Promise<void> {
    const output = await deps.runUsage(profile);
    const windows = output === null ? null : agyWindows(output);
    if (windows) await record(profile.id, "antigravity", windows);
  }

  const askers = { claude: askClaude, codex: askCodex, antigravity: askAntigravity };

  /** All Antigravity accounts share one login, so they share one read too. */
  function ask(profile: Profile): Promise<void> {
    const { id, provider } = profile;
    // The limit wraps the guard, so a failed read reaches it as a finished one and uses up its
    // five minutes like a successful read.
    return limited(provider === "antigravity" ? provider : id, () =>
      guarded(id, provider, () => askers[provider](profile)),
    );
  }

  return {
    recordClaude: (profileId, event) =>
      guarded(profileId, "claude", async () => {
        if (event.type !== "quota") return;
        const fiveHour = soundWindow(event.fiveHour);
        const weekly = soundWindow(event.weekly);
        // Without this check, an event with no usable window would give a new account an entry
        // holding nothing but a time and a source.
        if (fiveHour || weekly)
          await record(profileId, "claude", {
            ...(fiveHour && { fiveHour }),
            ...(weekly && { weekly }),
          });
      }),

    readCodexRollout: (profileId, codexHome, threadId) =>
      guarded(profileId, "codex", async () => {
        const windows = await readCodexRolloutWindows(codexHome, threadId, log);
        if (windows) await record(profileId, "codex", windows);
      }),

    recordCodex: (profileId, windows) =>
      guarded(profileId, "codex", async () => {
        if (windows.fiveHour || windows.weekly) await record(profileId, "codex", windows);
      }),

    refreshAntigravity: async (profile) => {
      if (profile.provider === "antigravity") await ask(profile);
    },
    refresh: ask,

    views: () =>
      inQueue(({ profiles }) => {
        // One instant serves all accounts. A stored window turns into "renewed" by the clock
        // alone, without a write to the file.
        const nowMs = now();
        return Object.fromEntries(
          Object.entries(profiles).flatMap(([id, entry]): [string, UsageView][] => {
            const fiveHour = windowView(entry.fiveHour, nowMs);
            const weekly = windowView(entry.weekly, nowMs);
            if (!fiveHour && !weekly) return [];
            return [
              [id, { at: entry.at, ...(fiveHour && { fiveHour }), ...(weekly && { weekly }) }],
            ];
          }),
        );
      }),

    forget: (profileId) =>
      change((state) => {
        // Takes the account out of a copy. For an id that isn't stored, null avoids a needless
        // write and notification.
        const { [profileId]: gone, ...profiles } = state.profiles;
        return gone ? { ...state, profiles } : null;
      }),
  };
}

/**
 * Judges share and time separately: a usedPct of 120 with a reset time keeps only the time. NaN
 * fails both comparisons and is dropped too. Null means neither part was usable.
 */
function soundWindow(read: QuotaRead | undefined): StoredWindow | null {
  const { usedPct, resetsAt } = read ?? {};
  const isShare = usedPct !== undefined && usedPct >= 0 && usedPct <= 100;
  const window = { ...(isShare && { usedPct }), ...(resetsAt !== undefined && { resetsAt }) };
  return Object.keys(window).length > 0 ? window : null;
}
