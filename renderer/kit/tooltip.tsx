/*
 * Shows a translated text above the wrapped content, once the pointer has rested on it for 400 ms.
 * The popup is drawn through a portal, so it is not nested in the trigger's own element.
 */
import { Tooltip as Primitive } from "@base-ui/react/tooltip";
import type { ReactNode } from "react";
import { useT } from "../foundation/text.tsx";
import type { TextVars } from "../foundation/translator.ts";

export interface TooltipProps {
  readonly textKey: string;
  readonly vars?: TextVars;
  /**
   * Sets the starting state alone; from then on the primitive keeps track of open and closed
   * itself.
   */
  readonly defaultOpen?: boolean;
  /** What it explains. */
  readonly children: ReactNode;
}

export function Tooltip({ textKey, vars, defaultOpen, children }: TooltipProps) {
  const t = useT();
  return (
    <Primitive.Root defaultOpen={defaultOpen}>
      <Primitive.Trigger delay={400} render={<span className="tooltip-trigger" />}>
        {children}
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Positioner className="layer" side="top" align="start" sideOffset={6}>
          <Primitive.Popup className="tooltip">{t(textKey, vars)}</Primitive.Popup>
        </Primitive.Positioner>
      </Primitive.Portal>
    </Primitive.Root>
  );
}
