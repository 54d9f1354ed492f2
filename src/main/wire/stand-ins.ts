import { IpcHandlerError } from "@app/shared/ipc/errors";
import { notAllowed } from "../services/accounts/refusal.ts";
import type { WakePort } from "../services/accounts/wake-port.ts";
import type { FileViewer } from "../services/files/files.ts";
import type { ChatDeps, ChatPosts, ChatTeam } from "../services/chat/ports.ts";
import type { TaskCopies, TaskMerge } from "../services/tasks/ports.ts";
import type { Signals, Updater } from "./process-ports.ts";

/**
 * What stands in for services that are still to come: each answers as things are without it. Whoever adds
 * the service deletes its stand-in here, and gives the real one wherever the compiler then misses it.
 */
const notThere = () => Promise.reject(new IpcHandlerError("not_implemented"));

/** No project can be copied, so every task works in the project's own folder. */
export const noCopies: TaskCopies = {
  canAdd: async () => ({ ok: false }),
  create: notThere,
  prepareRun: notThere,
  unmergedTip: async () => null,
  isClosing: () => false,
  close: notThere,
};

export const noMerges: TaskMerge = {
  auto: async () => {},
  isMerging: () => false,
  viewState: async () => "idle",
};

/** No team is active, none can be started, and the AI of a chat is told of none. */
export const noTeam = {
  isActive: () => false,
  activeCount: () => 0,
  phase: () => null,
  runState: () => null,
  view: () => null,
  start: async () => ({ ok: false, key: "team.error.other" }),
  inLeadNote: { noTeam: true },
  runSummary: async () => null,
} satisfies ChatTeam & Record<string, unknown>;

/** No preview of a project runs. */
export const noPreviews = { isRunning: () => false };

/** No chat writes posts, and none waits to be published. */
export const noPosts = {
  instructions: () => null,
  knowsStyle: () => false,
  keptPosts: () => [],
  blockTexts: () => [],
  held: async () => 0,
} satisfies ChatPosts & Record<string, unknown>;

/** Neither posting nor the company's guide has a folder of its own to chat in. */
export const noInternalProject = () => null;

export const noCompany = {
  guidePrompt: notThere,
  brandVoice: () => "",
} satisfies ChatDeps["company"] & Record<string, unknown>;

/** Nobody draws documents; the page is told what the file is, and nothing more. */
export const noViewer: FileViewer = {
  handles: () => true,
  close: () => 0,
  show: async () => "ok",
};

/** No account's usage window is started early, and that can't be switched on. */
export const noWake: WakePort = {
  observe: async () => {},
  view: async () => ({ enabled: { claude: true, codex: true }, slots: [] }),
  setEnabled: async () => {
    throw notAllowed();
  },
};

/** Nobody counts how the program is used. */
export const noSignals: Signals = {
  start: async () => {},
  stop: async () => {},
  appStarted: () => {},
  onLog: () => {},
  onIpc: () => {},
  onEmit: () => {},
};

/** The program stays as it was installed. */
export const noUpdater: Updater = { start: async () => {}, beforeQuitInstall: async () => {} };
