/** Starts as the app does, adds its start to the settings when it may write, and stays. */
import path from "node:path";
import { withAppWriter } from "@app/main/persisted/app-writer";
import { openPersisted } from "@app/main/persisted/open-persisted";
import { claimInstance } from "@app/shell/instance";

const [dir = ""] = process.argv.slice(2);
const line = () => {};

await withAppWriter(
  {
    dir,
    shell: {
      claimInstance: async (key, onSecond) => (await claimInstance(key, onSecond)) !== null,
      errorBox: async (_title, text) => void process.send?.(text),
      quit: () => process.send?.("quit"),
    },
    openLog: () => ({ info: line, warn: line, error: line }),
  },
  async () => {
    await openPersisted("P1", path.join(dir, "settings.json")).update((current) => ({
      version: 1,
      preset: "safe",
      workspaceDir: `${current?.workspaceDir ?? ""}+`,
    }));
    process.send?.("writes");
  },
);
process.on("message", line); // Keeps the process until it is ended.
