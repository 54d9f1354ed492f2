import type { ReactNode } from "react";
import { useT } from "../foundation/text.tsx";
import type { TextVars } from "../foundation/translator.ts";
import { classNames } from "./class-names.ts";
import { dataPropsOf, type DataProps } from "./data-props.ts";
import { Icon } from "./icon.tsx";
import { isSecondPress } from "./second-press.ts";

export interface FoldProps extends DataProps {
  readonly titleKey: string;
  readonly vars?: TextVars;
  /** What is chosen or how many there are, so that nobody has to open it to know. */
  readonly note?: string;
  /** Whether it is open at first, and again whenever this changes. */
  readonly open?: boolean;
  readonly className?: string;
  readonly children: ReactNode;
}

/** A part of a page that most people can do without: its title stays, a press opens the rest. */
export function Fold({ titleKey, vars, note, open, className, children, ...data }: FoldProps) {
  const t = useT();
  return (
    <details {...dataPropsOf(data)} className={classNames("fold", className)} open={open}>
      <summary onClick={(event) => isSecondPress(event.nativeEvent) && event.preventDefault()}>
        <Icon name="chevronRight" />
        <span className="strong">{t(titleKey, vars)}</span>
        {note && <span className="soft">{note}</span>}
      </summary>
      {children}
    </details>
  );
}
