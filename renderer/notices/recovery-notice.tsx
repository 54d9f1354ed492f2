import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { Details } from "../kit/details.tsx";
import { openAccounts, openHealth } from "../navigation/ways.ts";
import { DiagnosticsActions } from "./diagnostics-actions.tsx";
import { errorClass } from "./error-signature.ts";
import type { NoticeRecord } from "./notice-record.ts";
import { RECOVERY_TABLE, recoveryDecision, type RecoveryAction } from "./recovery.ts";
import { RunOnceButton } from "./run-once-button.tsx";

export interface RecoveryNoticeProps {
  readonly record: NoticeRecord;
  /** Does the operation again; a reload does the same. */
  readonly retry: () => Promise<unknown>;
  readonly dismiss: () => void;
  readonly projectId?: string;
}

/** A failed request with the one thing to do about it. */
export function RecoveryNotice({ record, retry, dismiss, projectId }: RecoveryNoticeProps) {
  const { cause, signature, count } = record;
  const action = recoveryDecision(
    RECOVERY_TABLE[cause.key] ?? "retry",
    errorClass(signature),
    count,
    projectId,
    { retry, reload: retry, dismiss },
  );
  return <ErrorNotice cause={cause} action={action} signature={signature} />;
}

export interface ErrorNoticeProps {
  readonly cause: NoticeRecord["cause"];
  readonly action: RecoveryAction;
  readonly signature: string;
}

export function ErrorNotice({ cause, action, signature }: ErrorNoticeProps) {
  const t = useT();
  const escalated = escalationKey(action);
  return (
    <div className="notice" role="alert" data-notice="error">
      <p className="notice-cause">{t(cause.key, cause.vars)}</p>
      {escalated && <p data-notice-escalated>{t(escalated)}</p>}
      <div className="row row-wrap" data-notice-actions>
        <NoticeActionButtons action={action} />
      </div>
      <Details labelKey="ui.notice.details">{signature}</Details>
    </div>
  );
}

function escalationKey(action: RecoveryAction): string | undefined {
  if (action.kind === "escalate") return "ui.notice.escalatedFirst";
  if (action.kind !== "retryEscalate") return undefined;
  return action.transient ? "ui.notice.escalatedTransient" : "ui.notice.escalated";
}

export function NoticeActionButtons({ action }: { readonly action: RecoveryAction }) {
  const t = useT();
  switch (action.kind) {
    case "retry":
    case "reload":
      return <RunOnceButton labelKey={`ui.notice.${action.kind}`} run={action.run} />;
    case "openAccounts":
      return (
        <Button size="sm" onClick={openAccounts}>
          {t("ui.chat.errorAction.openAccounts")}
        </Button>
      );
    case "openHealth":
      return (
        <Button size="sm" onClick={openHealth}>
          {t("ui.chat.errorAction.openHealth")}
        </Button>
      );
    case "dismiss":
      return (
        <Button size="sm" onClick={action.run}>
          {t("ui.notice.dismiss")}
        </Button>
      );
    case "escalate":
      return <DiagnosticsActions projectId={action.projectId} />;
    case "retryEscalate":
      return (
        <>
          <RunOnceButton labelKey={`ui.notice.${action.again}`} run={action.run} />
          <DiagnosticsActions projectId={action.projectId} />
        </>
      );
  }
}
