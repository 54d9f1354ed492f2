/*
 * Draws a row of tabs on the Base UI tabs and, when children are given, one panel for the current
 * tab. The host holds the value: a press reports the new one, and the selection moves when it
 * comes back as a prop. The panel is keyed by the value, so its content mounts afresh on a change
 * of tab and loses its local state.
 */
import { Tabs as Primitive } from "@base-ui/react/tabs";
import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { useControlProbe } from "./control-probe.ts";
import { Icon, type IconName } from "./icon.tsx";

export interface TabOption<V extends string = string> {
  readonly value: V;
  readonly label: string;
  readonly icon?: IconName;
  /** The address of a small image. */
  readonly mark?: string;
}

export interface TabsProps<V extends string = string> {
  readonly label: string;
  readonly options: readonly TabOption<V>[];
  readonly value: V;
  readonly onChange: (value: V) => void;
  readonly disabled?: boolean;
  /**
   * Becomes part of a class name: "underline" gives tabs-underline.
   */
  readonly look?: "segmented" | "underline";
  /** One line that scrolls, with long labels cut. */
  readonly nowrap?: boolean;
  /** The panel of the current tab. */
  readonly children?: ReactNode;
  /**
   * Goes on the root around both tabs and panel, not on the tab list.
   */
  readonly className?: string;
}

export function Tabs<V extends string>({
  label,
  options,
  value,
  onChange,
  disabled,
  look = "segmented",
  nowrap,
  children,
  className,
}: TabsProps<V>) {
  useControlProbe(label, () => {}, disabled, {
    kind: "tab",
    options: options.map((option) => ({ value: option.value, label: option.label })),
    value,
    choose: (next) => onChange(next as V),
  });
  return (
    <Primitive.Root
      className={className}
      value={value}
      onValueChange={(next: V) => {
        // Choosing the current tab again is not reported. The probe's choose has no such check and
        // can pass on the value that is already set.
        if (next !== value) onChange(next);
      }}
    >
      <Primitive.List
        className={classNames("tabs", `tabs-${look}`, nowrap && "tabs-nowrap")}
        aria-label={label}
      >
        {options.map((option) => (
          <Primitive.Tab
            key={option.value}
            className="tab"
            value={option.value}
            disabled={disabled}
            title={nowrap ? option.label : undefined}
          >
            {option.icon && <Icon name={option.icon} />}
            {option.mark && (
              <img src={option.mark} alt="" width={16} height={16} draggable={false} />
            )}
            <span className="one-line">{option.label}</span>
          </Primitive.Tab>
        ))}
      </Primitive.List>
      {children !== undefined && (
        <Primitive.Panel key={value} value={value} className="tab-panel">
          {children}
        </Primitive.Panel>
      )}
    </Primitive.Root>
  );
}
