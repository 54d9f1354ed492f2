import type { Logger } from "@app/shared/log";
import type { Shell } from "@app/shell/shell";
import { claimInstance, takeProcessWriter } from "./app-writer.ts";
import type { InstanceClaim } from "./app-writer.ts";

/** How a wake update, which runs without a window, comes to write the data folder. */
export function createWakeWriterPorts(options: {
  readonly dir: string;
  readonly log: Logger;
  readonly shell: Pick<Shell, "claimInstance">;
}) {
  const { dir, log, shell } = options;
  let instance: InstanceClaim | null = null;
  return {
    /** False while the app runs: it does the update itself. */
    async takeLock(): Promise<boolean> {
      instance = await claimInstance(dir, shell);
      return instance !== null;
    },
    /** Throws without a lock taken before. */
    async writer(): Promise<void> {
      await takeProcessWriter({ dir, holder: "wake-update", log, instance });
    },
  };
}
