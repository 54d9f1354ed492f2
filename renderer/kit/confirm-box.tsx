/*
 * Renders a question in place as an alertdialog, with no overlay and no focus handling of its own.
 * Both answers only call back, so the caller has to take the box away. The sentence names the box
 * through a generated id, which keeps several boxes on one page apart.
 */
import { useId } from "react";
import { useT } from "../foundation/text.tsx";
import type { TextVars } from "../foundation/translator.ts";
import { Button } from "./button.tsx";
import { classNames } from "./class-names.ts";

export interface ConfirmBoxProps {
  readonly bodyKey: string;
  readonly vars?: TextVars;
  readonly confirmKey: string;
  readonly cancelKey?: string;
  /**
   * Changes only the kind of the confirming button.
   */
  readonly danger?: boolean;
  readonly onConfirm: () => void;
  readonly onCancel: () => void;
  readonly className?: string;
}

/** A question in place: the sentence, the answer, the way back. */
export function ConfirmBox({
  bodyKey,
  vars,
  confirmKey,
  cancelKey = "common.cancel",
  danger,
  onConfirm,
  onCancel,
  className,
}: ConfirmBoxProps) {
  const t = useT();
  const body = useId();
  return (
    <div role="alertdialog" aria-labelledby={body} className={classNames("confirm", className)}>
      <p id={body}>{t(bodyKey, vars)}</p>
      <Button kind={danger ? "danger" : "primary"} onClick={onConfirm}>
        {t(confirmKey)}
      </Button>
      <Button onClick={onCancel}>{t(cancelKey)}</Button>
    </div>
  );
}
