/*
 * Sends messages through a scripted chat and checks the answers, the orders that reached started,
 * and what the task store and the history kept. Each test gives the events of its runs, as a list
 * or as a generator that it can hold back, and replaces only the deps that it is about. A send is
 * answered as soon as its run has begun, so a test awaits idle before it sends to the same task
 * again or looks at what the run left.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { RunEvent } from "@app/shared/runs/run-events";
import { expect, test } from "vitest";
import { filesOn } from "../../headless/agents/testing/fake-run.ts";
import type { ChatDeps } from "./chat.ts";
import type { RunModes } from "../../headless/agents/run-modes.ts";
import { finished, idle, inTask, scriptedChat, scriptedGit } from "./testing/scripted-chat.ts";

/** Runs that end when they are let go. */
function held() {
  let letGo = () => {};
  const gate = new Promise<void>((resolve) => (letGo = resolve));
  const events = async function* (): AsyncGenerator<RunEvent> {
    yield { type: "run_started", sessionId: "s1", provider: "claude" };
    // The run stays between its first event and its last until letGo is called, so its task counts
    // as busy for as long as the test needs.
    await gate;
    yield finished;
  };
  return { events, letGo };
}

test("a task does one thing at a time, and a project three", async () => {
  const { events, letGo } = held();
  const { chat, send, store, ask, interrupts } = await scriptedChat(events);
  // Neither message names a task, so both mean the main one. The first gets it and the second is
  // refused as busy.
  const both = await Promise.all([send("một"), send("hai")]);
  expect(both).toEqual([{ runId: "run-1" }, "chat.error.busy"]);
  const copies = [];
  for (let n = 0; n < 3; n++) copies.push((await store.createCopy("p")).id);
  const answers = [];
  // The main task already runs, so two copies fill the project's three places and the third copy
  // is refused. Project q is counted apart and can still start.
  for (const taskId of copies) answers.push(await send("x", inTask(taskId)));
  expect(answers).toEqual([{ runId: "run-2" }, { runId: "run-3" }, "chat.error.tooManyTasks"]);
  expect(await send("x", { projectId: "q" })).toEqual({ runId: "run-4" });
  expect(chat.runningProjects()).toEqual(
    new Map([
      ["p", 3],
      ["q", 1],
    ]),
  );
  expect(chat.taskOfRun("run-2")).toEqual({ projectId: "p", taskId: copies[0] });
  expect([chat.taskOfRun(""), chat.projectOfRun("run-9")]).toEqual([null, null]);
  await ask("chat.stop", { runId: "run-2" });
  // Stopping a run that does not exist does nothing, so the count of interrupts stays at 1.
  await ask("chat.stop", { runId: "run-9" });
  expect(interrupts()).toBe(1);
  // The gate must open before the runs can yield their last event and leave the count at 0. After
  // interruptAll a new message is refused, although every place is free.
  letGo();
  await chat.interruptAll();
  expect([chat.activeCount(), await send("x")]).toEqual([0, "errors.unknown"]);
});

test("a program that closes starts nothing more", async () => {
  let enter = () => {};
  let leave = () => {};
  const entered = new Promise<void>((resolve) => (enter = resolve));
  const left = new Promise<void>((resolve) => (leave = resolve));
  const { chat, send, started } = await scriptedChat([finished], () => ({
    // Stops the send in the middle of its preparation: entered tells the test that it got there,
    // and left keeps it there.
    ensureRepo: () => {
      enter();
      return left;
    },
  }));
  const answer = send("x");
  await entered;
  // The send passed its first closing check before this, so the refusal must come from a later
  // one. The empty started list and the count of 0 show that no run began and that the slot was
  // freed.
  await chat.interruptAll();
  leave();
  expect([await answer, started, chat.activeCount()]).toEqual(["errors.unknown", [], 0]);
});

