import type { ProfileState } from "@app/shared/persisted/files/profiles";

/** Where the AI accounts are kept. A damaged file is refused with "profiles_unreadable". */
export interface ProfileStore {
  /** Null when nothing is stored yet. */
  load(): Promise<ProfileState | null>;
  save(state: ProfileState): Promise<void>;
  /** Reads, changes and writes in one go; a change that answers null writes nothing. */
  update?(change: (current: ProfileState | null) => ProfileState | null): Promise<void>;
}
