/*
 * Lists the queued messages, each with a button to remove it, and says below what a waiting
 * message waits for. It only reads the store and calls the model, so the order shown is the order
 * in the queue. The two parts are independent: the list needs a message, the status line needs
 * `waiting`.
 */
import { useFields } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import { Button, IconButton } from "../../../kit/button.tsx";
import type { ChatModel } from "../chat-model.ts";

/** Messages that go out one after another, and what they wait for. */
export function QueueList({ model }: { readonly model: ChatModel }) {
  const t = useT();
  // The button that sends the next message needs three things: a queue that is not empty,
  // `queueHeld`, and no active run. During a run it stays hidden, even while the queue is held.
  const { queue, queueHeld, activeRunId, waiting } = useFields(
    model.store,
    "queue",
    "queueHeld",
    "activeRunId",
    "waiting",
  );
  return (
    <>
      {queue.length > 0 && (
        <section className="queue" data-chat-queue>
          <p className="caption muted">{t("ui.chat.queueTitle", { count: queue.length })}</p>
          <ul>
            {queue.map(({ id, text }) => (
              <li key={id} className="row">
                <span className="one-line grow" title={text}>
                  {text}
                </span>
                <IconButton
                  size="sm"
                  icon="close"
                  aria-label={t("ui.chat.queueRemove")}
                  onClick={() => model.removeQueued(id)}
                />
              </li>
            ))}
          </ul>
          {queueHeld && activeRunId === undefined && (
            <div className="row">
              <Button kind="primary" size="sm" onClick={() => void model.sendNextQueued()}>
                {t("ui.chat.queueSendNext")}
              </Button>
            </div>
          )}
        </section>
      )}
      {waiting && (
        <p className="caption soft" role="status" data-chat-waiting={waiting}>
          {t(waiting === "turn" ? "ui.tasks.waitTurn" : "ui.tasks.waitMerge")}
        </p>
      )}
    </>
  );
}
