/*
 * Drives a chat model through a fake bridge and compares its cards, queue, draft and requests with
 * what the bridge was told to do. Each test builds its own world with setUp, loads the chat and
 * then plays the other side by emitting events or by holding answers back. What the model does
 * asynchronously is awaited with vi.waitFor, whereas a plain expect right after an event demands
 * that the change has already happened. The later tests start from stored records and so cover the
 * replay of the history too.
 */
import type { ChatRecord } from "@app/shared/ipc/chat-records";
import type { IpcData } from "@app/shared/ipc/channels";
import type { TaskView } from "@app/shared/ipc/tasks";
import type { TeamRunView } from "@app/shared/ipc/team";
import type { RunEvent } from "@app/shared/runs/run-events";
import { expect, test, vi } from "vitest";
import { createFakeBridge } from "../../dev-bridge/fake-bridge.ts";
import { shopAccounts } from "../../dev-bridge/worlds/accounts.ts";
import type { FakeBridgeSeed } from "../../dev-bridge/seed.ts";
import { getTasksModel } from "../tasks/tasks-model.ts";
import { getChatModel } from "./chat-model.ts";

const AT = "2026-10-24T03:00:00.000Z";
const main: TaskView = {
  id: "main",
  title: "",
  titleSet: false,
  createdAt: AT,
  updatedAt: AT,
  running: false,
  merge: "idle",
  place: "folder",
};
const project = { id: "p1", title: "Bếp Mây", path: "D:\\Bep", createdAt: AT };
const start = { type: "run_started", sessionId: "s", provider: "claude" } as const;
const say = (text: string): RunEvent => ({ type: "text_delta", text });
const read = (target: string) => ({ type: "tool_call", kind: "read", target }) as const;
const result = { type: "tool_result", ok: true } as const;
const end = (status: "success" | "error" | "interrupted"): RunEvent => ({
  type: "run_finished",
  status,
  sessionId: "s",
});

/** A task's chat, whose AI does what the test says. */
function setUp(seed: FakeBridgeSeed = {}) {
  // Counts within one setUp, so the first message that is accepted becomes run-1 wherever a test
  // keeps this answer.
  let runs = 0;
  // The seed follows the defaults, so a test can replace the projects or tasks. answers is merged
  // separately at the end; otherwise a seed that answers another channel would lose the numbered
  // chat.send.
  const bridge = createFakeBridge({
    projects: [project],
    tasks: { p1: [main] },
    ...seed,
    answers: { "chat.send": () => ({ runId: `run-${(runs += 1)}` }), ...seed.answers },
  });
  getTasksModel(bridge).attach(); // as the sidebar does
  const chat = getChatModel(bridge, "p1", "main");
  chat.attach();
  const tell = (runId: string, ...events: readonly RunEvent[]) => {
    for (const event of events) bridge.emit({ kind: "run", runId, event });
  };
  // Lists the texts of all calls to chat.send, including those that the bridge refused.
  const sent = () =>
    bridge.calls.flatMap(({ channel, request }) =>
      channel === "chat.send" ? [(request as { readonly text: string }).text] : [],
    );
  return { bridge, chat, tell, sent, state: () => chat.store.get() };
}

const kinds = ({ cards }: { readonly cards: readonly { readonly kind: string }[] }) =>
  cards.map(({ kind }) => kind);

test("a run's first events may come before the answer that names it", async () => {
  let answer: (data: IpcData<"chat.send">) => void = () => {};
  const { chat, tell, sent, state } = setUp({
    profiles: shopAccounts(),
    answers: { "chat.send": () => new Promise((done) => (answer = done)) },
  });
  await chat.load();
  const sending = chat.send("Sửa giá");
  // The request has to be out before it can be answered, since answer is a no-op until then.
  await vi.waitFor(() => expect(sent()).toHaveLength(1));
  answer({ runId: "r" });
  const named = { ...start, model: "claude-opus-5-6" };
  // Resolving the promise only queues the rest of send. These events are emitted in the same turn,
  // so they arrive before the chat has learnt that r is its own run.
  tell("r", named, say("Mình xem. "), read("gia.md"), result, say("Xong."), end("success"));
  await sending;
  // There is one text card although the run spoke twice: the words before the tool call become a
  // note among the run's entries, and those after it stay a card.
  expect(kinds(state())).toEqual(["user", "progress", "text"]);
  expect(state().cards.at(-1)).toMatchObject({
    text: "Xong.",
    provider: "claude",
    defaultModel: "claude-opus-5-6",
  });
  expect(state().runs.get("r")?.entries).toMatchObject([
    { type: "note", text: "Mình xem." },
    { type: "step", target: "gia.md", state: "done" },
  ]);
  expect(state().activeRunId).toBeUndefined();
});

