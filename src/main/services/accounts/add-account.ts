/*
 * Adds an account in an order that leaves little to undo: the input is checked first, then the
 * folder is made, then the registry adds the profile through a hook that stores the API key. The
 * `keyed` variable carries the outcome of that hook to the catch block, which removes the folder
 * and the key and throws the first error on. A bad key and a failed secret write reach the caller
 * as `ProfileError` codes.
 */
import { randomBytes } from "node:crypto";
import { mkdir, rmdir } from "node:fs/promises";
import { join } from "node:path";
import { apiKeySecretName } from "@app/core/profiles/api-key";
import { checkApiKey } from "@app/shared/check-api-key";
import { ProfileError } from "@app/core/profiles/profile-error";
import type { ProfileRegistry } from "@app/core/profiles/profile-registry";
import type { IpcRequest } from "@app/shared/ipc/channels";
import type { Logger } from "@app/shared/log";
import type { Profile } from "@app/shared/persisted/files/profiles";
import { swallow } from "../../log/describe-error.ts";
import type { SecretStore } from "../secrets/secret-store.ts";
import { notAllowed } from "./refusal.ts";

export interface AddAccountDeps {
  readonly registry: Pick<ProfileRegistry, "add">;
  readonly secrets: Pick<SecretStore, "set" | "delete">;
  /** Where accounts get folders of their own. */
  readonly profilesDir: () => string;
  readonly log: Logger;
}

/**
 * Four bytes give eight hex digits, so a folder is named like `claude-09af3c1e`.
 */
const randomFolderId = (): string => randomBytes(4).toString("hex");

/** The key as it is stored, or the refusal that tells what is wrong with it. */
export function soundApiKey(raw: string, profileId?: string): string {
  const checked = checkApiKey(raw);
  if (!checked.ok) throw new ProfileError(checked.code, profileId);
  return checked.key;
}

export async function storeApiKey(
  { secrets, log }: Pick<AddAccountDeps, "log"> & { readonly secrets: Pick<SecretStore, "set"> },
  profile: Profile,
  key: string,
): Promise<void> {
  try {
    await secrets.set(apiKeySecretName(profile), key);
  } catch (error) {
    swallow(log, "accounts_key_store_failed", error);
    throw new ProfileError("api_key_store_failed", profile.id);
  }
}

/** Adds an account with a folder and, where it has one, its key; whatever fails, nothing of it stays. */
export async function addAccount(
  deps: AddAccountDeps,
  { provider, mode, label, key }: IpcRequest<"accounts.add">,
): Promise<Profile> {
  const { registry, secrets, log } = deps;
  const isKeyed = mode === "apiKey" && provider !== "antigravity";
  if (key !== undefined && !isKeyed) throw notAllowed();
  // A missing key is checked as an empty string, and this happens before the folder exists, so a
  // refusal here has nothing to undo.
  const sound = isKeyed ? soundApiKey(key ?? "") : null;

  // Only an Antigravity subscription goes without a folder; the same provider in another mode gets
  // one.
  const ownFolder = provider !== "antigravity" || mode !== "subscription";
  const folder = ownFolder ? join(deps.profilesDir(), `${provider}-${randomFolderId()}`) : null;
  if (folder !== null) {
    await mkdir(deps.profilesDir(), { recursive: true });
    await mkdir(folder); // refused when it is there: two accounts must not share one
  }

  let keyed: Profile | null = null;
  try {
    const profile = await registry.add(
      { provider, mode, label, ...(folder !== null && { folder }) },
      {
        beforeSave: async (planned) => {
          if (sound === null) return;
          await storeApiKey(deps, planned, sound);
          // Set only after the store succeeded, so the rollback deletes no key that was never
          // written.
          keyed = planned;
        },
      },
    );
    log.info("accounts_added", { profileId: profile.id, provider, mode });
    if (keyed) log.info("accounts_key_stored", { profileId: profile.id });
    return profile;
  } catch (error) {
    if (folder !== null) await rmdir(folder).catch(() => {}); // one with something in it stays
    if (keyed) await dropKey(secrets, keyed, log);
    throw error;
  }
}

async function dropKey(
  secrets: Pick<SecretStore, "delete">,
  profile: Profile,
  log: Logger,
): Promise<void> {
  try {
    await secrets.delete(apiKeySecretName(profile));
  } catch {
    // A failed delete is only logged, since throwing here would hide the error that caused the
    // rollback.
    log.warn("accounts_key_rollback_failed", { profileId: profile.id });
  }
}
