import type { ProviderId } from "@app/shared/runs/run-events";

export const API_KEY_SECRET_PREFIX: Readonly<Record<ProviderId, string>> = {
  claude: "anthropic-api-key:",
  codex: "openai-api-key:",
  antigravity: "gemini-api-key:",
};

/** The name under which an account's key is kept in the secret store. */
export const apiKeySecretName = (profile: {
  readonly id: string;
  readonly provider: ProviderId;
}): string => API_KEY_SECRET_PREFIX[profile.provider] + profile.id;
