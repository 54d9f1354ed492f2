import type { AriaAttributes, AriaRole, MouseEvent, ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { useControlProbe } from "./control-probe.ts";
import { dataPropsOf, type DataProps } from "./data-props.ts";
import { Icon, type IconName } from "./icon.tsx";
import { isSecondPress } from "./second-press.ts";

export type ButtonKind = "primary" | "secondary" | "ghost" | "danger" | "rail";
export type ControlSize = "md" | "sm";

interface ButtonLook {
  readonly kind?: ButtonKind;
  readonly size?: ControlSize;
  readonly disabled?: boolean;
  /** Work that this button started is going on: it keeps its place and the focus, and takes no press. */
  readonly busy?: boolean;
  /** Tells the pressed state, and looks chosen. */
  readonly pressed?: boolean;
  /** Looks chosen. */
  readonly selected?: boolean;
  readonly title?: string;
  readonly className?: string;
  readonly "aria-expanded"?: boolean;
  readonly onClick?: (event: MouseEvent<HTMLButtonElement>) => void;
}

export interface ButtonProps extends ButtonLook, DataProps {
  readonly children?: ReactNode;
  readonly icon?: IconName;
  readonly iconAfter?: IconName;
  /** The submit button of the form around it. */
  readonly submit?: boolean;
  readonly autoFocus?: boolean;
  readonly role?: AriaRole;
  readonly "aria-current"?: AriaAttributes["aria-current"];
  readonly "aria-selected"?: boolean;
  readonly probeLabel?: string;
}

/** The words among a button's children. */
function plainText(children: ReactNode): string {
  if (typeof children === "string") return children;
  if (typeof children === "number") return String(children);
  return Array.isArray(children) ? children.map(plainText).join("") : "";
}

function lookOf({ kind, size, selected, className }: ButtonLook, icon: boolean): string {
  return classNames(
    "btn",
    icon && "btn-icon",
    `btn-${kind}`,
    size === "sm" && "btn-sm",
    selected && "is-selected",
    className,
  );
}

export function Button({
  children,
  icon,
  iconAfter,
  submit = false,
  autoFocus,
  role,
  probeLabel,
  ...look
}: ButtonProps) {
  const { kind = "secondary", size = "md", disabled, busy, pressed, title, onClick } = look;
  useControlProbe(probeLabel ?? plainText(children), onClick, disabled || busy);
  const iconSize = kind === "rail" && size === "md" ? 18 : 16;
  return (
    <button
      {...dataPropsOf(look)}
      type={submit ? "submit" : "button"}
      className={lookOf({ ...look, kind, size }, false)}
      onClick={pressOf(look)}
      disabled={disabled}
      autoFocus={autoFocus}
      title={title}
      role={role}
      aria-pressed={pressed}
      aria-busy={busy || undefined}
      aria-disabled={busy || undefined}
      aria-current={look["aria-current"]}
      aria-expanded={look["aria-expanded"]}
      aria-selected={look["aria-selected"]}
    >
      {busy ? (
        <span className="spinner" aria-hidden />
      ) : (
        icon && <Icon name={icon} size={iconSize} />
      )}
      {children}
      {iconAfter && <Icon name={iconAfter} />}
    </button>
  );
}

export interface IconButtonProps extends ButtonLook, DataProps {
  /** The accessible name, and the title under the pointer unless `title` says another. */
  readonly "aria-label": string;
  readonly icon?: IconName;
  readonly children?: ReactNode;
  readonly "aria-current"?: AriaAttributes["aria-current"];
  readonly "aria-describedby"?: string;
}

export function IconButton({ icon, children, ...look }: IconButtonProps) {
  const { kind = "ghost", size = "md", disabled, busy, pressed, onClick } = look;
  const label = look["aria-label"];
  useControlProbe(label, onClick, disabled || busy);
  const content = icon ? <Icon name={icon} size={size === "sm" ? 16 : 18} /> : children;
  return (
    <button
      {...dataPropsOf(look)}
      type="button"
      className={lookOf({ ...look, kind, size }, true)}
      onClick={pressOf(look)}
      disabled={disabled}
      title={look.title ?? label}
      aria-label={label}
      aria-pressed={pressed}
      aria-busy={busy || undefined}
      aria-disabled={busy || undefined}
      aria-current={look["aria-current"]}
      aria-expanded={look["aria-expanded"]}
      aria-describedby={look["aria-describedby"]}
    >
      {busy ? <span className="spinner" aria-hidden /> : content}
    </button>
  );
}

/** A press that is not taken: it does nothing, not even what the form or the popover around it would do. */
function refuse(event: MouseEvent): void {
  event.preventDefault();
  event.stopPropagation();
}

/** What a press does. A button that opens something stays with the first of two. */
function pressOf({ busy, onClick, "aria-expanded": expanded }: ButtonLook): ButtonLook["onClick"] {
  if (busy) return refuse;
  if (expanded === undefined) return onClick;
  return (event) => (isSecondPress(event.nativeEvent) ? refuse(event) : onClick?.(event));
}
