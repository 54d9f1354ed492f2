/*
 * Keeps named secrets as encrypted base64 text in one JSON file. Each call reads the file anew;
 * set and delete go through change, which runs reading, editing and atomic writing as one
 * serialized step. Getting and setting need encryption to be available, while listing and deleting
 * work without it, since they never decrypt.
 */
import { IpcHandlerError } from "@app/shared/ipc/errors";
import type { Logger } from "@app/shared/log";
import type { SecretsFile } from "@app/shared/persisted/files/secrets";
import { parseRow } from "@app/shared/persisted/registry";
import type { ProtectedStorage } from "@app/shell/shell";
import { writeJsonAtomic } from "../../headless/files/atomic-write.ts";
import { readJson } from "../../headless/files/read-json.ts";
import { serialized } from "../../headless/files/serialized.ts";
import { reportUnreadable } from "../../persisted/unreadable-files.ts";
import type { SecretStore } from "./secret-store.ts";

/** Tells people to paste the key again: this computer can no longer read the saved one. */
const SECRET_UNREADABLE_KEY = "publish.error.secret_unreadable";

const EMPTY: SecretsFile = { version: 1, values: {} };

const isSecretsFile = (value: unknown): value is SecretsFile =>
  parseRow("P15", value, { key: null }).ok;

/** The only reader and writer of the file. Values never reach the log. */
export function createSafeStorageSecrets(
  storage: ProtectedStorage,
  file: string,
  log: Logger,
): SecretStore {
  const valuesOf = async () => {
    const content = await readJson(file, EMPTY, isSecretsFile, (reason) =>
      reportUnreadable(file, reason, log),
    );
    return content.values;
  };

  // Null from next means nothing to change: the file isn't written and the result is false. The
  // read belongs inside the serialized step, or two changes could start from the same values and
  // the later write would lose the other's.
  const change = (next: (values: SecretsFile["values"]) => SecretsFile["values"] | null) =>
    serialized(file, async () => {
      const values = next(await valuesOf());
      if (values) await writeJsonAtomic(file, { version: 1, values } satisfies SecretsFile);
      return values !== null;
    });

  const requireEncryption = () => {
    if (storage.available()) return;
    log.warn("secrets_unavailable");
    throw new IpcHandlerError("unsupported", "secrets.error.encryption_unavailable");
  };

  return {
    async get(name) {
      requireEncryption();
      const values = await valuesOf();
      // A name such as "constructor" must not be found on the prototype.
      const stored = Object.hasOwn(values, name) ? values[name] : undefined;
      if (stored === undefined) return null;
      // A value that can't be decrypted is refused but stays in the file.
      try {
        return storage.decrypt(Buffer.from(stored, "base64"));
      } catch {
        log.warn("secret_unreadable", { name: logName(name) });
        throw new IpcHandlerError("failed", SECRET_UNREADABLE_KEY);
      }
    },

    async set(name, value) {
      requireEncryption();
      // Encrypted before the file is touched, so a failure here changes nothing.
      const stored = Buffer.from(storage.encrypt(value)).toString("base64");
      // Replacing a value keeps the name's place, on which the order of names relies.
      await change((values) => ({ ...values, [name]: stored }));
      log.info("secret_stored", { name: logName(name) });
    },

    async delete(name) {
      const removed = await change((values) => {
        if (!Object.hasOwn(values, name)) return null;
        const { [name]: _removed, ...rest } = values;
        return rest;
      });
      if (removed) log.info("secret_deleted", { name: logName(name) });
    },

    async names(prefix) {
      return Object.keys(await valuesOf()).filter((name) => name.startsWith(prefix));
    },
  };
}

/** Which hosting account a token belongs to is nobody's business in a log. */
function logName(name: string): string {
  return name.startsWith("site-token:") ? "site-token:*" : name;
}
