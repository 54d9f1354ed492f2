const API_KEY_MAX = 512;

export type ApiKeyCheck =
  | { readonly ok: true; readonly key: string }
  | {
      readonly ok: false;
      readonly code: "api_key_empty" | "api_key_too_long" | "api_key_whitespace";
    };

/** Whether a pasted text can be a key of an AI provider; the key without the space around it. */
export function checkApiKey(raw: string): ApiKeyCheck {
  const key = raw.trim();
  if (key === "") return { ok: false, code: "api_key_empty" };
  if (key.length > API_KEY_MAX) return { ok: false, code: "api_key_too_long" };
  if (/\s/.test(key)) return { ok: false, code: "api_key_whitespace" };
  return { ok: true, key };
}
