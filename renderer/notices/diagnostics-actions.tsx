/*
 * Offers two ways out of a failure: copying the diagnostics and opening the log folder. The calls
 * reach the component through a context that is filled from the bridge, and both answers pass
 * through `failureOf`, which turns them into a text key or nothing.
 */
import type { IpcAnswer } from "@app/shared/ipc/errors";
import { createContext, use, useState } from "react";
import { ipcErrorKey } from "../foundation/ipc-error-key.ts";
import type { PageBridge } from "../foundation/page-bridge.ts";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { openFeedback } from "../navigation/ways.ts";

/** What a notice offers when trying again does not help. */
export interface FeedbackActions {
  copyDiagnostics(projectId?: string): Promise<IpcAnswer>;
  openLogFolder(): Promise<IpcAnswer>;
}

/** Empty outside the shell. */
export const FeedbackActionsContext = createContext<FeedbackActions | null>(null);

export function feedbackActions(bridge: PageBridge): FeedbackActions {
  return {
    // Without a project the key is left out altogether, not sent as undefined.
    copyDiagnostics: (projectId) =>
      bridge.invoke("feedback.copyDiagnostics", projectId === undefined ? {} : { projectId }),
    openLogFolder: () => bridge.invoke("app.openLogFolder", {}),
  };
}

/**
 * The error key exists in the failed state alone, so a copied state cannot carry an old error.
 */
type CopyState =
  | { readonly kind: "idle" | "copied" }
  | { readonly kind: "failed"; readonly errorKey: string };

/** The text that tells why there is no good answer; nothing for a good one. */
function failureOf(answer: IpcAnswer | undefined): string | undefined {
  // No answer at all also counts as a failure and gets the general text below, as does an error
  // for which `ipcErrorKey` has no key.
  if (answer?.ok) return undefined;
  return (answer && ipcErrorKey(answer.error)) ?? "ui.error.failed";
}

/** The way to us when trying again does not help: what happened, copied, and the log. */
export function DiagnosticsActions({ projectId }: { readonly projectId?: string }) {
  const t = useT();
  const actions = use(FeedbackActionsContext);
  const [copy, setCopy] = useState<CopyState>({ kind: "idle" });
  const [logError, setLogError] = useState<string>();

  const copyDiagnostics = async () => {
    // Outside a provider `actions` is null, so the press ends in "ui.error.failed" instead of
    // doing nothing.
    const errorKey = failureOf(await actions?.copyDiagnostics(projectId));
    // Once copied, the first button leads to the feedback screen; after a failure it still copies,
    // so the person can press again.
    setCopy(errorKey ? { kind: "failed", errorKey } : { kind: "copied" });
  };
  // A good answer gives undefined, which clears the line of an earlier failure.
  const openLogFolder = async () => setLogError(failureOf(await actions?.openLogFolder()));

  return (
    <>
      {copy.kind === "copied" ? (
        <Button size="sm" onClick={openFeedback}>
          {t("ui.notice.openFeedback")}
        </Button>
      ) : (
        <Button size="sm" onClick={() => void copyDiagnostics()}>
          {t("ui.notice.feedback")}
        </Button>
      )}
      <Button kind="ghost" size="sm" onClick={() => void openLogFolder()}>
        {t("ui.common.openLogFolder")}
      </Button>
      {copy.kind === "copied" && (
        <p className="notice-line" data-notice-feedback="copied">
          {t("ui.notice.feedbackCopied")}
        </p>
      )}
      {copy.kind === "failed" && (
        <p className="notice-line error-line" role="alert" data-notice-feedback="failed">
          {t(copy.errorKey)}
        </p>
      )}
      {logError && (
        <p className="notice-line error-line" role="alert" data-notice-log="failed">
          {t(logError)}
        </p>
      )}
    </>
  );
}
