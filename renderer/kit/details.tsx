/*
 * Wraps its children in a native details element, so the browser keeps the open state and the
 * caller has no say in it. The summary cancels a click that isSecondPress recognises, because its
 * default action would toggle the box straight back.
 */
import type { ReactNode } from "react";
import { useT } from "../foundation/text.tsx";
import type { TextVars } from "../foundation/translator.ts";
import { classNames } from "./class-names.ts";
import { Icon } from "./icon.tsx";
import { isSecondPress } from "./second-press.ts";

export interface DetailsProps {
  readonly labelKey?: string;
  readonly summaryKey?: string;
  /**
   * Fill the summary only; the label is translated without them.
   */
  readonly vars?: TextVars;
  readonly children: ReactNode;
  readonly className?: string;
}

/** Codes, paths and raw errors wait here until somebody asks for them. */
export function Details({
  labelKey = "ui.common.details",
  summaryKey,
  vars,
  children,
  className,
}: DetailsProps) {
  const t = useT();
  return (
    <details className={classNames("details", className)}>
      <summary onClick={(event) => isSecondPress(event.nativeEvent) && event.preventDefault()}>
        <Icon name="chevronRight" />
        {t(labelKey)}
        {summaryKey && <span>{t(summaryKey, vars)}</span>}
      </summary>
      <div className="details-box">{children}</div>
    </details>
  );
}