test("the queue goes on after a success, and waits for the user after a failure", async () => {
  const { chat, tell, sent, state } = setUp();
  await chat.load();
  await chat.send("một");
  // run-1 is still active, so this message and the next one queue up.
  await chat.send("hai");
  await chat.send("ba");
  expect(state().queue.map(({ text }) => text)).toEqual(["hai", "ba"]);
  tell("run-1", start, end("success"));
  await vi.waitFor(() => expect(state().activeRunId).toBe("run-2"));
  tell("run-2", start, { type: "error", category: "network" }, end("error"));
  // Checked without waiting: the failure holds the queue at once, and "ba" stays in it.
  expect(state()).toMatchObject({ queueHeld: true, queue: [{ text: "ba" }] });
  expect(sent()).toEqual(["một", "hai"]);
  // The user's own step lifts the hold and sends what waited.
  await chat.sendNextQueued();
  expect(sent()).toEqual(["một", "hai", "ba"]);
  expect(state()).toMatchObject({ queueHeld: false, queue: [] });
});

test("a team's planner gets the words that waited, and no file", async () => {
  const run: TeamRunView = {
    runId: "team-1",
    projectId: "p1",
    state: "brief",
    phase: "waiting_answer",
    round: 0,
    roles: { pm: "claude:default", builder: "claude:default", tester: "claude:default" },
    screenshots: [],
  };
  const { bridge, chat, tell, sent, state } = setUp({
    teams: [run],
    answers: { "team.planMessage": () => ({}) },
  });
  await chat.load();
  // During planning a message still goes the ordinary way: the first one becomes run-1 and the
  // others queue behind it.
  bridge.emit({ kind: "team", run: { ...run, phase: "planning" } });
  await chat.send("một");
  await chat.send("Cọc 30 phần trăm");
  // Puts a file into the store directly, so that the next message carries an attachment. A
  // planMessage request here has room for a run id and a text only.
  chat.store.set((now) => ({ ...now, attachments: ["D:\\Bep\\gia.png"] }));
  await chat.send("Xem ảnh này");
  bridge.emit({ kind: "team", run });
  tell("run-1", start, end("success"));
  // The team now waits for an answer, so the end of run-1 sends the plain text to the planner. The
  // message with the file stays in the queue.
  await vi.waitFor(() => expect(state().queue).toMatchObject([{ text: "Xem ảnh này" }]));
  expect(bridge.calls).toContainEqual({
    channel: "team.planMessage",
    request: { runId: "team-1", text: "Cọc 30 phần trăm" },
  });
  // Once the team no longer waits for an answer, the message with the file goes out through
  // chat.send.
  bridge.emit({ kind: "team", run: { ...run, phase: "planning", rev: 9 } });
  await vi.waitFor(() => expect(sent()).toEqual(["một", "Xem ảnh này"]));
});

test("a message without a free place waits, and goes when another task has ended", async () => {
  // Three other tasks are running, which goes with the refusal that the test orders below.
  const busy = [1, 2, 3].map((n): TaskView => ({
    ...main,
    id: `t${n}`,
    place: "copy",
    running: true,
  }));
  const { bridge, chat, sent, state } = setUp({ tasks: { p1: [main, ...busy] } });
  await chat.load();
  bridge.failNext("chat.send", "failed", "chat.error.tooManyTasks");
  // True although the bridge refused: the message is kept in the queue, so the writer's field may
  // let go of it.
  expect(await chat.send("Viết bài")).toBe(true);
  expect(state()).toMatchObject({ waiting: "turn", queue: [{ text: "Viết bài" }] });
  bridge.emit({ kind: "task", projectId: "p1", task: { ...busy[0]!, running: false } });
  await vi.waitFor(() => expect(state().activeRunId).toBe("run-1"));
  // The text appears twice, once for the refused attempt and once for the repeat. The refusal used
  // up no number, which is why the active run is run-1.
  expect(sent()).toEqual(["Viết bài", "Viết bài"]);
  expect(state().waiting).toBeUndefined();
});

