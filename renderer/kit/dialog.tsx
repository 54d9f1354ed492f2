import { Dialog as Primitive } from "@base-ui/react/dialog";
import type { ReactNode } from "react";
import { useT } from "../foundation/text.tsx";
import type { TextVars } from "../foundation/translator.ts";
import { classNames } from "./class-names.ts";
import { useFocusReturn } from "./focus-return.ts";
import { useOverlay } from "./overlay-count.ts";
import { isSecondPress } from "./second-press.ts";

export interface DialogProps {
  readonly open: boolean;
  /** Escape or a press outside asks to close; the caller decides. */
  readonly onClose: () => void;
  readonly titleKey: string;
  readonly vars?: TextVars;
  readonly wide?: boolean;
  /** Only Escape asks to close: for what goes on in another window, from which people come back with a press. */
  readonly steady?: boolean;
  readonly children: ReactNode;
}

export function Dialog({ open, onClose, titleKey, vars, wide, steady, children }: DialogProps) {
  const t = useT();
  useOverlay(open);
  const focusReturn = useFocusReturn(open);
  return (
    <Primitive.Root
      open={open}
      disablePointerDismissal={steady}
      onOpenChange={(next, { event }) => !next && !isSecondPress(event) && onClose()}
    >
      <Primitive.Portal>
        <Primitive.Viewport className="overlay">
          <Primitive.Popup
            className={classNames("dialog", wide && "dialog-wide")}
            finalFocus={focusReturn}
          >
            <Primitive.Title className="section-title">{t(titleKey, vars)}</Primitive.Title>
            {children}
          </Primitive.Popup>
        </Primitive.Viewport>
      </Primitive.Portal>
    </Primitive.Root>
  );
}
