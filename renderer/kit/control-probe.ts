export interface ProbeDescriptor {
  readonly kind: "select" | "tab" | "radio" | "text";
  readonly options?: readonly { readonly value: string; readonly label: string }[];
  readonly value: string;
  /** Makes that choice as the person would. */
  readonly choose: (value: string) => void;
  readonly title?: string;
}

export interface ProbedControl {
  readonly label: string;
  readonly activate: ((...args: never[]) => unknown) | undefined;
  readonly disabled: boolean | undefined;
  readonly descriptor: ProbeDescriptor | undefined;
}

type Observer = (control: ProbedControl) => void;

const observers = new Set<Observer>();

/** Hears every control as it is drawn, under its label. Without an observer a control costs nothing. */
export function observeControls(observer: Observer): () => void {
  observers.add(observer);
  return () => void observers.delete(observer);
}

/** Makes an interactive control known under its label. It changes nothing that the control does. */
export function useControlProbe(
  label: string,
  activate?: ProbedControl["activate"],
  disabled?: boolean,
  descriptor?: ProbeDescriptor,
): void {
  for (const observer of observers) observer({ label, activate, disabled, descriptor });
}
