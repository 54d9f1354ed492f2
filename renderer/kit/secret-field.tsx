import { Field, type FieldProps } from "./form.tsx";
import { TextInput } from "./text-fields.tsx";

export interface SecretFieldProps extends Omit<FieldProps, "children"> {
  readonly name: string;
}

/** Takes a key or token. It is never shown, kept by the browser or held by a model: see `takeSecret`. */
export function SecretField({ name, ...field }: SecretFieldProps) {
  return (
    <Field {...field}>
      <TextInput type="password" name={name} autoComplete="off" spellCheck={false} />
    </Field>
  );
}

/** Reads the secret out of its form, and leaves none behind in the page, whatever becomes of it. */
export function takeSecret(form: HTMLFormElement, name: string): string {
  const field = form.elements.namedItem(name) as HTMLInputElement;
  const { value } = field;
  form.reset();
  return value;
}
