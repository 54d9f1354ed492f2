/*
 * Drives the notifier with a fake window, clock and notification that record what they are told,
 * so one test can follow a whole course: silence while focused, one call, a click, the return of
 * focus and a later call. A table then checks the labels of waiting runs.
 */
import type { AppEvent } from "@app/shared/ipc/events";
import { expect, test } from "vitest";
import { createMessages } from "../../brand/messages.ts";
import { createApprovalNotifier } from "./notifier.ts";
import type { NoticeWindow } from "./notifier.ts";
import { approvalProjectLabel, projectLabel } from "./notice-labels.ts";

const messages = createMessages([
  {
    "ui.approval.notify.body": "{project}: {headline}",
    "ui.approval.headline.send": "AI muốn gửi dữ liệu",
    "ui.tasks.notify.failed.body": "{project} · {task} lỗi",
    "ui.loose.heading": "Việc lẻ",
    "ui.tasks.newTitle": "Việc mới",
  },
]);

test("the user is called back once, and not while looking at the window", () => {
  let focused = true;
  let time = 0;
  const flashes: boolean[] = [];
  const onFocus: (() => void)[] = [];
  const notices: { body: string; onClick: () => void }[] = [];
  const events: AppEvent[] = [];
  const window: NoticeWindow = {
    destroyed: () => false,
    isFocused: () => focused,
    flash: (on) => void flashes.push(on),
    show: () => {},
    focus: () => {},
    on: (_event, listener) => {
      onFocus.push(listener);
      // Taking the listener off empties the list, which is enough because the notifier registers
      // one at a time.
      return () => void onFocus.splice(0);
    },
  };
  const notifier = createApprovalNotifier({
    window: () => window,
    // push answers the new length, so this is always true and the notice counts as shown.
    notification: (notice) => notices.push(notice) > 0,
    messages,
    emit: (event) => void events.push(event),
    log: { info: () => {}, warn: () => {} },
    now: () => time,
  });
  const ask = () => notifier.notify({ runId: "r", tool: "Bash", class: "send", project: "Quán" });
  ask();
  expect([flashes, notices]).toEqual([[], []]);
  focused = false;
  // The clock stands still at 0, so the second call falls under the limit: one flash and one
  // notice for two calls.
  ask();
  ask();
  expect(flashes).toEqual([true]);
  expect(notices.map(({ body }) => body)).toEqual(["Quán: AI muốn gửi dữ liệu"]);
  notices[0]!.onClick();
  expect(events).toEqual([{ kind: "approvalFocus", runId: "r" }]);
  // Plays the user's return: the listener must switch the flashing off.
  onFocus[0]!();
  expect(flashes).toEqual([true, false]);
  // Exactly 10,000 ms after the first notice the limit is over, as only a smaller gap is held
  // back.
  time = 10_000;
  ask();
  expect(notices).toHaveLength(2);
  // The failed wording is used although kind is "done". The clock hasn't moved, but a task has its
  // own key and isn't held back by the approval notice.
  const task = { kind: "done", failed: true, projectId: "p", taskId: "t" } as const;
  notifier.notifyTask({ ...task, project: "Quán", task: "Giá" });
  expect(notices.at(-1)!.body).toBe("Quán · Giá lỗi");
});

// An empty title becomes the text for a new task. With place "folder" the folder's name is shown,
// unless the run is loose; without a task it is the folder's name too.
test.each([
  [{ title: "", place: "copy" } as const, "Quán", false, "Quán · Việc mới"],
  [{ title: "Giá", place: "folder" } as const, "Quán", false, "shop"],
  [{ title: "Giá", place: "folder" } as const, "Quán", true, "Việc lẻ · Giá"],
  [null, "Quán", false, "shop"],
])("a waiting run of %j in %s", (task, title, loose, label) => {
  const folder = projectLabel("C:\\work\\shop");
  expect(approvalProjectLabel(task, title, folder, messages, loose)).toBe(label);
});
