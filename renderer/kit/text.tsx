import { useT } from "../foundation/text.tsx";
import type { TextVars } from "../foundation/translator.ts";
import { classNames } from "./class-names.ts";

export interface TextProps {
  readonly textKey: string;
  readonly vars?: TextVars;
}

export interface TitleProps extends TextProps {
  readonly className?: string;
}

export function PageTitle({ textKey, vars }: TextProps) {
  return <h1 className="page-title">{useT()(textKey, vars)}</h1>;
}

export function SectionTitle({ textKey, vars, className }: TitleProps) {
  return <h2 className={classNames("section-title", className)}>{useT()(textKey, vars)}</h2>;
}

export function CardTitle({ textKey, vars, className }: TitleProps) {
  return <h3 className={classNames("card-title", className)}>{useT()(textKey, vars)}</h3>;
}

export interface ParagraphProps extends TextProps {
  readonly caption?: boolean;
  readonly muted?: boolean;
}

export function Text({ textKey, vars, caption, muted }: ParagraphProps) {
  return (
    <p className={classNames("text", caption && "caption", muted && "muted")}>
      {useT()(textKey, vars)}
    </p>
  );
}

/** For who really waits: most answers are there before anybody could read this. */
export function LoadingLine() {
  return <p className="text muted late">{useT()("ui.common.loading")}</p>;
}

export interface ErrorLineProps {
  readonly errorKey?: string;
  readonly vars?: TextVars;
}

/** What went wrong, under the form or action that it concerns. Without a key it is not there. */
export function ErrorLine({ errorKey, vars }: ErrorLineProps) {
  const t = useT();
  if (!errorKey) return null;
  return (
    <p className="error-line" role="alert">
      {t(errorKey, vars)}
    </p>
  );
}
