/*
 * Draws the top of an approval panel; the title arrives as finished text, while placeKey is
 * translated here and its line left out when there is no key.
 */
import { useT } from "../../foundation/text.tsx";
import { Icon } from "../../kit/icon.tsx";

export interface ApprovalHeadProps {
  readonly title: string;
  readonly placeKey?: string;
  /**
   * Includes the request shown, so 1 draws no counter. With 3, the text gets index 1 and count 3.
   */
  readonly count: number;
}

/** What the AI wants, how far it reaches, and whether more waits behind it. */
export function ApprovalHead({ title, placeKey, count }: ApprovalHeadProps) {
  const t = useT();
  return (
    <div className="approval-head">
      <Icon name="approval" size={20} />
      <div className="grow">
        <h3 className="card-title">{title}</h3>
        {placeKey && (
          <p className="caption muted" data-approval-place>
            {t(placeKey)}
          </p>
        )}
      </div>
      {count > 1 && (
        <span className="caption muted" data-approval-counter>
          {t("ui.approval.counter", { index: 1, count })}
        </span>
      )}
    </div>
  );
}
