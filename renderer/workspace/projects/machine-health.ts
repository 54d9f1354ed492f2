import type { SetupItem } from "@app/shared/ipc/formats";
import type { SetupCheck } from "@app/shared/ipc/setup";
import { PROVIDERS } from "@app/shared/runs/run-events";
import { ipcErrorKey } from "../../foundation/ipc-error-key.ts";
import type { ScreenModel } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore } from "../../foundation/store.ts";

export interface MachineHealth {
  readonly loaded: boolean;
  readonly checks: readonly SetupCheck[];
  readonly errorKey?: string;
}

export type MachineHealthModel = ScreenModel<MachineHealth>;

/** Whether an AI can work here: the basics, and one AI tool that is installed and signed in. */
export function isMachineReady(checks: readonly SetupCheck[]): boolean {
  const ok = (wanted: SetupItem) =>
    checks.some(({ item, state }) => item === wanted && state === "ok");
  return (
    ok("git") &&
    ok("node") &&
    PROVIDERS.some((provider) => ok(`cli_${provider}`) && ok(`login_${provider}`))
  );
}

/** What the first run has to know of the computer. It looks again when the user comes back to the window. */
export function createMachineHealth(bridge: PageBridge): MachineHealthModel {
  const store = createStore<MachineHealth>({ loaded: false, checks: [] });

  async function load(): Promise<void> {
    const answer = await bridge.invoke("setup.check", {});
    store.set((state) =>
      answer.ok
        ? { loaded: true, checks: answer.data.checks }
        : { ...state, loaded: true, errorKey: ipcErrorKey(answer.error) },
    );
  }

  return {
    store,
    load,
    attach() {
      const look = () => void load();
      const stopListening = bridge.onEvent(({ event }) => {
        if (event.kind === "logins" || (event.kind === "setup" && event.phase !== "started"))
          look();
      });
      window.addEventListener("focus", look);
      return () => {
        stopListening();
        window.removeEventListener("focus", look);
      };
    },
  };
}
