/**
 * A chat's history on the disk. Each step of a run is appended to it, so an append should cost at most
 * twice a plain `appendFile` of the same line, and no more at the end of a long chat than at its
 * start. Opening the chat should cost at most twice what reading and parsing its lines costs.
 */
import { mkdtempSync, rmSync, statSync } from "node:fs";
import { appendFile, readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { openPersisted } from "@app/main/persisted/open-persisted";
import { persistedWriter } from "@app/main/persisted/accepted-grants";
import { attempt } from "@app/main/persisted/writer-lock";
import type { ChatHistoryLine } from "@app/shared/persisted/files/chat-history";

const APPENDS = 10_000;
const PART = 1_000;
const OPENED_BYTES = 4 * 1024 * 1024;
const ROUNDS = 15;

/** Mostly steps of runs, with a text of the AI now and then. */
function line(n: number): ChatHistoryLine {
  const written = { v: 1, at: new Date(1_780_000_000_000 + n * 1_000).toISOString() } as const;
  const runId = `run-${Math.floor(n / 20)}`;
  if (n % 10 === 9)
    return {
      ...written,
      type: "text",
      runId,
      text: "Em đã thêm giỏ hàng. Khách chọn được cách nhận hàng trước khi thanh toán. ".repeat(6),
    };
  const event =
    n % 2 === 0
      ? ({ type: "tool_call", kind: "edit", target: `src/pages/cart-${n}.html` } as const)
      : ({ type: "tool_result", ok: true } as const);
  return { ...written, type: "run", runId, event };
}

async function time(work: () => unknown): Promise<number> {
  const begun = performance.now();
  await work();
  return performance.now() - begun;
}

const median = (times: readonly number[]) =>
  times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)]!;
const sum = (times: readonly number[]) => times.reduce((all, one) => all + one, 0);

const dir = mkdtempSync(path.join(tmpdir(), "bench-storage-"));
try {
  const lock = await attempt({ kind: "appData", holder: "app", dir, singleInstance: true });
  if (!lock.ok) throw new Error("the folder is taken");
  persistedWriter(lock.grant);
  const kept = path.join(dir, "chats", "p1", "t1.jsonl");
  const plain = path.join(dir, "plain.jsonl");
  const history = openPersisted("P4", kept);

  // Turn by turn, so that whatever else the machine does meets both alike.
  const ours: number[] = [];
  const theirs: number[] = [];
  for (let from = 0; from < APPENDS; from += PART) {
    const lines = Array.from({ length: PART }, (_, n) => line(from + n));
    theirs.push(
      await time(async () => {
        for (const one of lines) await appendFile(plain, `${JSON.stringify(one)}\n`);
      }),
    );
    ours.push(
      await time(async () => {
        for (const one of lines) await history.append(one);
      }),
    );
  }
  const ratios = ours.map((ms, part) => ms / theirs[part]!);
  console.log(
    `storage: ${APPENDS} appends to a chat take ${(sum(ours) / sum(theirs)).toFixed(2)} of plain ones ` +
      `(${(sum(ours) / APPENDS).toFixed(3)} beside ${(sum(theirs) / APPENDS).toFixed(3)} ms each; goal at most 2); ` +
      `the first ${PART} ${ratios[0]!.toFixed(2)}, the last ${ratios.at(-1)!.toFixed(2)}`,
  );

  for (let n = APPENDS; statSync(kept).size < OPENED_BYTES; n += PART) {
    const lines = Array.from({ length: PART }, (_, more) => JSON.stringify(line(n + more)));
    await appendFile(kept, `${lines.join("\n")}\n`);
  }
  const opening: number[] = [];
  const reading: number[] = [];
  const parsing: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    let lines: readonly string[] = [];
    const read = await time(async () => {
      lines = (await readFile(kept, "utf8")).trimEnd().split("\n");
    });
    const parsed = await time(() => lines.map((text) => JSON.parse(text) as unknown));
    parsing.push(parsed);
    reading.push(read + parsed);
    opening.push(await time(() => history.readLines()));
  }
  console.log(
    `storage: opening a chat of 4 MiB takes ${(median(opening) / median(reading)).toFixed(2)} of reading and parsing its lines ` +
      `(${median(opening).toFixed(1)} beside ${median(reading).toFixed(1)} ms, ${median(parsing).toFixed(1)} of them parsing; goal at most 2)`,
  );
} finally {
  rmSync(dir, { recursive: true, force: true });
}
