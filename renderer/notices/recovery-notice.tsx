/*
 * Draws a failure together with the action that fits it. `Failure` picks between a full notice and
 * a plain error line; `RecoveryNotice` turns the record into an action by its cause, class and
 * count; `ErrorNotice` lays out the text, the buttons and the signature. The buttons follow from
 * the action's kind alone, so the drawing part decides nothing about recovery.
 */
import { useT } from "../foundation/text.tsx";
import type { TextVars } from "../foundation/translator.ts";
import { Button } from "../kit/button.tsx";
import { Details } from "../kit/details.tsx";
import { ErrorLine } from "../kit/text.tsx";
import { usePending } from "../kit/use-pending.ts";
import { openAccounts, openHealth } from "../navigation/ways.ts";
import { DiagnosticsActions } from "./diagnostics-actions.tsx";
import { errorClass } from "./error-signature.ts";
import { noticeInScope, type NoticeRecord } from "./notice-record.ts";
import {
  ESCALATION_KEYS,
  RECOVERY_TABLE,
  recoveryDecision,
  type RecoveryAction,
} from "./recovery.ts";

export interface FailureProps extends Omit<RecoveryNoticeProps, "record"> {
  /** The model's, as they stand in its store. */
  readonly notice?: NoticeRecord;
  /**
   * Shown as a plain line if no notice belongs here. It also places a notice without a scope,
   * which appears where this equals its cause key.
   */
  readonly errorKey?: string;
  readonly errorVars?: TextVars;
  /** The id of the thing beside which this stands. */
  readonly scope?: string;
}

/** What went wrong here, with what helps if the model kept a notice of it. Nothing while all is well. */
export function Failure({ notice, errorKey, errorVars, scope, ...ways }: FailureProps) {
  // A notice for another scope or another key gives undefined here, and the plain line below is
  // used, which draws nothing without a key.
  const record = noticeInScope(notice, errorKey, scope);
  if (record) return <RecoveryNotice {...ways} record={record} />;
  return <ErrorLine errorKey={errorKey} vars={errorVars} />;
}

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
  // A cause that the table does not list counts as "retry". The class is read back from the
  // signature: "ipc|failed|publish.error.upload_failed|http_503" gives "transient", with http_404
  // it is "other".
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

/**
 * The extra sentence for the two kinds that offer diagnostics. Other kinds give undefined, and the
 * notice leaves the line out.
 */
function escalationKey(action: RecoveryAction): string | undefined {
  if (action.kind === "escalate") return ESCALATION_KEYS.no_retry;
  if (action.kind !== "retryEscalate") return undefined;
  return ESCALATION_KEYS[action.transient ? "transient" : "other"];
}

export function NoticeActionButtons({ action }: { readonly action: RecoveryAction }) {
  const t = useT();
  switch (action.kind) {
    case "retry":
    case "reload":
      return <RunOnceButton labelKey={`ui.notice.${action.kind}`} run={action.run} />;
    case "openAccounts":
    case "openHealth":
      return <HelpButton way={action.kind} />;
    case "dismiss":
      return (
        <Button size="sm" onClick={action.run}>
          {t("ui.notice.dismiss")}
        </Button>
      );
    case "escalate":
      return <DiagnosticsActions projectId={action.projectId} />;
    // The kind itself names no button text, so the label comes from `again`. Diagnostics stand
    // beside the button, and the person can still try once more.
    case "retryEscalate":
      return (
        <>
          <RunOnceButton labelKey={`ui.notice.${action.again}`} run={action.run} />
          <DiagnosticsActions projectId={action.projectId} />
        </>
      );
  }
}

/**
 * The names serve three ends: action kind, function and last part of the text key. "openHealth"
 * reads "ui.chat.errorAction.openHealth" and opens the settings at their health section.
 */
const HELP = { openAccounts, openHealth };

/** Leads to the screen where the cause can be mended. */
export function HelpButton({ way }: { readonly way: keyof typeof HELP }) {
  const t = useT();
  return (
    <Button size="sm" onClick={HELP[way]}>
      {t(`ui.chat.errorAction.${way}`)}
    </Button>
  );
}

interface RunOnceButtonProps {
  readonly labelKey: string;
  readonly run: () => Promise<unknown>;
}

/** Takes no further press until what it started has ended, well or not. */
function RunOnceButton({ labelKey, run }: RunOnceButtonProps) {
  const t = useT();
  // `start` ignores a press while the last run is pending, and `busy` falls back to false when its
  // promise settles. Each button has its own state, so one does not block another.
  const [busy, start] = usePending();
  return (
    <Button size="sm" busy={busy} onClick={() => start(run)}>
      {t(labelKey)}
    </Button>
  );
}
