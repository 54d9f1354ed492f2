import type { SetupCheck, SetupItem } from "@app/shared/ipc/setup";
import type { PageBridge } from "../foundation/page-bridge.ts";

/** After so long without a word of its end, an install is looked at. */
export const INSTALL_WATCHDOG_MS = 15 * 60_000;

/** Looks at the computer again; nothing when even that does not work. */
export async function freshCheck(
  bridge: PageBridge,
  item: SetupItem,
): Promise<SetupCheck | undefined> {
  const answer = await bridge.invoke("setup.checkItem", { item, fresh: true });
  return answer.ok ? answer.data.check : undefined;
}
