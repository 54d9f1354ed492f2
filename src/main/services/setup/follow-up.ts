import type { SetupEvent } from "@app/shared/ipc/events";
import type { SetupCheck, SetupItem } from "@app/shared/ipc/setup";
import type { Logger } from "@app/shared/log";
import { errorName } from "../../log/error-name.ts";
import type { Checks } from "./checks.ts";

/** An install or a login that has been started. */
export interface StartedWork {
  readonly item: SetupItem;
  readonly kind: "install" | "login";
  readonly attempt: string;
  readonly profileId?: string;
  /** The exit code; null or a failure when the process was ended or never started. */
  readonly exit: Promise<number | null>;
  /** What the log may say of the exit code. */
  readonly reasonOf?: (code: number | null) => string | null;
  /** Makes the check see what the work has changed. */
  readonly beforeCheck: (code: number | null) => Promise<void>;
  /** What the check means after this work. */
  readonly judge: (
    check: SetupCheck,
    code: number | null,
  ) => Promise<Pick<SetupEvent, "check" | "profileState">>;
  readonly release: () => void;
}

export interface FollowUpDeps {
  readonly checks: Pick<Checks, "one">;
  readonly emit: (event: SetupEvent) => void;
  readonly log: Logger;
}

/** Sees a started work to its end: waits, checks the item again and tells the page. Never fails. */
export async function followUp(
  { checks, emit, log }: FollowUpDeps,
  work: StartedWork,
): Promise<void> {
  const { item, kind, attempt, profileId } = work;
  const about = {
    kind: "setup",
    item,
    attempt,
    ...(profileId !== undefined && { profileId }),
  } as const;
  try {
    const code = await work.exit.catch(() => null);
    const reason = work.reasonOf?.(code) ?? null;
    log.info(`setup_${kind}_exit`, { item, code, ...(reason !== null && { reason }) });
    log.info("setup_console_closed", { item, code });
    await work.beforeCheck(code).catch((error) => {
      log.warn("setup_reload_path_failed", { item, name: errorName(error) });
    });
    const outcome = await work.judge(await checks.one(item, true), code);
    work.release();
    emit({ ...about, phase: "finished", ...outcome });
  } catch (error) {
    work.release();
    log.warn("setup_follow_up_failed", { item, name: errorName(error) });
    emit({ ...about, phase: "failed" });
  }
}
