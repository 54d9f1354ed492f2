/*
 * Draws one request with its details and the rows that answer it. The chosen row and the decline
 * text live in the queue's store: a choice or a typed letter goes to the queue, and the options
 * are built again from the panel state that comes back. The numbers on the rows come from the
 * table that the key handling reads too, so both change together.
 */
import { useT } from "../../foundation/text.tsx";
import type { Translator } from "../../foundation/translator.ts";
import { Button } from "../../kit/button.tsx";
import { classNames } from "../../kit/class-names.ts";
import { Details } from "../../kit/details.tsx";
import { OptionList, type ListOption } from "../../kit/option-list.tsx";
import { TextInput } from "../../kit/text-fields.tsx";
import { ErrorLine, SectionTitle } from "../../kit/text.tsx";
import { useStore } from "../../foundation/store.ts";
import { ApprovalHead } from "./approval-head.tsx";
import {
  approvalHeadline,
  approvalNoteKey,
  approvalPlaceKey,
  rememberRow,
  targetPreview,
} from "./approval-words.ts";
import type { ApprovalsModel } from "./approvals-model.ts";
import {
  APPROVAL_ROW_NUMBERS,
  approvalRows,
  panelStateOf,
  type ApprovalItem,
  type ApprovalRow,
  type PanelState,
} from "./approvals-state.ts";
import { textWithCode } from "./text-with-code.tsx";

export interface PanelProps {
  readonly queue: ApprovalsModel;
  readonly item: ApprovalItem;
  /** How many requests wait here, this one included. */
  readonly count: number;
  readonly className?: string;
  readonly titleKey?: string;
  readonly errorKey?: string;
}

/** One thing that an AI may not do unasked. */
export function ApprovalPanel({ queue, item, count, className, titleKey, errorKey }: PanelProps) {
  const t = useT();
  // Read by request id and class on each render; the component keeps no copy that could outlive
  // the request.
  const panel = panelStateOf(useStore(queue.store), item.requestId, item.class);
  const headline = approvalHeadline(item);
  // A headline is either finished text or a key with its variables. The result is the visible
  // title and also names the section and the option list for screen readers.
  const title = "text" in headline ? headline.text : t(headline.key, headline.vars);
  const noteKey = approvalNoteKey(item);
  // The list is keyed by request id, so React mounts a new one for the next request and nothing
  // held inside the old list carries over.
  return (
    <div
      className={classNames("stack-close", className)}
      data-approval-panel
      data-approval-request={item.requestId}
    >
      {titleKey && <SectionTitle textKey={titleKey} />}
      <section className="approval" aria-label={title}>
        <ApprovalHead title={title} placeKey={approvalPlaceKey(item)} count={count} />
        {noteKey && (
          <p className="approval-note" data-approval-note={item.class}>
            {t(noteKey)}
          </p>
        )}
        <Target target={item.target} />
        <OptionList
          key={item.requestId}
          label={title}
          options={approvalRows(item).map((row) => optionOf(t, queue, item, panel, row))}
          value={panel.row}
          onChoose={(row) => queue.choose(item.requestId, row as ApprovalRow)}
          data-approval-run={item.runId}
          data-approval-actions
        />
        <div className="approval-foot">
          <span>{t("ui.approval.keys")}</span>
          {item.preset === "safe" && (
            <span className="approval-safe" data-approval-safe-hint>
              {t("ui.approval.safeHint")}
              <Button kind="ghost" size="sm" onClick={queue.requestSettings}>
                {t("ui.approval.openSettings")}
              </Button>
            </span>
          )}
        </div>
        <ErrorLine errorKey={errorKey} />
      </section>
    </div>
  );
}

/** What exactly would be done, for those who want to know. */
function Target({ target }: Pick<ApprovalItem, "target">) {
  // An empty target would leave a fold with nothing in it.
  if (target === "") return null;
  // The whole target gets a second fold inside the first, but only when the preview says there is
  // more; otherwise the same text would stand there twice.
  const { text, more } = targetPreview(target);
  return (
    <Details labelKey="ui.approval.details">
      <pre className="approval-target" data-approval-target>
        {text}
      </pre>
      {more && (
        <Details labelKey="ui.approval.showAll">
          <pre className="approval-target approval-target-whole">{target}</pre>
        </Details>
      )}
    </Details>
  );
}

/**
 * The switch has no default: under strict type checking, a new kind of row is reported here until
 * it has a case.
 */
function optionOf(
  t: Translator,
  queue: ApprovalsModel,
  item: ApprovalItem,
  panel: PanelState,
  row: ApprovalRow,
): ListOption {
  const option = { value: row, number: APPROVAL_ROW_NUMBERS[row] };
  switch (row) {
    case "allow":
      return { ...option, text: t("ui.approval.allow") };
    case "remember": {
      // The assertion holds only while approvalRows offers this row just for items that
      // rememberRow can word; change the two together.
      const { key, slot, value } = rememberRow(item)!;
      // Compared with undefined, so an empty string still counts as a value. Without a value, the
      // slot is filled with the words for this project.
      if (value !== undefined) return { ...option, ...textWithCode(t, key, slot, value) };
      return { ...option, text: t(key, { [slot]: t("ui.approval.remember.thisProject") }) };
    }
    case "deny": {
      // Serves as the label too, since a placeholder disappears once something is typed.
      const hint = t("ui.approval.denyPlaceholder");
      // keyTarget finds the field by its data-approval-deny-field attribute. Without it, a digit
      // typed into the reason could choose the row of that number; with it, only Enter and Escape
      // act on the request.
      const field = (
        <TextInput
          aria-label={hint}
          placeholder={hint}
          maxLength={500}
          value={panel.denyText}
          onChange={({ target }) => queue.setDenyText(item.requestId, target.value)}
          data-approval-deny-field
        />
      );
      // While denyOpen is false, the option has no below at all and the field isn't mounted. The
      // text is kept in the panel state, not in the field.
      return {
        ...option,
        text: t("ui.approval.denyTell"),
        ...(panel.denyOpen && { below: field }),
      };
    }
  }
}
