/** Writes every kind of file that the storage keeps, without a pause, until somebody ends it. */
import path from "node:path";
import { writeAtomic } from "@app/main/headless/files/atomic-write-sync";
import { openPersisted } from "@app/main/persisted/open-persisted";
import { persistedWriter } from "@app/main/persisted/accepted-grants";
import { attempt } from "@app/main/persisted/writer-lock";
import { writeTextAtomic } from "@app/main/headless/files/atomic-write";
import { contentOf, historyOf, lineOf, settingsOf } from "./restless-files.ts";

/**
 * The second argument is JSON from a writer's name to the number it last reached, so a process
 * started again goes on from there: `{"history":7}` starts history at 8 and the others at 1.
 */
const [dir = "", last = "{}"] = process.argv.slice(2);
const written = JSON.parse(last) as Readonly<Record<string, number>>;

const lock = await attempt({ kind: "appData", holder: "app", dir, singleInstance: true });
if (!lock.ok) throw new Error("refused");
persistedWriter(lock.grant);

const writers: Readonly<Record<string, (n: number) => unknown>> = {
  "plain.txt": (n) => writeTextAtomic(path.join(dir, "plain.txt"), contentOf(n)),
  "at-once.txt": (n) => writeAtomic(path.join(dir, "at-once.txt"), contentOf(n)),
  "settings.json": (n) =>
    openPersisted("P1", path.join(dir, "settings.json")).update(() => settingsOf(n)),
  history: async (n) => {
    const history = openPersisted("P4", historyOf(dir));
    await history.append(lineOf(n));
    // At n = 20, 40 and so on the callback asks to drop the oldest records down to ten.
    if (n % 20 === 0) await history.dropFirst((records) => records.length - 10);
  },
};

for (const [name, write] of Object.entries(writers))
  void (async () => {
    for (let n = (written[name] ?? 0) + 1; ; n++) {
      await write(n);
      // Sent only after the write has finished, so a number that the parent hears of belongs to a
      // completed write. `send` exists only in a process started with an IPC channel.
      process.send?.([name, n]);
      await new Promise(setImmediate); // The writer that never waits must not keep out the others.
    }
  })();
