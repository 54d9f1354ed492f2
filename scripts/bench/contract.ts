/**
 * Checking a chat's history as it leaves the main process, beside parsing the same history. The
 * check runs on the one thread that serves every page, so it should cost far less than the parsing
 * that a history needs anyway: under half.
 */
import { checkResponse } from "@app/shared/ipc/channels";
import type { IpcData } from "@app/shared/ipc/channels";
import type { ChatRecord } from "@app/shared/ipc/chat-records";

const RECORDS = 1_000;
const ROUNDS = 200;

/** A chat as it is kept: mostly steps of runs, with the user's messages and the AI's texts between. */
function record(n: number): ChatRecord {
  const written = { v: 1, at: new Date(1_780_000_000_000 + n * 1_000).toISOString() } as const;
  const runId = `run-${Math.floor(n / 20)}`;
  const step = (event: Extract<ChatRecord, { type: "run" }>["event"]): ChatRecord => ({
    ...written,
    type: "run",
    runId,
    event,
  });
  switch (n % 20) {
    case 0:
      return {
        ...written,
        type: "user",
        text: "Thêm giỏ hàng vào trang, và cho khách chọn cách nhận hàng.",
        attachments: n % 40 === 0 ? [] : [".attachments/anh-san-pham.png"],
        profileId: "claude:default",
        model: "opus",
        effort: "high",
      };
    case 1:
      return step({ type: "run_started", sessionId: runId, provider: "claude", model: "opus" });
    case 9:
    case 18:
      return {
        ...written,
        type: "text",
        runId,
        text: "Em đã thêm giỏ hàng. Khách chọn được cách nhận hàng trước khi thanh toán. ".repeat(
          6,
        ),
      };
    case 10:
      return step({
        type: "todo",
        items: [
          { text: "Đọc trang hiện có", state: "done" },
          { text: "Thêm giỏ hàng", state: "running" },
          { text: "Thử trên điện thoại", state: "pending" },
        ],
      });
    case 17:
      return step({ type: "usage", inTok: 5_200, outTok: 830, cacheTok: 41_000, costEst: 0.12 });
    case 19:
      return step({ type: "run_finished", status: "success", sessionId: runId });
    default:
      return n % 2 === 0
        ? step({ type: "tool_call", kind: "edit", target: `src/pages/cart-${n}.html` })
        : step({ type: "tool_result", ok: true });
  }
}

const history: IpcData<"tasks.history"> = {
  records: Array.from({ length: RECORDS }, (_, n) => record(n)),
};
const text = JSON.stringify(history);
const parsed: unknown = JSON.parse(text);

/** The middle of many runs, which a busy machine disturbs least. */
function median(work: () => void): number {
  const times = Array.from({ length: ROUNDS }, () => {
    const begun = performance.now();
    work();
    return performance.now() - begun;
  }).toSorted((a, b) => a - b);
  return times[ROUNDS / 2]!;
}

const check = checkResponse("tasks.history", parsed);
if (!check.ok) throw new Error(`the history does not pass: ${check.path}`);

const parsing = median(() => JSON.parse(text));
const checking = median(() => checkResponse("tasks.history", parsed));
console.log(
  `contract: checking a chat of ${RECORDS} records takes ${(checking / parsing).toFixed(2)} of parsing it ` +
    `(${checking.toFixed(2)} beside ${parsing.toFixed(2)} ms; goal under 0.5)`,
);
