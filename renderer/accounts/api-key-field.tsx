/*
 * Pairs the API key input with its reader: both use the field name "apiKey", so `takeApiKey` finds
 * what `ApiKeyField` rendered, and the name must change in both places.
 */
import type { ProviderId } from "@app/shared/runs/run-events";
import { SecretField, takeSecret } from "../kit/secret-field.tsx";

const KEY_LABEL_KEYS: Readonly<Record<ProviderId, string>> = {
  claude: "ui.accounts.keyLabelClaude",
  codex: "ui.accounts.keyLabelCodex",
  antigravity: "ui.accounts.keyLabel",
};

export function ApiKeyField({ provider }: { readonly provider: ProviderId }) {
  return <SecretField name="apiKey" labelKey={KEY_LABEL_KEYS[provider]} className="grow" />;
}

export const takeApiKey = (form: HTMLFormElement): string => takeSecret(form, "apiKey");
