/*
 * Gives tests a wake port that remembers nothing, so view reports both providers on even after
 * setEnabled has answered otherwise, and a model port that knows no models.
 */
import type { ModelInfoPort } from "../profile-views.ts";
import type { WakePort } from "../wake-port.ts";

/** For tests of accounts that are about something else. */
export const quietWake: WakePort = {
  observe: async () => {},
  view: async () => ({ enabled: { claude: true, codex: true }, slots: [] }),
  setEnabled: async (provider, enabled) => ({
    enabled: { claude: true, codex: true, [provider]: enabled },
    slots: [],
  }),
};

export const noModels: ModelInfoPort = { choices: async () => [], resolve: async () => null };
