import { Popover as Primitive } from "@base-ui/react/popover";
import { cloneElement, useId, useRef, type ReactElement, type ReactNode } from "react";
import { useT } from "../foundation/text.tsx";
import type { TextVars } from "../foundation/translator.ts";
import { classNames } from "./class-names.ts";
import { openedBy, triggerIn } from "./focus-return.ts";

export interface PopoverProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  /** The control that opens it. */
  readonly trigger: ReactElement<{ "aria-expanded"?: boolean }>;
  readonly triggerClassName?: string;
  readonly titleKey?: string;
  readonly vars?: TextVars;
  readonly side?: "top" | "bottom";
  /** Hears Escape first; preventing its default keeps the popover open. */
  readonly onEscape?: (event: KeyboardEvent) => void;
  readonly children: ReactNode;
}

/** Whether the focus is somewhere else already, such as in a dialog that an entry has opened. */
function hasMovedOn(): boolean {
  const { activeElement, body } = document;
  return !!activeElement && activeElement !== body && !activeElement.closest(".popover");
}

/** Its content stays alive while it is closed, so that what was typed is still there. */
export function Popover({
  open,
  onOpenChange,
  trigger,
  triggerClassName,
  titleKey,
  vars,
  side = "top",
  onEscape,
  children,
}: PopoverProps) {
  const t = useT();
  const id = useId();
  const anchor = useRef<HTMLSpanElement>(null);

  const change = (next: boolean, details: Primitive.Root.ChangeEventDetails) => {
    const { event, reason } = details;
    if (reason === "escape-key") onEscape?.(event as KeyboardEvent);
    // A press on the trigger is the trigger's: closing here would let it open again at once.
    const onTrigger = reason === "outside-press" && anchor.current?.contains(event.target as Node);
    if (onTrigger || (reason === "escape-key" && event.defaultPrevented)) details.cancel();
    else onOpenChange(next);
  };

  return (
    <Primitive.Root open={open} onOpenChange={change}>
      {/* The button inside takes the focus and the keys; its press comes up to here. */}
      {/* oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions */}
      <span
        ref={anchor}
        id={id}
        className={classNames("popover-trigger", triggerClassName)}
        onClick={() => onOpenChange(!open)}
      >
        {cloneElement(trigger, { "aria-expanded": open })}
      </span>
      <Primitive.Portal keepMounted>
        <Primitive.Positioner
          className="layer"
          anchor={anchor}
          side={side}
          align="start"
          sideOffset={6}
          collisionPadding={16}
        >
          <Primitive.Popup
            className="popover"
            finalFocus={() => !hasMovedOn() && triggerIn(anchor.current)}
            {...openedBy(id)}
          >
            {titleKey && (
              <Primitive.Title className="popover-title">{t(titleKey, vars)}</Primitive.Title>
            )}
            {children}
          </Primitive.Popup>
        </Primitive.Positioner>
      </Primitive.Portal>
    </Primitive.Root>
  );
}