test("a message written under a mode that has changed comes back to its writer", async () => {
  const { chat, tell, sent, state } = setUp();
  await chat.load();
  await chat.send("một");
  // Queued under the old mode, which the change below makes outdated.
  await chat.send("hai");
  chat.draft.set("đang gõ");
  await chat.setRunMode("plan");
  tell("run-1", start, end("success"));
  await vi.waitFor(() => expect(state().queue).toEqual([]));
  // The returned message is put after the unfinished draft with an empty line between them, so
  // neither text is lost.
  expect(chat.draft.get()).toBe("đang gõ\n\nhai");
  expect(state().errorKey).toBe("ui.chat.mode.queuedBack");
  expect(sent()).toEqual(["một"]);
});

test("a text that no request can carry stays with its writer", async () => {
  const { chat, sent, state } = setUp();
  await chat.load();
  // 20,001 characters are too many for a request. False tells the caller that the text was not
  // taken, and nothing reaches the bridge.
  expect(await chat.send("ă".repeat(20_001))).toBe(false);
  expect(state().errorKey).toBe("ui.chat.textTooLong");
  expect(sent()).toEqual([]);
});

test("a message takes along the files that are still being read, and others are refused", async () => {
  const { bridge, chat, state } = setUp();
  await chat.load();
  const picture = new File(["x"], "banh.png", { type: "image/png" });
  await chat.attachFiles([new File(["x"], "gia.xlsx"), picture]);
  // The refused table doesn't take the picture down with it: the error is shown and one attachment
  // remains.
  expect(state()).toMatchObject({ errorKey: "chat.error.not_image", attachments: { length: 1 } });
  // A file that passes for a picture by name and type, but whose content fails to be read.
  const away = Object.assign(new File(["x"], "xa.png", { type: "image/png" }), {
    arrayBuffer: () => Promise.reject(new Error("NotReadableError")),
  });
  await chat.attachFiles([away]);
  expect(state().errorKey).toBe("ui.chat.attachUnreadable");
  // Deliberately not awaited, so the file is still being read when send begins.
  void chat.attachFiles([picture]);
  await chat.send("Xem ảnh này");
  const { request } = bridge.calls.findLast(({ channel }) => channel === "chat.send")!;
  // The two are the picture attached first and the one still being read; the refused and the
  // unreadable file don't count.
  expect(request).toMatchObject({ attachments: { length: 2 } });
  expect(state().attachments).toEqual([]);
});

test("a file that is attached while a message is on its way goes with the next one", async () => {
  let answer = () => {};
  const { chat, sent, state } = setUp({
    answers: { "chat.send": () => new Promise((done) => (answer = () => done({ runId: "r" }))) },
  });
  await chat.load();
  const picture = (name: string) => new File(["x"], name, { type: "image/png" });
  await chat.attachFiles([picture("banh.png")]);
  const sending = chat.send("Xem ảnh này");
  await vi.waitFor(() => expect(sent()).toHaveLength(1));
  // Attached between the request and its answer, after the message has already taken its own file
  // along.
  await chat.attachFiles([picture("gia.png")]);
  answer();
  await sending;
  // Clearing after the send must remove only what went with the message. Emptying the whole list
  // would lose gia.png.
  expect(state().attachments).toEqual([expect.stringContaining("gia.png")]);
});

test("offers Python where a command needed it and the computer has none", async () => {
  const check = { item: "python", state: "missing", blocking: false } as const;
  const { bridge, chat, tell, state } = setUp({ checks: [check] });
  await chat.load();
  await chat.send("Vẽ biểu đồ");
  const command = { type: "tool_call", kind: "command", target: "python ve.py" } as const;
  // The offer rests on two things: a command that calls python and failed, and the seeded check
  // that reports python as missing.
  tell("run-1", start, command, { ...result, ok: false });
  await vi.waitFor(() => expect(kinds(state())).toEqual(["user", "progress", "pythonInstall"]));
  bridge.emit({
    kind: "setup",
    item: "python",
    phase: "finished",
    check: { ...check, state: "ok" },
  });
  // The card goes away as soon as the check turns ok, with no further run event.
  expect(kinds(state())).toEqual(["user", "progress"]);
});

const record = { v: 1, at: AT } as const;
const asked: ChatRecord = {
  ...record,
  type: "user",
  text: "Sửa giá",
  attachments: [],
  profileId: "claude:default",
};
const step = (event: Exclude<RunEvent, { type: "compacted" }>): ChatRecord => ({
  ...record,
  type: "run",
  runId: "old",
  event,
});