test("the next message goes on with the conversation, in the folder where it began", async () => {
  const { chat, send, store, history, started } = await scriptedChat([finished]);
  const title = "Đổi giá cà phê";
  for (const text of [title, "Và trà", "Bánh"]) {
    await send(text, text === "Bánh" ? { newConversation: true } : {});
    await idle(chat);
  }
  const { id, ...task } = await store.ensureMain("p");
  expect(task).toMatchObject({ title, titleSet: false, lastProfileId: "claude:a" });
  // Keeps the session id but moves it to another folder. The next message must then begin afresh,
  // although the account still has a session.
  await store.update("p", id, (record) => ({
    ...record,
    sessions: { "claude:a": { id: "s1", folder: "/elsewhere" } },
  }));
  await send("Kem");
  await idle(chat);
  // In order: the first message has nothing to resume, the second goes on with s1, the third asked
  // for a new conversation, and the fourth works in another folder than the saved session.
  expect(started.map(({ order }) => order.resumeId)).toEqual([
    undefined,
    "s1",
    undefined,
    undefined,
  ]);
  expect(started[0]).toMatchObject({
    order: { modeRequired: true },
    part: { internal: false },
  });
  // A new conversation stays in the same task, so all four messages are in one history.
  expect((await history.read("p", id)).filter(({ type }) => type === "user")).toHaveLength(4);
});

/**
 * Holds plan at gen 3 for any task and auto for a new one. set reports itself stale and leavePlan
 * reports success, so both kinds of answer can be told apart.
 */
const modes: RunModes = {
  start: async () => "auto",
  read: async () => ({ runMode: "plan", gen: 3 }),
  set: async () => ({ runMode: "plan", gen: 3, from: "plan", stale: true }),
  leavePlan: async () => ({ runMode: "auto", gen: 4, from: "plan", left: true }),
};

test("a message runs only in the mode that the user saw", async () => {
  const { chat, send, ask, store, started } = await scriptedChat([finished], () => ({
    runModes: modes,
  }));
  const { id: taskId } = await store.ensureMain("p");
  const refused = "errors.unknown";
  // Each request stands with the mode that its run must get, or with the refusal. The held mode is
  // plan at gen 3, so only that pair passes for a task. A command runs without a mode, and is
  // refused if it names one.
  const cases: readonly (readonly [Readonly<Record<string, unknown>>, unknown])[] = [
    [{ runMode: "manual" }, refused],
    [{ runMode: "fullAccess" }, refused],
    [{ taskId }, refused],
    [{ taskId, runMode: "plan", runModeGen: 2 }, refused],
    [{ taskId, runMode: "auto", runModeGen: 3 }, refused],
    [{ command: true, runMode: "auto" }, refused],
    [{ taskId, runMode: "plan", runModeGen: 3 }, "plan"],
    [{ taskId, command: true }, undefined],
    [{}, "auto"],
  ];
  for (const [request, expected] of cases) {
    const before = started.length;
    const answer = await send("/compact", request);
    await idle(chat);
    const run = started[before];
    // Looks at the order if a run began and at the answer if not. The expected undefined of the
    // command therefore passes only when a run did begin, without a mode.
    expect(run ? run.order.runMode : answer, JSON.stringify(request)).toBe(expected);
    if (run) expect(run.order.modeRequired).toBe(!request.command);
  }
  const set = { projectId: "p", taskId, profileId: "claude:a" };
  // The whole answer is compared, so from and left must have been taken out of it.
  expect(await ask("chat.setRunMode", { ...set, leavePlan: true })).toEqual({
    runMode: "auto",
    gen: 4,
  });
  // The scripted set would answer with plan, so this refusal shows that the mode is checked before
  // anything is set.
  expect(await ask("chat.setRunMode", { ...set, runMode: "fullAccess" })).toBe(refused);
});

test("a message names only files that were attached", async () => {
  const { chat, ask, send, project, started } = await scriptedChat([finished]);
  const attach = (fileName: string) =>
    ask("chat.attach", { projectId: "p", fileName, dataBase64: "aGk=" });
  const { ref } = (await attach("Ảnh chụp màn hình.PNG")) as { readonly ref: string };
  // Accents and spaces are replaced in the stored name, and eight hex digits stand before it.
  expect(ref).toMatch(/^\.app\/attachments\/[0-9a-f]{8}-Anh-chup-man-hinh\.PNG$/);
  expect(await attach("notes.txt")).toBe("chat.error.not_image");
  // The file really exists, so its refusal below is about where it lies and not about a missing
  // file.
  mkdirSync(join(project, ".app/attachments/sub"));
  writeFileSync(join(project, ".app/attachments/sub/a.png"), "");
  const folder = ".app/attachments";
  // Paths that are not directly inside the attachments folder are not allowed. A name directly
  // inside it that is a folder, or is not there, counts as missing.
  for (const [path, key] of [
    [`${folder}/sub/a.png`, "errors.not_allowed"],
    [`${folder}/../../a.png`, "errors.not_allowed"],
    [folder, "errors.not_allowed"],
    [`${folder}/sub`, "chat.error.attachment_missing"],
    [`${folder}/gone.png`, "chat.error.attachment_missing"],
  ])
    expect(await send("x", { attachments: [path] }), path).toBe(key);
  await send("Xem ảnh", { attachments: [ref] });
  await idle(chat);
  // A command goes out word for word, so the attachment adds no line to its prompt.
  await send("/compact", { attachments: [ref], command: true });
  expect(started.map(({ order }) => order.prompt)).toEqual([
    `Xem ảnh\n\nAttached files (paths in this project): ${ref}`,
    "/compact",
  ]);
});

