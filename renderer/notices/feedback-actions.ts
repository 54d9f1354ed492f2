import type { IpcAnswer } from "@app/shared/ipc/errors";
import { createContext } from "react";
import type { PageBridge } from "../foundation/page-bridge.ts";

/** What a notice offers when trying again does not help. */
export interface FeedbackActions {
  copyDiagnostics(projectId?: string): Promise<IpcAnswer>;
  openLogFolder(): Promise<IpcAnswer>;
}

/** Empty outside the shell. */
export const FeedbackActionsContext = createContext<FeedbackActions | null>(null);

export function feedbackActions(bridge: PageBridge): FeedbackActions {
  return {
    copyDiagnostics: (projectId) =>
      bridge.invoke("feedback.copyDiagnostics", projectId === undefined ? {} : { projectId }),
    openLogFolder: () => bridge.invoke("app.openLogFolder", {}),
  };
}
