/*
 * Carries out what the feedback screen offers, each action being one call over the bridge. Nothing
 * is returned to the caller: the outcome goes into the store, as the copied flag or an error key,
 * and the screen draws from there.
 */
import type { IpcAnswer, IpcError } from "@app/shared/ipc/errors";
import { ipcErrorKey } from "../foundation/ipc-error-key.ts";
import type { PageBridge } from "../foundation/page-bridge.ts";
import { createStore } from "../foundation/store.ts";
import { getOpenProjectStore } from "../workspace/projects/projects-model.ts";

export interface FeedbackState {
  /** The error details are in the clipboard. */
  readonly copied: boolean;
  /**
   * Absent when there is nothing to show, which includes a refusal because the person cancelled.
   */
  readonly errorKey?: string;
}

export type FeedbackModel = ReturnType<typeof createFeedbackModel>;

export function createFeedbackModel(bridge: PageBridge) {
  const store = createStore<FeedbackState>({ copied: false });
  // Keeps the copied flag, so a later error can stand beside it. Called with undefined, it clears
  // the old error.
  const fail = (errorKey?: string) => store.set((state) => ({ ...state, errorKey }));
  const refuse = (error: IpcError) => fail(ipcErrorKey(error));

  function tellOpened(answer: IpcAnswer<{ readonly opened: boolean }>): void {
    // An answer can be ok and still report that nothing opened, so both are checked. Success
    // leaves the state alone.
    if (!answer.ok) refuse(answer.error);
    else if (!answer.data.opened) fail("ui.feedback.groupNotOpened");
  }

  return {
    store,
    load: () => Promise.resolve(),
    attach: () => () => {},
    async copyDiagnostics(): Promise<void> {
      const { projectId } = getOpenProjectStore(bridge).get();
      // Read at the click, so it is the project open at that moment. With none open the key is
      // left out.
      const about = projectId === undefined ? {} : { projectId };
      const answer = await bridge.invoke("feedback.copyDiagnostics", about);
      // Replaces the whole state, which also removes an earlier error.
      if (answer.ok) store.set({ copied: true });
      else refuse(answer.error);
    },
    openGroup: async () => tellOpened(await bridge.invoke("feedback.openGroup", {})),
    openSupport: async (url: string) =>
      tellOpened(await bridge.invoke("app.openExternal", { url })),
    async openLogFolder(): Promise<void> {
      const answer = await bridge.invoke("app.openLogFolder", {});
      if (!answer.ok) refuse(answer.error);
    },
  };
}
