/*
 * Draws a small button with its explanation in a neighbouring span; a generated id ties the two,
 * so that assistive technology can read the bubble as the button's description.
 */
import { useId, type KeyboardEvent, type ReactNode } from "react";
import { IconButton } from "../../../kit/button.tsx";
import type { DataProps } from "../../../kit/data-props.ts";

export interface TooltipBubbleProps extends DataProps {
  readonly name: string;
  /** What it explains, while the pointer or the focus is on it. */
  readonly bubble: ReactNode;
  readonly className?: string;
  readonly children: ReactNode;
}

/** A small reading that explains itself. */
export function TooltipBubble({ name, bubble, className, children, ...data }: TooltipBubbleProps) {
  const id = useId();
  const onKeyDown = (event: KeyboardEvent) => {
    // Escape takes the focus off the button, so that focus no longer keeps the bubble open; the
    // `instanceof` test is needed because a plain event target has no `blur`.
    if (event.key !== "Escape" || !(event.target instanceof HTMLElement)) return;
    event.preventDefault();
    event.target.blur();
  };
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions
    <span className="bubble-tip" onKeyDown={onKeyDown}>
      <IconButton
        {...data}
        size="sm"
        className={className}
        title=""
        aria-label={name}
        aria-describedby={id}
      >
        {children}
      </IconButton>
      <span role="tooltip" id={id} className="tooltip">
        {bubble}
      </span>
    </span>
  );
}
