/*
 * Wraps the native input and textarea so that both take their invalid state from the surrounding
 * field and can be driven by a control probe. Text from a probe goes through the same onChange as
 * typing, inside a minimal event object.
 */
import { createContext, use, type ChangeEvent, type ComponentProps } from "react";
import { classNames } from "./class-names.ts";
import { useControlProbe } from "./control-probe.ts";

/** Whether the field around a control says that its value won't do. */
export const FieldInvalid = createContext(false);

interface ProbedField {
  readonly value?: ComponentProps<"input">["value"];
  readonly disabled?: boolean;
  readonly probeLabel?: string;
}

function useFieldProbe<E>(
  { value, disabled, probeLabel }: ProbedField,
  onChange: ((event: ChangeEvent<E>) => void) | undefined,
): void {
  // Without a label or an onChange no press action is passed, but the hook still has to run on
  // each render.
  useControlProbe(probeLabel ?? "", probeLabel && onChange ? () => {} : undefined, disabled, {
    kind: "text",
    value: value === undefined ? "" : String(value),
    choose(text) {
      // Holds nothing but value, so an onChange reached by a probe can rely on no other property
      // of the target.
      const target = { value: text };
      onChange?.({ target, currentTarget: target } as unknown as ChangeEvent<E>);
    },
  });
}

export interface TextInputProps extends ComponentProps<"input"> {
  readonly probeLabel?: string;
}

export function TextInput({ probeLabel, className, type = "text", ...native }: TextInputProps) {
  // Set before the caller's props are spread, so an explicit aria-invalid wins.
  const invalid = use(FieldInvalid);
  useFieldProbe({ ...native, probeLabel }, native.onChange);
  return (
    <input
      aria-invalid={invalid || undefined}
      {...native}
      type={type}
      className={classNames("input", className)}
    />
  );
}

export interface TextAreaProps extends ComponentProps<"textarea"> {
  readonly minRows?: number;
  readonly maxRows?: number;
  readonly probeLabel?: string;
}

/** Grows with what is typed, from its fewest rows to its most. */
export function TextArea({
  minRows = 2,
  maxRows = 10,
  probeLabel,
  className,
  style,
  ...native
}: TextAreaProps) {
  const invalid = use(FieldInvalid);
  useFieldProbe({ ...native, probeLabel }, native.onChange);
  // For 2 rows this gives calc(2lh + 1rem + 2px). With minRows 12 and the default maxRows of 10,
  // the maximum is raised to 12 rows.
  const height = (rows: number) => `calc(${rows}lh + 1rem + 2px)`;
  return (
    <textarea
      aria-invalid={invalid || undefined}
      {...native}
      rows={minRows}
      className={classNames("textarea", className)}
      style={{
        ...style,
        minHeight: height(minRows),
        maxHeight: height(Math.max(minRows, maxRows)),
      }}
    />
  );
}
