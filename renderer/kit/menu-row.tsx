/*
 * Draws one menu row as a button whose ARIA state follows from its props: a radio row reports
 * whether it is checked, and a row with a submenu name reports whether that submenu is expanded.
 * The row keeps no state; handlers come from the surrounding menu, which finds its rows by their
 * data attributes.
 */
import type { MouseEvent, PointerEvent, ReactNode } from "react";
import { Icon } from "./icon.tsx";

export interface MenuRowProps {
  /** A choice, or the opener of a submenu. */
  readonly role: "menuitemradio" | "menuitem";
  readonly label: string;
  readonly hint?: string;
  /**
   * Left out on a radio row, it is reported as false. On a plain menu item it sets no ARIA state,
   * though true would still draw the check mark.
   */
  readonly checked?: boolean;
  /** The submenu that the row opens. */
  readonly sub?: string;
  readonly expanded?: boolean;
  /** Whether the Tab key stops here. */
  readonly tab?: boolean;
  readonly autoFocus?: boolean;
  readonly value?: string;
  readonly onClick: (event: MouseEvent<HTMLButtonElement>) => void;
  readonly onPointerEnter?: (event: PointerEvent<HTMLButtonElement>) => void;
  readonly end?: ReactNode;
}

export function MenuRow({
  role,
  label,
  hint,
  checked,
  sub,
  expanded,
  tab,
  autoFocus,
  value,
  onClick,
  onPointerEnter,
  end,
}: MenuRowProps) {
  return (
    <button
      type="button"
      role={role}
      className="menu-row"
      aria-checked={role === "menuitemradio" ? !!checked : undefined}
      aria-haspopup={sub ? "menu" : undefined}
      aria-expanded={sub ? !!expanded : undefined}
      tabIndex={tab ? 0 : -1}
      autoFocus={autoFocus}
      data-menu-row
      data-menu-sub={sub}
      data-menu-value={value}
      onClick={onClick}
      onPointerEnter={onPointerEnter}
    >
      <span className="grow">
        <span className="one-line">{label}</span>
        {hint && (
          <span className="hint" data-menu-hint>
            {hint}
          </span>
        )}
      </span>
      {end && <span className="end">{end}</span>}
      {checked && <Icon name="check" />}
    </button>
  );
}
