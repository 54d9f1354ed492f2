/** A chat of a whole year, in which an AI works without a pause. */
import type { ChatRecord } from "@app/shared/ipc/chat-records";
import type { RunEvent } from "@app/shared/runs/run-events";
import { createFakeBridge } from "@app/renderer/dev-bridge/fake-bridge";
import { shop } from "@app/renderer/dev-bridge/worlds/shop";
import { Root } from "@app/renderer/shell/root.tsx";
import { TaskChat } from "@app/renderer/workspace/chat/chat-view.tsx";
import "@app/renderer/styles/styles.css";
import { createRoot } from "react-dom/client";

/** Each brings five cards: the message, the steps, the answer, its cost and a notice. */
const TURNS = 1_000;
const EVENTS_A_SECOND = 200;

const at = "2026-10-24T03:00:00.000Z";

/**
 * Called by Array.from with an undefined value and the index. Each turn gives ten records under a
 * run id of its own, so 1,000 turns make 10,000 records once flattened.
 */
function turn(_: unknown, n: number): readonly ChatRecord[] {
  const runId = `run-of-${n}`;
  const run = (event: Exclude<RunEvent, { type: "compacted" }>): ChatRecord => ({
    v: 1,
    at,
    type: "run",
    runId,
    event,
  });
  return [
    {
      v: 1,
      at,
      type: "user",
      text: `Thêm món thứ ${n} vào thực đơn, kèm giá sỉ và ảnh chụp buổi sáng.`,
      attachments: [],
      profileId: "claude:default",
    },
    run({ type: "run_started", sessionId: runId, provider: "claude" }),
    run({ type: "tool_call", kind: "read", target: "thuc-don.md" }),
    run({ type: "tool_result", ok: true }),
    run({ type: "tool_call", kind: "edit", target: "thuc-don.md" }),
    run({ type: "tool_result", ok: true }),
    run({ type: "usage", inTok: 18_400, outTok: 2_150, cacheTok: 61_000, cost: { usd: 0.21 } }),
    {
      v: 1,
      at,
      type: "text",
      runId,
      text: `## Món ${n}\n\nBánh **hạnh nhân** nướng trong ngày.\n\n- Giá lẻ: 300.000 ₫\n- Giá sỉ: 260.000 ₫\n\nBạn xem trong \`thuc-don.md\`.`,
    },
    run({ type: "run_finished", status: "success", sessionId: runId }),
    {
      v: 1,
      at,
      type: "notice",
      runId,
      notice: { type: "rule", op: "add", text: "Giá có dấu chấm" },
    },
  ];
}

/**
 * The long history replaces just one chat of this world, under the project and task ids that
 * `chatOf("main")` asks for. Sending always answers with run "busy", the id that `work` emits
 * under; the two must stay equal.
 */
const bakery = shop();
const bridge = createFakeBridge({
  ...bakery,
  live: undefined,
  taskHistory: {
    ...bakery.taskHistory,
    "dat-banh/main": Array.from({ length: TURNS }, turn).flat(),
  },
  answers: { "chat.send": () => ({ runId: "busy" }) },
});

/** Steps and words as they come from an AI in a hurry. */
function eventOf(n: number): RunEvent {
  // Of every 40 events, the first is a tool call, the second its result and the other 38 are text.
  if (n % 40 === 0) return { type: "tool_call", kind: "read", target: `mon-${n}.md` };
  if (n % 40 === 1) return { type: "tool_result", ok: true };
  return { type: "text_delta", text: "bánh **mới** " };
}

// Placed on the window so that the measuring script can start the stream from outside, once its
// message is sent.
Object.assign(window, {
  work() {
    let sent = 0;
    const begun = performance.now();
    setInterval(() => {
      // The number due follows from the time passed, not from the ticks, since timers run late on
      // a busy page. A tick at 50 ms finds 10 events due and sends those still missing at once.
      const due = ((performance.now() - begun) / 1_000) * EVENTS_A_SECOND;
      for (; sent < due; sent += 1)
        bridge.emit({ kind: "run", runId: "busy", event: eventOf(sent) });
    }, 1);
  },
});

/**
 * Gives a component bound to one task. It is called once per screen, outside any rendering, so
 * React keeps seeing the same component and does not mount the chat anew.
 */
const chatOf = (taskId: string) => () => (
  <TaskChat bridge={bridge} projectId="dat-banh" taskId={taskId} locale="vi" />
);

// "posting" holds the short chat and "projects" the long one; the measuring script opens them in
// that order.
createRoot(document.getElementById("root")!).render(
  <Root
    bridge={bridge}
    screens={{ home: () => null, posting: chatOf("anh"), projects: chatOf("main") }}
  />,
);