test("a reload in the middle of a run loses nothing and doubles nothing", async () => {
  // Reassigned later in the test. The answer reads the variable when it is called, so the second
  // request returns the longer history.
  let records: readonly ChatRecord[] = [asked, step(start), step(read("gia.md")), step(result)];
  let answer = () => {};
  const { bridge, chat, tell, state } = setUp({
    answers: {
      "tasks.history": () =>
        new Promise((done) => (answer = () => done({ records, active: ["old"] }))),
    },
  });
  const loading = chat.load();
  // Makes sure that the history has been asked for, so the events below fall into the time of
  // loading.
  await vi.waitFor(() => expect(bridge.calls.at(-1)?.channel).toBe("tasks.history"));
  // The history holds the first two already.
  tell("old", read("gia.md"), result, say("kết quả"));
  answer();
  await loading;
  expect(state().activeRunId).toBe("old");
  // The call and its result were both stored and heard. A single entry shows that the heard pair
  // was dropped and not applied a second time.
  expect(state().runs.get("old")?.entries).toHaveLength(1);

  // Its first words were written before the reload: only the history has them.
  records = [...records, { ...record, type: "text", runId: "old", text: "Đây là kết quả" }];
  // Live, the chat has heard just "kết quả". The whole sentence is in the history alone, so the
  // end of the run has to fetch it again.
  tell("old", end("success"));
  await vi.waitFor(() => expect(bridge.calls.at(-1)?.channel).toBe("tasks.history"));
  answer();
  await vi.waitFor(() => expect(state().activeRunId).toBeUndefined());
  expect(kinds(state())).toEqual(["user", "progress", "text"]);
  expect(state().cards.at(-1)).toMatchObject({ text: "Đây là kết quả", provider: "claude" });
});

test("the history tells what became of a run that nobody follows any more", async () => {
  const notice: ChatRecord = { ...record, type: "notice", notice: { type: "merged" } };
  // The run has no end among its records and nothing reports it as active, so loading has to close
  // it.
  const { chat, state } = setUp({
    taskHistory: {
      "p1/main": [asked, step(start), step(read("gia.md")), { ...notice, runId: "merge-main" }],
    },
  });
  await chat.load();
  expect(kinds(state())).toEqual(["user", "progress", "merge"]);
  // Closing the run as interrupted also stops its step, which never got a result.
  expect(state().runs.get("old")).toMatchObject({
    ended: "interrupted",
    entries: [{ state: "stopped" }],
  });
  // A second load must leave the three cards as they are and not replay the records again.
  await chat.load();
  expect(kinds(state())).toHaveLength(3);
});

test("shows what was said, and takes a message, before the accounts are known", async () => {
  let answer = () => {};
  const { chat, sent, state } = setUp({
    taskHistory: {
      "p1/main": [
        asked,
        step(start),
        { ...record, type: "text", runId: "old", text: "Xong." },
        step({ type: "error", category: "model_unavailable" }),
        step({ type: "run_finished", status: "error", sessionId: "s" }),
      ],
    },
    answers: {
      "accounts.list": () =>
        new Promise((done) => (answer = () => done({ profiles: shopAccounts() }))),
    },
  });
  const loading = chat.load();
  // The cards are there while load is still pending, because the accounts have not been answered
  // yet.
  await vi.waitFor(() => expect(kinds(state())).toEqual(["user", "text", "error"]));
  // The provider is known from the run's own start event, without the list of accounts.
  expect(state().cards[1]).toMatchObject({ provider: "claude" });
  const sending = chat.send("Làm tiếp");
  // The message is accepted but held back: nothing may reach the bridge until the accounts are
  // known.
  expect(sent()).toEqual([]);
  answer();
  await loading;
  // The error card was drawn without an account and gets its name and mode once the list arrives.
  expect(state().cards[2]).toMatchObject({ profile: "Tài khoản chính", mode: "login" });
  expect(await sending).toBe(true);
  expect(sent()).toEqual(["Làm tiếp"]);
});

test("a message that failed before a reload goes again, under the mode that the user sees", async () => {
  const { bridge, chat } = setUp({
    taskHistory: {
      "p1/main": [
        asked,
        step(start),
        step({ type: "run_finished", status: "error", sessionId: "s" }),
      ],
    },
  });
  await chat.load();
  // The run comes from the history alone, so what is sent again rests on what the replay learnt
  // from the stored message.
  expect(await chat.retry("old", "Sửa giá")).toBe(true);
  const { request } = bridge.calls.findLast(({ channel }) => channel === "chat.send")!;
  // The account comes from the stored message. That record carries no mode, so the mode and its
  // generation have to be supplied by the chat as it is now.
  expect(request).toMatchObject({
    profileId: "claude:default",
    runMode: expect.any(String),
    runModeGen: expect.any(Number),
  });
});
