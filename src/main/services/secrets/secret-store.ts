/** Keys and tokens, each encrypted for this person on this computer. */
export interface SecretStore {
  /** Null when no such name is stored. */
  get(name: string): Promise<string | null>;
  set(name: string, value: string): Promise<void>;
  delete(name: string): Promise<void>;
  /** The stored names that begin with the prefix, in the order in which they were first stored. */
  names(prefix: string): Promise<readonly string[]>;
}
