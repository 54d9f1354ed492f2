import type { IpcData } from "@app/shared/ipc/channels";
import type { AppEvent } from "@app/shared/ipc/events";
import type { SavePoint } from "@app/shared/ipc/team";
import { ipcErrorKey } from "../../foundation/ipc-error-key.ts";
import { attachOnce, modelFor, type ScreenModel } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore } from "../../foundation/store.ts";

export interface SavePointsState {
  readonly loaded: boolean;
  /** Newest first. */
  readonly savePoints: readonly SavePoint[];
  readonly repo: IpcData<"team.savePoints">["repo"];
  readonly errorKey?: string;
  /** The save point whose restore is being asked about. */
  readonly confirming?: string;
  /** The save point that is being restored. */
  readonly restoring?: string;
  /** The branch that keeps the work from before the last restore. */
  readonly restoredBranch?: string;
}

export interface SavePointsModel extends ScreenModel<SavePointsState> {
  readonly askRestore: (savePointId: string) => void;
  readonly cancelRestore: () => void;
  readonly confirmRestore: () => Promise<void>;
}

export const getSavePointsModel = (bridge: PageBridge, projectId: string): SavePointsModel =>
  modelFor(bridge, `savePoints:${projectId}`, () => createSavePointsModel(bridge, projectId));

/** Whether the event tells of work that has just been saved in the project. */
function savesWork(event: AppEvent, projectId: string): boolean {
  if (event.kind === "team") return event.run.projectId === projectId;
  if (event.kind !== "chat" || event.projectId !== projectId) return false;
  return event.notice.type === "changes" || event.notice.type === "merged";
}

/** The points to which a project's files can go back. */
export function createSavePointsModel(bridge: PageBridge, projectId: string): SavePointsModel {
  const store = createStore<SavePointsState>({ loaded: false, savePoints: [], repo: "own" });
  const change = (part: Partial<SavePointsState>) => store.set((state) => ({ ...state, ...part }));
  let requests = 0;
  let loadError: string | undefined;

  async function load(): Promise<void> {
    const request = ++requests;
    const answer = await bridge.invoke("team.savePoints", { projectId });
    if (request !== requests) return;
    if (!answer.ok) {
      loadError = ipcErrorKey(answer.error);
      return change({ loaded: true, errorKey: loadError });
    }
    const { points: savePoints, repo } = answer.data;
    // A refused restore keeps its error; that of an earlier load is over.
    const { errorKey } = store.get();
    const kept = errorKey === loadError ? undefined : errorKey;
    change({ loaded: true, savePoints, repo, errorKey: kept });
  }

  return {
    store,
    load,
    attach: attachOnce(() =>
      bridge.onEvent(({ event }) => {
        if (savesWork(event, projectId)) void load();
      }),
    ),
    askRestore(savePointId) {
      if (store.get().restoring) return;
      change({ confirming: savePointId, restoredBranch: undefined, errorKey: undefined });
    },
    cancelRestore: () => change({ confirming: undefined }),
    async confirmRestore() {
      const { confirming: savePointId } = store.get();
      if (!savePointId) return;
      change({ confirming: undefined, restoring: savePointId });
      const answer = await bridge.invoke("team.restore", {
        projectId,
        savePointId,
        confirmed: true,
      });
      change({ restoring: undefined });
      if (!answer.ok) return change({ errorKey: ipcErrorKey(answer.error) });
      change({ restoredBranch: answer.data.branch });
      await load();
    },
  };
}
