import { Checkbox as Primitive } from "@base-ui/react/checkbox";
import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { useControlProbe } from "./control-probe.ts";
import { Icon } from "./icon.tsx";

export interface CheckboxProps {
  readonly checked: boolean;
  readonly onChange: (checked: boolean) => void;
  readonly disabled?: boolean;
  readonly name?: string;
  readonly label: string;
}

export function Checkbox({ checked, onChange, disabled, name, label }: CheckboxProps) {
  return (
    <Primitive.Root
      className="check"
      checked={checked}
      onCheckedChange={(next) => onChange(next)}
      disabled={disabled}
      name={name}
      aria-label={label}
    >
      <Icon name="check" size={12} />
    </Primitive.Root>
  );
}

/** A checkbox with its words beside it, for lists of options. */
export function CheckRow(props: CheckboxProps) {
  return (
    <label className="check-row">
      <Checkbox {...props} />
      {props.label}
    </label>
  );
}

export interface ChoiceProps extends CheckboxProps {
  /** What the card shows beside the box; the label when there is nothing else. */
  readonly children?: ReactNode;
  readonly title?: string;
  readonly className?: string;
}

/** A card that is ticked as a whole. */
export function Choice({ children, title, className, ...box }: ChoiceProps) {
  const { label, checked, disabled, onChange } = box;
  useControlProbe(label, () => onChange(!checked), disabled);
  return (
    <label
      className={classNames("choice", disabled && "is-disabled", className)}
      title={title}
      data-ui-choice={checked ? "on" : "off"}
    >
      <Checkbox {...box} />
      {children ?? <span className="label">{label}</span>}
    </label>
  );
}
