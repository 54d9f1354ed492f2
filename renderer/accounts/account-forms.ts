/*
 * Turns what a person types about an account into bridge calls. Names and keys are checked before
 * anything is sent; a bad one is told through fail and ends the action with false. A refused call
 * goes through refuse, which also gives false, while an accepted one updates the listed profiles
 * through upsert or patch and gives true. Nothing is kept here: the list and the error belong to
 * whoever supplies the context.
 */
import { checkApiKey } from "@app/shared/check-api-key";
import type { ProfileView } from "@app/shared/ipc/accounts";
import type { IpcError } from "@app/shared/ipc/errors";
import type { ProfileMode } from "@app/shared/runs/error-cards";
import type { ProviderId } from "@app/shared/runs/run-events";
import type { PageBridge } from "../foundation/page-bridge.ts";

/** How an account of each AI can be used; the first is offered first. */
export const ACCOUNT_MODES: Readonly<Record<ProviderId, readonly ProfileMode[]>> = {
  claude: ["login", "apiKey"],
  codex: ["login", "apiKey"],
  antigravity: ["subscription", "apiKey"],
};

const ACCOUNT_LABEL_MAX = 200;

const API_KEY_ERROR_KEYS = {
  api_key_empty: "ui.accounts.keyEmpty",
  api_key_whitespace: "ui.accounts.keyWhitespace",
  api_key_too_long: "ui.accounts.keyTooLong",
} as const;

interface AccountFormsContext {
  readonly bridge: PageBridge;
  readonly fail: (errorKey?: string) => void;
  /**
   * The literal return types false here and true on upsert let an action hand the callback's
   * result on as its own answer.
   */
  readonly refuse: (error: IpcError) => false;
  readonly upsert: (profile: ProfileView) => true;
  readonly patch: (profileId: string, part: Partial<ProfileView>) => void;
  readonly login: (profileId: string) => Promise<void>;
}

/** What people type about their accounts. Each action answers whether its form is done with. */
export function accountForms(context: AccountFormsContext) {
  const { bridge, fail, refuse, upsert, patch, login } = context;

  /** The name as it is kept; a name that won't do is told. */
  function checkedLabel(raw: string): string | undefined {
    const label = raw.trim();
    // The trimmed name counts, in UTF-16 units: 200 pass, 201 do not.
    if (label !== "" && label.length <= ACCOUNT_LABEL_MAX) return label;
    fail("ui.accounts.labelInvalid");
    return undefined;
  }

  function checkedKey(raw: string): string | undefined {
    const check = checkApiKey(raw);
    if (check.ok) return check.key;
    fail(API_KEY_ERROR_KEYS[check.code]);
    return undefined;
  }

  return {
    async add(
      provider: ProviderId,
      mode: ProfileMode,
      rawLabel: string,
      rawKey = "",
    ): Promise<boolean> {
      const label = checkedLabel(rawLabel);
      if (label === undefined) return false;
      // Antigravity with "login", for example, is turned down here without a call, as its list
      // holds only "subscription" and "apiKey".
      if (!ACCOUNT_MODES[provider].includes(mode)) {
        fail("ui.error.invalid_request");
        return false;
      }
      // An antigravity account in apiKey mode is added without a key: rawKey is neither checked
      // nor sent, and no login follows.
      const withKey = mode === "apiKey" && provider !== "antigravity";
      const key = withKey ? checkedKey(rawKey) : undefined;
      // An undefined key alone does not stop the action, since it also stands for a mode that
      // needs none.
      if (withKey && key === undefined) return false;
      const answer = await bridge.invoke("accounts.add", {
        provider,
        mode,
        label,
        ...(key !== undefined && { key }),
      });
      if (!answer.ok) return refuse(answer.error);
      const { profile } = answer.data;
      upsert(profile);
      // The profile is listed before its login starts. A refused login does not turn the answer to
      // false, because the account exists by then and adding it again would make a second one.
      if (mode !== "apiKey") await login(profile.id);
      return true;
    },

    async rename(profileId: string, rawLabel: string): Promise<boolean> {
      const label = checkedLabel(rawLabel);
      if (label === undefined) return false;
      const answer = await bridge.invoke("accounts.rename", { profileId, label });
      return answer.ok ? upsert(answer.data.profile) : refuse(answer.error);
    },

    async setApiKey(profileId: string, rawKey: string): Promise<boolean> {
      const key = checkedKey(rawKey);
      if (key === undefined) return false;
      const answer = await bridge.invoke("accounts.setApiKey", { profileId, key });
      if (!answer.ok) return refuse(answer.error);
      patch(profileId, { hasApiKey: true, loginState: "logged_in" });
      return true;
    },

    /** Without a name, the AI tool's own default again. */
    async setModel(profileId: string, model: string): Promise<boolean> {
      const answer = await bridge.invoke("accounts.setModel", {
        profileId,
        model: model.trim() || null,
      });
      return answer.ok ? upsert(answer.data.profile) : refuse(answer.error);
    },
  };
}
