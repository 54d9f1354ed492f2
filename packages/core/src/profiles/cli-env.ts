/*
 * Builds the environment variables with which a provider's tool runs as one account, keeping
 * secret ones apart so that printing them shows no value. cliEnvFor sends the account through
 * environmentOf, which checks provider, mode and folder, fetches the stored key for an apiKey
 * account and, for antigravity, brings the settings file in order. The result then passes through
 * logged, which records the variable names and hands it on. usualEnv goes straight to logged with
 * an empty environment.
 */
import { parseRecord } from "@app/shared/foreign-json";
import type { EventLog } from "@app/shared/log";
import type { Profile } from "@app/shared/persisted/files/profiles";
import type { FileStore } from "../files/file-store.ts";
import { apiKeySecretName } from "./api-key.ts";
import { ProfileError } from "./profile-error.ts";

type Variables = Readonly<Record<string, string>>;

/** Secret variables. However it is printed or turned into text, it shows names only. */
export interface SecretEnv {
  reveal(): Variables;
  names(): readonly string[];
}

/** The variables of one account's runs. */
export interface CliEnv {
  readonly env: Variables;
  readonly secretEnv: SecretEnv;
  /** Names only. */
  describe(): { readonly vars: readonly string[]; readonly secretVars: readonly string[] };
}

/** What preparing an account's environment needs. */
export interface EnvPorts {
  readonly files: Pick<FileStore, "join" | "readText" | "writeText" | "ensureDir">;
  /** Null for a missing secret. */
  readonly secrets: { get(name: string): Promise<string | null> };
  readonly log: EventLog;
}

const REDACTED = "[redacted]";

export function createSecretEnv(values: Variables): SecretEnv {
  // A frozen copy, so later changes to the caller's object don't reach it and reveal can hand out
  // the same object each time.
  const kept = Object.freeze({ ...values });
  // JSON and Node's inspect both get this form, for example GEMINI_API_KEY with the value
  // "[redacted]".
  const masked = () => Object.fromEntries(Object.keys(kept).map((name) => [name, REDACTED]));
  return Object.freeze({
    reveal: () => kept,
    names: () => Object.keys(kept),
    toJSON: masked,
    toString: () => REDACTED,
    [Symbol.for("nodejs.util.inspect.custom")]: masked,
  });
}

function createCliEnv(env: Variables, secrets: Variables = {}): CliEnv {
  const secretEnv = createSecretEnv(secrets);
  return {
    env: Object.freeze({ ...env }),
    secretEnv,
    describe: () => ({ vars: Object.keys(env), secretVars: secretEnv.names() }),
  };
}

/** The environment in which a tool works for this account. */
export async function cliEnvFor(profile: Profile, ports: EnvPorts): Promise<CliEnv> {
  return logged(profile, await environmentOf(profile, ports), ports.log);
}

/** The tool's own login in its usual place: nothing needs to be said. */
export const usualEnv = (profile: Profile, log: EventLog): CliEnv =>
  logged(profile, createCliEnv({}), log);

async function environmentOf(profile: Profile, ports: EnvPorts): Promise<CliEnv> {
  const { provider, mode } = profile;
  if (provider === "antigravity" && mode === "subscription") return createCliEnv({});
  // The subscription has returned by now, so antigravity is left with apiKey alone, while claude
  // and codex may also use a login.
  if (mode !== "apiKey" && (mode !== "login" || provider === "antigravity"))
    throw new ProfileError("invalid_profile", profile.id);
  const { folder } = profile;
  if (folder === undefined || folder.trim() === "")
    throw new ProfileError("invalid_profile", profile.id);
  // Fetched before the switch, so that a missing key is refused before the antigravity settings
  // are touched.
  const key = mode === "apiKey" ? await storedKey(profile, ports) : null;
  switch (provider) {
    case "claude":
      return createCliEnv(
        { CLAUDE_CONFIG_DIR: folder },
        key === null ? {} : { ANTHROPIC_API_KEY: key },
      );
    case "codex":
      return createCliEnv({ CODEX_HOME: folder }, key === null ? {} : { CODEX_API_KEY: key });
    case "antigravity":
      await ensureAgySettings(ports.files, folder, profile.id);
      // Both home variables name the folder under which the settings file was just written.
      return createCliEnv(
        { USERPROFILE: folder, HOME: folder },
        key === null ? {} : { GEMINI_API_KEY: key },
      );
  }
}

async function storedKey(profile: Profile, { secrets }: EnvPorts): Promise<string> {
  const key = await secrets.get(apiKeySecretName(profile));
  // A blank key counts as missing; any other is returned untrimmed.
  if (key === null || key.trim() === "") throw new ProfileError("api_key_missing", profile.id);
  return key;
}

function logged(profile: Profile, env: CliEnv, log: EventLog): CliEnv {
  // Only names are taken from describe, so no value reaches the log.
  const { vars, secretVars } = env.describe();
  log.info("profiles.env_built", {
    profileId: profile.id,
    provider: profile.provider,
    mode: profile.mode,
    vars: vars.join(","),
    secretVars: secretVars.join(","),
  });
  return env;
}

/** Antigravity takes a key only when its settings name the provider that the key is for. */
export async function ensureAgySettings(
  files: EnvPorts["files"],
  folder: string,
  profileId: string,
): Promise<void> {
  const dir = files.join(folder, ".gemini", "antigravity-cli");
  const file = files.join(dir, "settings.json");
  const settings = parseSettings(await files.readText(file), profileId);
  // Nothing is written when the provider is already named, which leaves the file's own formatting
  // alone.
  if (settings.modelProvider === "gemini") return;
  await files.ensureDir(dir);
  // The other settings are carried over: {"theme":"dark"} becomes theme "dark" plus modelProvider
  // "gemini".
  await files.writeText(
    file,
    `${JSON.stringify({ ...settings, modelProvider: "gemini" }, null, 2)}\n`,
  );
}

function parseSettings(text: string | null, profileId: string): Readonly<Record<string, unknown>> {
  // A missing file counts as empty settings and is created later; a text that gives no record
  // stops here, before it could be overwritten.
  const settings = text === null ? {} : parseRecord(text);
  if (!settings) throw new ProfileError("agy_settings_unreadable", profileId);
  return settings;
}
