/*
 * Takes the install of Python through its steps: ask for the command, wait for a yes, install,
 * then keep how it ended. One store carries the step, and the methods guard themselves by reading
 * it first. Confirm does nothing without a consent that ask has put there.
 */
import type { SetupCheck } from "@app/shared/ipc/setup";
import { ipcErrorKey } from "../foundation/ipc-error-key.ts";
import { modelFor } from "../foundation/model.ts";
import type { PageBridge } from "../foundation/page-bridge.ts";
import { createStore } from "../foundation/store.ts";
import { installPython, PYTHON_INSTALL_FAILED } from "./install-python.ts";

export interface PythonInstallState {
  readonly installing: boolean;
  /** The command that waits for a yes. */
  readonly consent?: { readonly display: string };
  readonly errorKey?: string;
}

export type PythonInstallModel = ReturnType<typeof createPythonInstallModel>;

/** One for the page: every card that offers Python shows the same. */
export const getPythonInstallModel = (bridge: PageBridge): PythonInstallModel =>
  modelFor(bridge, "python-install", () => createPythonInstallModel(bridge));

export function createPythonInstallModel(bridge: PageBridge) {
  const store = createStore<PythonInstallState>({ installing: false });
  return {
    store,
    async ask(): Promise<void> {
      // The command of an install that already runs needs no second question.
      if (store.get().installing) return;
      const plan = await bridge.invoke("setup.installPlan", { item: "python" });
      // A plan that arrives replaces the state and so clears an older error; a refusal keeps the
      // rest and adds its own.
      store.set((state) =>
        plan.ok
          ? { installing: state.installing, consent: { display: plan.data.display } }
          : { ...state, errorKey: ipcErrorKey(plan.error) },
      );
    },
    /** Answers what is known of Python at the end; nothing when it did not come to an install. */
    async confirm(): Promise<SetupCheck | null> {
      const { consent, installing } = store.get();
      if (!consent || installing) return null;
      // Set before the first wait, so a second yes finds no consent and gets null. The new state
      // also leaves out the old error.
      store.set({ installing: true });
      const outcome = await installPython(bridge);
      if (!outcome.ok) {
        store.set({ installing: false, errorKey: outcome.errorKey });
        return null;
      }
      const { check } = outcome;
      const isDone = check?.state === "ok";
      // A check that isn't ok explains itself by its fixKey, such as "setup.install.denied".
      // Without a check or a key the general failure is told.
      const errorKey = isDone ? undefined : (check?.fixKey ?? PYTHON_INSTALL_FAILED);
      store.set({ installing: false, errorKey });
      return check ?? null;
    },
    // Takes away the question and leaves the error and the running flag as they are.
    cancel: () => store.set(({ consent: _consent, ...state }) => state),
  };
}
