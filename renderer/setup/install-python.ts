/*
 * Installs Python through the bridge and turns a refusal, a thrown call or an end into one
 * InstallOutcome. It listens before it asks, then waits for the end event or for the watchdog's
 * own check, whichever comes first. No store is involved.
 */
import type { SetupCheck } from "@app/shared/ipc/setup";
import { ipcErrorKey } from "../foundation/ipc-error-key.ts";
import type { PageBridge } from "../foundation/page-bridge.ts";
import { freshCheck, INSTALL_WATCHDOG_MS } from "./install-watchdog.ts";

export const PYTHON_INSTALL_FAILED = "setup.fix.python.install_failed";

/**
 * `ok: true` says that the install was accepted and the wait is over, not that Python works; for
 * that, read `check`, which may be absent.
 */
export type InstallOutcome =
  | { readonly ok: true; readonly check?: SetupCheck }
  | { readonly ok: false; readonly errorKey?: string };

/** Installs Python and waits for the end: that of the install, or that of patience. */
export async function installPython(bridge: PageBridge): Promise<InstallOutcome> {
  const { ended, stop } = pythonInstallEnd(bridge); // a quick install ends before its start is answered
  // The await has to stay inside this block: `finally` removes the listener and the timer, and
  // without them nothing could settle `ended`.
  try {
    const answer = await bridge.invoke("setup.install", { item: "python", consent: true });
    if (!answer.ok) return { ok: false, errorKey: ipcErrorKey(answer.error) };
    return { ok: true, check: await ended };
  } catch {
    return { ok: false, errorKey: PYTHON_INSTALL_FAILED };
  } finally {
    stop();
  }
}

interface InstallEnd {
  readonly ended: Promise<SetupCheck | undefined>;
  readonly stop: () => void;
}

function pythonInstallEnd(bridge: PageBridge): InstallEnd {
  let stop = () => {};
  const ended = new Promise<SetupCheck | undefined>((resolve) => {
    const stopListening = bridge.onEvent(({ event }) => {
      // A failed install resolves as well, with whatever check its event carries.
      if (event.kind === "setup" && event.item === "python" && event.phase !== "started")
        resolve(event.check);
    });
    // If an event has already settled the promise, a late result from here changes nothing.
    const watchdog = setTimeout(
      () => void freshCheck(bridge, "python").then(resolve),
      INSTALL_WATCHDOG_MS,
    );
    stop = () => {
      stopListening();
      clearTimeout(watchdog);
    };
  });
  return { ended, stop };
}
