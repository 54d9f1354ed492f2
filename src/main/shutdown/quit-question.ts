import type { Logger } from "@app/shared/log";
import type { QuitAnswer } from "@app/shared/ipc/app";
import type { Handlers, IpcData } from "@app/shared/ipc/channels";
import { realClock, within } from "@app/shared/time-limit";
import type { Clock } from "@app/shared/time-limit";

/** How long the page has to respond, and how long the native question waits for the counts. */
export const QUIT_ASK_MS = 3_000;

/** What still works: chats and team runs that wait for no one, and approvals that do. */
export type BusyCounts = IpcData<"app.busy">;

export interface QuitAsk {
  /** Whether the window may close now; otherwise the question is put. */
  onClose(): boolean;
  answer(answer: QuitAnswer): void;
  /** The page has gone, and with it the question that it showed. */
  pageLost(): void;
}

export interface QuitAskDeps {
  busy(): Promise<BusyCounts>;
  /** The window, its page or the page's process is gone. */
  rendererGone(): boolean;
  readonly harness: boolean;
  shuttingDown(): boolean;
  /** Asks the page to put the question. */
  send(): void;
  closeWindow(): void;
  native(counts: BusyCounts | undefined): Promise<"close" | "stay">;
  readonly log: Logger;
  readonly clock?: Clock;
}

/** Turns a close of the main window into a question, so that no AI work stops unasked. */
export function createQuitAsk(deps: QuitAskDeps): QuitAsk {
  const { log, clock = realClock } = deps;
  let confirmed = false;
  let pending: "renderer" | "native" | "shown" | undefined;
  let stopTimer = () => {};

  function stay(): void {
    stopTimer();
    pending = undefined;
  }

  function close(): void {
    stay();
    confirmed = true;
    deps.closeWindow();
  }

  async function countBusy(): Promise<BusyCounts | undefined> {
    try {
      return await within(deps.busy(), QUIT_ASK_MS, () => undefined, clock);
    } catch {
      return undefined;
    }
  }

  async function askNatively(mayBeSkipped: boolean): Promise<void> {
    pending = "native";
    const counts = await countBusy();
    if (mayBeSkipped && counts && counts.chats + counts.teams + counts.approvals === 0)
      return close();
    const answer = await deps.native(counts).catch(() => "stay" as const);
    log.info("quit_native_answer", { answer });
    return answer === "close" ? close() : stay();
  }

  return {
    onClose() {
      if (confirmed || deps.harness || deps.shuttingDown()) return true;
      if (pending) return false;
      if (deps.rendererGone()) {
        log.info("quit_asked", { renderer: "gone" });
        void askNatively(true);
        return false;
      }
      pending = "renderer";
      log.info("quit_asked", {});
      deps.send();
      stopTimer = clock.after(QUIT_ASK_MS, () => {
        if (pending !== "renderer") return;
        log.warn("quit_ask_timeout", {});
        void askNatively(false);
      });
      return false;
    },
    answer(answer) {
      if (!pending || pending === "native") return;
      log.info("quit_answer", { answer });
      if (answer === "close") return close();
      if (answer === "stay") return stay();
      stopTimer();
      pending = "shown";
    },
    pageLost() {
      if (pending === "shown") stay();
    },
  };
}

export function createQuitHandlers(deps: {
  busy(): Promise<BusyCounts>;
  readonly ask: QuitAsk;
}): Handlers<"app.busy" | "app.quitAnswer"> {
  return {
    "app.busy": () => deps.busy(),
    "app.quitAnswer": async ({ answer }) => {
      deps.ask.answer(answer);
      return {};
    },
  };
}
