import type { ProviderId } from "@app/shared/runs/run-events";

export const API_KEY_SECRET_PREFIX: Readonly<Record<ProviderId, string>> = {
  claude: "anthropic-api-key:",
  codex: "openai-api-key:",
  antigravity: "gemini-api-key:",
};

const API_KEY_MAX = 512;

/** The name under which an account's key is kept in the secret store. */
export const apiKeySecretName = (profile: {
  readonly id: string;
  readonly provider: ProviderId;
}): string => API_KEY_SECRET_PREFIX[profile.provider] + profile.id;

export type ApiKeyCheck =
  | { readonly ok: true; readonly key: string }
  | {
      readonly ok: false;
      readonly code: "api_key_empty" | "api_key_too_long" | "api_key_whitespace";
    };

export function checkApiKey(raw: string): ApiKeyCheck {
  const key = raw.trim();
  if (key === "") return { ok: false, code: "api_key_empty" };
  if (key.length > API_KEY_MAX) return { ok: false, code: "api_key_too_long" };
  if (/\s/.test(key)) return { ok: false, code: "api_key_whitespace" };
  return { ok: true, key };
}
