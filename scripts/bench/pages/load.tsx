/** The frame with more in it than anybody should have: a long list, and an AI that never pauses. */
import { createFakeBridge } from "@app/renderer/dev-bridge/fake-bridge";
import { branded } from "@app/renderer/dev-bridge/worlds/brand";
import { createStore, useStore } from "@app/renderer/foundation/store";
import { MarkdownView } from "@app/renderer/foundation/markdown/markdown-view.tsx";
import { Root } from "@app/renderer/shell/root.tsx";
import { Button } from "@app/renderer/kit/button.tsx";
import { Icon } from "@app/renderer/kit/icon.tsx";
import { TextArea } from "@app/renderer/kit/text-fields.tsx";
import "@app/renderer/styles/styles.css";
import { useEffect, useState } from "react";
import { createRoot } from "react-dom/client";

const ROWS = 5_000;
const EVENTS_A_SECOND = 200;

const bridge = createFakeBridge(branded);
/**
 * Kept outside the component, so the text written so far outlives its unmounting.
 */
const answer = createStore("");

/**
 * All 5,000 rows are put in the document at once, which is the load that scrolling is measured
 * under.
 */
function LongList() {
  return (
    <ul className="list">
      {Array.from({ length: ROWS }, (_, row) => (
        <li key={row} className="list-row">
          <Icon name="file" size={18} />
          <span className="grow one-line">Bảng giá bánh tháng {row}.xlsx</span>
          <span className="caption muted">23/12/2026</span>
          <Button kind="ghost" size="sm">
            Mở
          </Button>
        </li>
      ))}
    </ul>
  );
}

/** Writes as long as it is shown, the way the events of a run arrive. */
function BusyChat() {
  // Each piece of text renders this component again, the text area included, so typing competes
  // with the growing answer.
  const text = useStore(answer);
  const [draft, setDraft] = useState("");
  useEffect(() => {
    // Subscribed before the timer starts, so the first event is heard too.
    const off = bridge.onEvent(({ event }) => {
      if (event.kind === "run" && event.event.type === "text_delta") {
        const { text: piece } = event.event;
        // Keeps the last 20,000 characters, so the cost of drawing levels off however long the
        // page runs. The cut may fall inside a word or a bold mark.
        answer.set((before) => (before + piece).slice(-20_000));
      }
    });
    let sent = 0;
    const begun = performance.now();
    const timer = setInterval(() => {
      // Counts by elapsed time, so a late tick catches up: after 100 ms, 20 events are due in all,
      // whatever the number of ticks.
      const due = ((performance.now() - begun) / 1_000) * EVENTS_A_SECOND;
      for (; sent < due; sent += 1)
        bridge.emit({
          kind: "run",
          runId: "run-1",
          event: { type: "text_delta", text: sent % 12 === 0 ? "\n\n" : "bánh **mới** " },
        });
    }, 1);
    // Leaving the screen ends both the listening and the timer; otherwise each return would add
    // another stream to the same store.
    return () => {
      off();
      clearInterval(timer);
    };
  }, []);
  return (
    <>
      <TextArea aria-label="Tin nhắn" value={draft} onChange={(e) => setDraft(e.target.value)} />
      <MarkdownView text={text} />
    </>
  );
}

// The list is the home screen, so it can be scrolled before the writing begins, which waits until
// "posting" is opened.
createRoot(document.getElementById("root")!).render(
  <Root bridge={bridge} screens={{ home: LongList, posting: BusyChat }} />,
);
