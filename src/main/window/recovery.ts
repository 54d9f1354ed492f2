import type { Logger } from "@app/shared/log";
import { errorName } from "../log/error-name.ts";

/** A second failure within this time is no accident: the user is asked. */
const RELOAD_PAUSE_MS = 60_000;
/** The engine's number for a load that was called off. */
const ABORTED = -3;

export type RecoveryChoice = "reload" | "openLogs" | "quit";

export interface RecoveryDeps {
  reload(): void;
  ask(): Promise<RecoveryChoice>;
  openLogs(): Promise<unknown>;
  quit(): void;
  readonly log: Logger;
  now(): number;
}

export interface RendererRecovery {
  onGone(reason: string): void;
  onFailLoad(code: number, isMainFrame: boolean): void;
}

/** Brings the main page back after a crash or a failed load, and asks when that doesn't hold. */
export function createRendererRecovery(deps: RecoveryDeps): RendererRecovery {
  const { log } = deps;
  let lastReload: number | undefined;
  let asking = false;

  function reload(): void {
    lastReload = deps.now();
    log.info("renderer_recovery", { action: "reload" });
    deps.reload();
  }

  async function askUntilDecided(): Promise<void> {
    for (;;) {
      log.info("renderer_recovery", { action: "ask" });
      const choice = await deps.ask();
      if (choice === "openLogs") {
        log.info("renderer_recovery", { action: "open_logs" });
        await deps.openLogs();
        continue;
      }
      if (choice === "quit") {
        log.info("renderer_recovery", { action: "quit" });
        deps.quit();
      } else reload();
      return;
    }
  }

  function recover(): void {
    if (asking) return;
    if (lastReload === undefined || deps.now() - lastReload > RELOAD_PAUSE_MS) return reload();
    asking = true;
    askUntilDecided()
      .catch((error: unknown) => {
        log.error("renderer_recovery_failed", { name: errorName(error) });
      })
      .finally(() => (asking = false));
  }

  return {
    onGone(reason) {
      log.error("renderer_gone", { reason });
      if (reason !== "clean-exit") recover();
    },
    onFailLoad(code, isMainFrame) {
      log.error("renderer_load_failed", { code });
      if (isMainFrame && code !== ABORTED) recover();
    },
  };
}
