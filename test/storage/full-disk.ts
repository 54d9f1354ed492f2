/** Writes more than its files may hold, as on a full disk, and tells what each write came to. */
import path from "node:path";
import { writeAtomic } from "@app/main/headless/files/atomic-write-sync";
import { errorCode } from "@app/main/log/error-code";
import { openPersisted } from "@app/main/persisted/open-persisted";
import { persistedWriter } from "@app/main/persisted/accepted-grants";
import { attempt } from "@app/main/persisted/writer-lock";
import { writeTextAtomic } from "@app/main/headless/files/atomic-write";
import { historyOf, lineOf } from "./restless-files.ts";

const [dir = ""] = process.argv.slice(2);
const lock = await attempt({ kind: "appData", holder: "app", dir, singleInstance: true });
if (!lock.ok) throw new Error("refused");
// The grant must be handed over before the history is opened and written; a process without one
// may only read.
persistedWriter(lock.grant);

/**
 * The letter takes two bytes in UTF-8, so this is 400,000 bytes, more than the 262,144 that a
 * limit of 256 KiB allows.
 */
const long = "đ".repeat(200_000);
const history = openPersisted("P4", historyOf(dir));
const tooLong = { ...lineOf(1), type: "text", runId: "r1", text: long } as const;

const outcomes: string[] = [];
// The writes run one after another, and a failure becomes an outcome instead of ending the loop.
// The short line comes last to show that the history still takes lines after a failed append. The
// async wrapper turns what writeAtomic throws into a rejection like the others.
for (const write of [
  () => writeTextAtomic(path.join(dir, "plain.txt"), long),
  async () => writeAtomic(path.join(dir, "at-once.txt"), long),
  () => history.append(tooLong),
  () => history.append(lineOf(2)),
])
  outcomes.push(
    await write().then(
      () => "written",
      (error: unknown) => errorCode(error),
    ),
  );
process.send?.(outcomes);
await lock.grant.release();
process.disconnect?.();
