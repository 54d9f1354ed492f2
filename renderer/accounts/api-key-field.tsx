import type { ProviderId } from "@app/shared/runs/run-events";
import { Field } from "../kit/form.tsx";
import { TextInput } from "../kit/text-fields.tsx";

const KEY_LABEL_KEYS: Readonly<Record<ProviderId, string>> = {
  claude: "ui.accounts.keyLabelClaude",
  codex: "ui.accounts.keyLabelCodex",
  antigravity: "ui.accounts.keyLabel",
};

export function ApiKeyField({ provider }: { readonly provider: ProviderId }) {
  return (
    <Field labelKey={KEY_LABEL_KEYS[provider]} className="grow">
      <TextInput type="password" name="apiKey" autoComplete="off" spellCheck={false} />
    </Field>
  );
}

/** Reads the key out of the form, and leaves none behind in the page, whatever becomes of it. */
export function takeApiKey(form: HTMLFormElement): string {
  const field = form.elements.namedItem("apiKey") as HTMLInputElement;
  const { value } = field;
  form.reset();
  return value;
}