test("a message waits for the merge that commits in its folder", async () => {
  const { git, savePoints } = scriptedGit();
  const disk: Record<string, string> = {};
  const seen: number[] = [];
  const { chat, send } = await scriptedChat([finished], ({ data }) => {
    const file = `${join(data, "project")}/.project-lock.json`;
    // The lock of a merge lies in the project before the message is sent.
    disk[file] = `{"runId":"merge-t1","pid":1,"startedAt":"2026-01-01T00:00:00Z"}`;
    const files = filesOn(disk);
    const lock: ChatDeps["lock"] = {
      files: {
        ...files,
        async readText(name) {
          // Notes how many save points exist at each look at the lock, then removes the lock, so
          // that a later look finds the folder free.
          seen.push(savePoints.length);
          const text = await files.readText(name);
          delete disk[file];
          return text;
        },
      },
      processes: { isAlive: () => true },
      clock: { now: () => 0 },
      machineStartedAt: () => 0,
      log: { info: () => {}, warn: () => {} },
    };
    return { git: () => git, lock };
  });
  await send("x");
  await idle(chat);
  // Both looks came before any save point. The two that follow are those before and after the run.
  expect([seen, savePoints.length]).toEqual([[0, 0], 2]);
});

// A run that ends in error after a limit marks the quota and does not clear it. Two sign-in errors
// in one run are marked once, and the good end then clears both marks.
test.each<[string, readonly RunEvent[], readonly string[]]>([
  [
    "that ran out",
    [
      { type: "rate_limited", resetAt: "2026-01-02" },
      { ...finished, status: "error" },
    ],
    ["out until 2026-01-02"],
  ],
  [
    "that signed in again by itself",
    [{ type: "error", category: "auth" }, { type: "error", category: "auth" }, finished],
    ["signed out", "signed in since 7", "has quota"],
  ],
])("an account %s is marked for the next run", async (_case, events, marks) => {
  const told: string[] = [];
  const { chat, send } = await scriptedChat(events, () => ({
    login: {
      // The 7 must come back in clear, which shows that the value seen for this run is handed on.
      seen: () => 7,
      mark: () => told.push("signed out"),
      clear: (_id, seen) => told.push(`signed in since ${seen}`),
    },
    quota: {
      mark: (_id, until) => told.push(`out until ${until}`),
      clear: () => told.push("has quota"),
    },
  }));
  await send("x");
  await idle(chat);
  expect(told).toEqual(marks);
});

test("the app's own chats have one place each, and no tasks", async () => {
  const { events, letGo } = held();
  const { send, started, store } = await scriptedChat(events, () => ({
    company: { guidePrompt: (stage, text) => `${stage}: ${text}` },
  }));
  const guide = { projectId: "company-guide" };
  // A stage and the guide project belong together: either one without the other is refused.
  expect(await send("x", guide)).toBe("company.error.stage_project");
  expect(await send("x", { stage: 1 })).toBe("company.error.stage_project");
  expect(await send("x", { ...guide, stage: 99 })).toBe("company.error.bad_stage");
  expect(await send("x", { ...guide, taskId: "t1", stage: 1 })).toBe("tasks.error.notFound");
  expect(await send("x", { ...guide, stage: 1 })).toEqual({ runId: "run-1" });
  // Another stage does not get a place of its own: while stage 1 runs, stage 2 is busy.
  expect(await send("x", { ...guide, stage: 2 })).toBe("chat.error.busy");
  expect(started[0]).toMatchObject({
    order: { prompt: "1: x", access: "read-only" },
    part: { internal: true },
  });
  // Nothing was written for the guide's run, not even a main task.
  expect(await store.readAll()).toEqual({ readable: true, projects: {} });
  letGo();
});
