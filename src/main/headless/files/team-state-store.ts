import { join } from "node:path";
import { jsonText } from "./atomic-write.ts";
import { loadJson } from "./file-store.ts";
import { writeAtomic } from "./atomic-write-sync.ts";

export const TEAM_DIR = ".team";
const STATE_FILE = "state.json";

/** The state of a project's team run. It looks at no field: the team run judges what it loads. */
export function createStateStore(project: string) {
  const file = join(project, TEAM_DIR, STATE_FILE);
  return {
    /** Null without a file; a record that is no state when the file cannot be read. */
    async load(): Promise<unknown> {
      try {
        return loadJson(file);
      } catch {
        return { unreadable: true };
      }
    },
    async save(state: unknown): Promise<void> {
      writeAtomic(file, jsonText(state));
    },
  };
}
