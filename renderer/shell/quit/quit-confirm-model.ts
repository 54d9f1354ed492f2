import { attachOnce, modelFor } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore } from "../../foundation/store.ts";
import { queuedMessageCount } from "../../workspace/chat/queue-count.ts";

export interface QuitLine {
  readonly name: "teams" | "chats" | "approvals" | "queued";
  readonly count: number;
}

export interface QuitConfirmState {
  readonly open: boolean;
  readonly kind: "close" | "update";
  /** What would stop. */
  readonly lines: readonly QuitLine[];
}

export interface QuitHandlers {
  readonly proceed: () => void;
  readonly cancel: () => void;
  /** The question is on the screen. */
  readonly shown?: () => void;
}

export type QuitConfirmModel = ReturnType<typeof createQuitConfirmModel>;

export const getQuitConfirmModel = (bridge: PageBridge): QuitConfirmModel =>
  modelFor(bridge, "quit-confirm", () => createQuitConfirmModel(bridge));

/** Asks before work that is under way goes down with the window. */
export function createQuitConfirmModel(bridge: PageBridge) {
  const store = createStore<QuitConfirmState>({ open: false, kind: "close", lines: [] });
  let preparing = false;
  let handlers: QuitHandlers | undefined;

  /** What would stop; the work that can't be counted leaves the queue alone to be told. */
  async function work(): Promise<{ readonly lines: readonly QuitLine[]; readonly known: boolean }> {
    const busy = await bridge.invoke("app.busy", {});
    const { teams, chats, approvals } = busy.ok ? busy.data : { teams: 0, chats: 0, approvals: 0 };
    const lines: readonly QuitLine[] = [
      { name: "teams", count: teams },
      { name: "chats", count: chats },
      { name: "approvals", count: approvals },
      { name: "queued", count: queuedMessageCount() },
    ];
    return { lines: lines.filter(({ count }) => count > 0), known: busy.ok };
  }

  async function ask(kind: QuitConfirmState["kind"], asked: QuitHandlers): Promise<void> {
    if (preparing || store.get().open) {
      // The window's own request is asked by the main process; a restart has nobody else to answer it.
      if (kind === "update") asked.cancel();
      return;
    }
    preparing = true;
    try {
      const { lines, known } = await work();
      if (known && lines.length === 0) return asked.proceed();
      handlers = asked;
      store.set({ open: true, kind, lines });
      asked.shown?.();
    } finally {
      preparing = false;
    }
  }

  function answer(choice: "proceed" | "cancel"): void {
    const chosen = handlers?.[choice];
    handlers = undefined;
    store.set((state) => ({ ...state, open: false }));
    chosen?.();
  }

  const tell = (said: "close" | "stay" | "shown") => () =>
    void bridge.invoke("app.quitAnswer", { answer: said });

  return {
    store,
    load: () => Promise.resolve(),
    attach: attachOnce(() =>
      bridge.onEvent(({ event }) => {
        if (event.kind === "quit")
          void ask("close", { proceed: tell("close"), cancel: tell("stay"), shown: tell("shown") });
      }),
    ),
    ask,
    stop: () => answer("proceed"),
    later: () => answer("cancel"),
  };
}
