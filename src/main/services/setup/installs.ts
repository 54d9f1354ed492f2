/*
 * Installs a setup item, either with winget in a console or by opening its download page, and
 * reports the course of it as events. `install` answers once the console or page is open; for a
 * console, `followUp` then waits for the exit, has the item checked again and sends the last
 * event. The `running` map ties this together: it holds one attempt per item from the call to
 * `install` until release, and `cancel` finds the console through it.
 */
import { randomUUID } from "node:crypto";
import type { ConsoleHandle, ConsoleRequest } from "@app/platform/port";
import type { IpcData } from "@app/shared/ipc/channels";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import type { InstallableItem, SetupCheck, SetupInstallAnswer } from "@app/shared/ipc/setup";
import { errorName } from "../../log/error-name.ts";
import { fixKeyOf } from "./checks.ts";
import { followUp } from "./follow-up.ts";
import type { FollowUpDeps } from "./follow-up.ts";
import { planInstall } from "./install-plan.ts";
import type { InstallPlan } from "./install-plan.ts";
import { installFixKey, installReason } from "./install-reason.ts";

/** How the last install of an item went, for the diagnostics. */
export interface InstallResult {
  readonly item: InstallableItem;
  /** The console's exit code, when it had one. */
  readonly code?: number;
  /**
   * True whenever the check afterwards was not "ok", so an outdated or failing tool counts as
   * missing too.
   */
  readonly missing: boolean;
  /** The time in Vietnam. */
  readonly at: string;
}

export interface InstallsDeps extends FollowUpDeps {
  readonly system: {
    readonly userProfileDir: () => string;
    readonly wingetPath: () => string | null;
    /** Makes the programs known that were installed since the start. */
    readonly reloadPath: () => Promise<void>;
  };
  readonly console: { readonly openConsole: (request: ConsoleRequest) => ConsoleHandle };
  readonly messages: (key: string) => string;
  /** Whether the page was opened. */
  readonly openDownloadPage: (url: string) => Promise<boolean>;
  readonly now?: () => number;
}

export interface Installs {
  results(): readonly InstallResult[];
  plan(item: InstallableItem): InstallPlan;
  install(item: InstallableItem): Promise<SetupInstallAnswer>;
  cancel(item: InstallableItem): Promise<IpcData<"setup.cancel">["result"]>;
}

interface RunningInstall {
  readonly attempt: string;
  /** Only while a console is open. */
  readonly cancel?: ConsoleHandle["cancel"];
}

const VIETNAM_MS = 7 * 3_600_000;
/**
 * Moves the instant seven hours on and prints it as UTC, then swaps the milliseconds and "Z" for
 * the offset: 20:05:09Z becomes 03:05:09+07:00 on the next day.
 */
const vietnamTime = (nowMs: number): string =>
  `${new Date(nowMs + VIETNAM_MS).toISOString().slice(0, 19)}+07:00`;

export function createInstalls(deps: InstallsDeps): Installs {
  const { checks, emit, log, system, messages, now = Date.now } = deps;
  const running = new Map<InstallableItem, RunningInstall>();
  // The last console install of each item; download pages leave no entry, as their end can't be
  // seen.
  const results = new Map<InstallableItem, InstallResult>();

  // Asks for winget each time, so a plan follows what `wingetPath` says at that moment.
  const plan = (item: InstallableItem): InstallPlan => planInstall(item, system.wingetPath());

  // Records the result and picks the text for a failure. The check decides, not the exit code: an
  // item that is "ok" counts as installed even after a failing code.
  function judge(item: InstallableItem, check: SetupCheck, code: number | null): SetupCheck {
    const isDone = check.state === "ok";
    results.set(item, {
      item,
      ...(code !== null && { code }),
      missing: !isDone,
      at: vietnamTime(now()),
    });
    const reason = installReason(code);
    // Code 0 and a console that ended without a code have no reason to give, so the check's own
    // key stays.
    if (isDone || reason === null) return check;
    const fixKey = item === "python" ? fixKeyOf("python", "install_failed") : installFixKey(reason);
    return { ...check, fixKey };
  }

  /** Starts it; a page is done with as soon as it is open, a console when it closes. */
  async function begin(item: InstallableItem, attempt: string): Promise<void> {
    const steps = plan(item);
    const about = { kind: "setup", item, attempt } as const;
    // Sent before anything can fail, so a "failed" event from `install` has a "started" one with
    // the same attempt before it.
    emit({ ...about, phase: "started" });
    log.info("setup_install", { item, method: steps.method });
    if (steps.method === "download_page") {
      if (!(await deps.openDownloadPage(steps.url)))
        throw new IpcHandlerError("failed", "errors.unknown");
      // Tells how things stand while the page has just opened; nobody waits here for the download.
      const check = await checks.one(item);
      // Released before the event, so whoever starts the item again on "finished" gets a new
      // attempt.
      running.delete(item);
      emit({ ...about, phase: "finished", check });
      return;
    }
    const { exe, args } = steps;
    const { exit, cancel } = deps.console.openConsole({
      exe,
      args,
      cwd: system.userProfileDir(),
      doneLine: messages("setup.console.done"),
      failedLine: messages("setup.console.failed"),
    });
    // Replaces the entry made in `install`, now with a way to cancel. It must come before
    // `followUp`, whose `release` takes the entry away again.
    running.set(item, { attempt, cancel });
    // Not awaited, or `install` would answer only after the console had closed.
    void followUp(deps, {
      item,
      kind: "install",
      attempt,
      exit,
      reasonOf: installReason,
      beforeCheck: () => system.reloadPath(),
      judge: async (check, code) => ({ check: judge(item, check, code) }),
      release: () => running.delete(item),
    });
  }

  return {
    results: () => Array.from(results.values()),
    plan,

    async install(item) {
      const already = running.get(item);
      if (already) return { started: true, attempt: already.attempt };
      const attempt = randomUUID();
      // Taken before the first await, so a second click meanwhile finds this attempt instead of
      // starting another.
      running.set(item, { attempt });
      try {
        await begin(item, attempt);
      } catch (error) {
        // Without this the item would look busy for good, and later calls would be given the dead
        // attempt.
        running.delete(item);
        emit({ kind: "setup", item, phase: "failed", attempt });
        throw error;
      }
      return { started: true, attempt };
    },

    async cancel(item) {
      // While a page is being opened there is an entry but no `cancel`, so that too answers
      // "not_running". The entry is not removed here; that happens when the console's exit
      // arrives.
      const cancel = running.get(item)?.cancel;
      if (!cancel) return "not_running";
      const ended = await cancel().catch((error) => {
        log.warn("setup_install_cancel_failed", { item, name: errorName(error) });
        return "partly" as const;
      });
      // Whatever else the console answers counts as "killed"; a cancel that throws has already
      // become "partly".
      const result = ended === "partly" ? "partly" : "killed";
      log.info("setup_install_cancel", { item, result });
      return result;
    },
  };
}
