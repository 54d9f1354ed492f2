/*
 * Draws a labelled group of native radio inputs whose value is held by the host, and offers the
 * same choice to a control probe.
 */
import { classNames } from "./class-names.ts";
import { useControlProbe } from "./control-probe.ts";

export interface RadioOption<V extends string = string> {
  readonly value: V;
  readonly label: string;
}

export interface RadioGroupProps<V extends string = string> {
  /**
   * Shared by the inputs, which makes the browser treat them as one group for the arrow keys; two
   * groups in one form need different names.
   */
  readonly name: string;
  readonly label: string;
  readonly options: readonly RadioOption<V>[];
  /**
   * A value that matches no option leaves the inputs unchecked.
   */
  readonly value: V | "";
  readonly onChange: (value: V) => void;
  readonly disabled?: boolean;
  readonly className?: string;
}

export function RadioGroup<V extends string>({
  name,
  label,
  options,
  value,
  onChange,
  disabled,
  className,
}: RadioGroupProps<V>) {
  useControlProbe(label, () => {}, disabled, {
    kind: "radio",
    options,
    value,
    // The cast checks nothing: the string goes on as V without a look at the options.
    choose: (next) => onChange(next as V),
  });
  return (
    <div
      role="radiogroup"
      aria-label={label}
      aria-disabled={disabled}
      className={classNames(disabled && "is-disabled", className)}
      data-ui-radio={name}
    >
      {options.map((option) => (
        <label key={option.value} className="check-row">
          <input
            type="radio"
            className="radio"
            name={name}
            value={option.value}
            checked={option.value === value}
            onChange={() => onChange(option.value)}
            disabled={disabled}
          />
          {option.label}
        </label>
      ))}
    </div>
  );
}
