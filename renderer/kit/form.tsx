/*
 * Provides a form shell and a labelled field. The shell hands the live form element to its caller
 * by two ways, the submit event and the control probe, so values are read from the elements and no
 * state is kept here. The field passes its error state down through FieldInvalid and gives the
 * message its own line.
 */
import type { ReactNode } from "react";
import { useT } from "../foundation/text.tsx";
import { classNames } from "./class-names.ts";
import { useControlProbe } from "./control-probe.ts";
import { ErrorLine } from "./text.tsx";
import { FieldInvalid } from "./text-fields.tsx";

export interface FormProps {
  readonly name: string;
  /** Reads the named fields from the form's `elements`. */
  readonly onSubmit: (form: HTMLFormElement) => void;
  readonly className?: string;
  readonly children: ReactNode;
}

export function Form({ name, onSubmit, className, children }: FormProps) {
  // A probe has to pass the form element; without one nothing is submitted.
  useControlProbe(`form:${name}`, (form?: HTMLFormElement) => {
    if (form) onSubmit(form);
  });
  return (
    <form
      name={name}
      className={className}
      onSubmit={(event) => {
        // Otherwise the browser would navigate on submit.
        event.preventDefault();
        onSubmit(event.currentTarget);
      }}
    >
      {children}
    </form>
  );
}

export interface FieldProps {
  readonly labelKey: string;
  readonly errorKey?: string;
  readonly className?: string;
  readonly children: ReactNode;
}

/** A control under its label: a press on the words goes to the control. */
export function Field({ labelKey, errorKey, className, children }: FieldProps) {
  const t = useT();
  return (
    <label className={classNames("field", className)}>
      <span className="label">{t(labelKey)}</span>
      <FieldInvalid value={!!errorKey}>{children}</FieldInvalid>
      <ErrorLine errorKey={errorKey} />
    </label>
  );
}
