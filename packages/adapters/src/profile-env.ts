import { isRecord } from "@app/shared/ipc/guard-kit";
import { AdapterRefusal } from "@app/shared/runs/adapter";
import type { RunProfile } from "@app/shared/runs/adapter";
import { ERROR_CATEGORIES } from "@app/shared/runs/run-events";
import type { ErrorCategory, ProviderId } from "@app/shared/runs/run-events";
import type { AdapterDeps } from "./deps.ts";

/** The account of a run, and what its tool gets to see of it. */
export interface ProfileEnv {
  readonly env: Readonly<Record<string, string>>;
  /** For the log, which never gets a value. */
  readonly names: readonly string[];
  readonly profile: RunProfile;
}

const ACCOUNT_CODES = new Set(["google_notice_required", "google_subscription_disabled"]);

/** A refusal of the account registry, which names itself by a code. */
function refusalOf(error: unknown): AdapterRefusal | null {
  if (!(error instanceof Error) || error.name !== "ProfileError") return null;
  const { code, category } = error as { readonly code?: unknown; readonly category?: unknown };
  if (typeof code !== "string") return null;
  if (ACCOUNT_CODES.has(code)) return new AdapterRefusal("account_restricted", code);
  const known = ERROR_CATEGORIES.find((one): one is ErrorCategory => one === category);
  return new AdapterRefusal(known ?? "unknown", code);
}

/** The gate of everything that runs a tool for an account. */
export async function profileEnv(
  provider: ProviderId,
  profileId: string,
  deps: Pick<AdapterDeps, "profiles" | "envPorts">,
): Promise<ProfileEnv> {
  try {
    const profile = await deps.profiles.get(profileId);
    if (profile.provider !== provider)
      throw new AdapterRefusal("unknown", "profile_provider_mismatch");
    const prepared = await deps.profiles.prepareRun(profileId, deps.envPorts);
    const { vars, secretVars } = prepared.describe();
    return {
      env: { ...prepared.env, ...prepared.secretEnv.reveal() },
      names: [...vars, ...secretVars],
      profile,
    };
  } catch (error) {
    throw refusalOf(error) ?? error;
  }
}

/** A JSON schema as one compact text; the tools want it without the address of its dialect. */
export async function schemaText(
  path: string,
  deps: Pick<AdapterDeps, "envPorts">,
): Promise<string> {
  const text = await deps.envPorts.files.readText(path);
  try {
    const schema: unknown = JSON.parse(text ?? "");
    if (!isRecord(schema)) return JSON.stringify(schema);
    const { $schema: _dialect, ...rest } = schema;
    return JSON.stringify(rest);
  } catch {
    throw new AdapterRefusal("unknown", "schema_unreadable");
  }
}
