/*
 * Drives the fake bridge through `invoke` and `onEvent`, as a page would, and checks answers,
 * refusals and the order of events. The first tests use the default world, or one with a single
 * answer replaced. The last ones use a seeded live world that stops to ask, and poll for events
 * because its run goes on after `chat.send` has answered. Each test builds its own bridge, so no
 * state passes between them.
 */
import type { Handlers, IpcChannel, IpcRequest } from "@app/shared/ipc/channels";
import type { AppEvent } from "@app/shared/ipc/events";
import { expect, test } from "vitest";
import { createFakeBridge, type FakeBridge } from "./fake-bridge.ts";
import { FakeBridgeError } from "./fake-bridge-error.ts";
import type { FakeBridgeSeed } from "./seed.ts";

/**
 * The channel groups that `REQUESTS` has to cover. Its type maps over the keys of their handlers,
 * so a channel added to one of these groups without a sample request does not compile.
 */
type Built =
  | "app"
  | "setup"
  | "accounts"
  | "settings"
  | "feedback"
  | "signals"
  | "home"
  | "approvals"
  | "projects"
  | "tasks"
  | "chat"
  | "team"
  | "preview"
  | "files";

/**
 * Pieces that many requests share. The world has to know these ids by the time a request names
 * them, which is why the order of `REQUESTS` matters.
 */
const project = { projectId: "project" };
const task = { ...project, taskId: "t2" };
const profile = { profileId: "claude:default" };
const run = { runId: "team1" };

/** One valid request for every channel, in an order in which all of them can be granted. */
const REQUESTS: { readonly [C in keyof Handlers<Built>]: IpcRequest<C> } = {
  "team.start": {
    ...project,
    brief: "Trang bán bánh",
    roles: { pm: "a", builder: "b", tester: "c" },
  },
  "team.status": run,
  "team.current": project,
  "team.planMessage": { ...run, text: "Thêm phần đặt cọc" },
  "team.setWeight": { ...run, weight: "heavy" },
  "team.approveChecklist": { ...run, checklistHash: "fakehash" },
  "team.continue": run,
  "team.decide": { ...run, action: "accept_as_is" },
  "team.resume": { ...run, ...profile },
  "team.stop": run,
  "team.savePoints": project,
  "team.restore": { ...project, savePointId: "4f1c2d9", confirmed: true },

  "app.info": {},
  "app.brand": {},
  "app.locale": {},
  "app.openExternal": { url: "https://app.test/" },
  "app.openLogFolder": {},
  "app.updateState": {},
  "app.restartToUpdate": {},
  "app.busy": {},
  "app.quitAnswer": { answer: "stay" },
  "app.unreadable": {},
  "app.openUnreadableFolder": { id: 1 },
  "app.reportMissingKey": { key: "ui.none" },

  "setup.check": {},
  "setup.checkItem": { item: "git" },
  "setup.installPlan": { item: "node" },
  "setup.install": { item: "node", consent: true },
  "setup.cancel": { item: "node" },
  "setup.login": profile,
  "setup.loginPlan": profile,
  "setup.loginStep": { item: "login_claude", attempt: "attempt-1", action: "cancel" },

  "accounts.list": {},
  "accounts.add": { provider: "codex", mode: "apiKey", label: "Codex", key: "k" },
  "accounts.rename": { ...profile, label: "Tài khoản chính" },
  "accounts.agreeG1": profile,
  "accounts.setApiKey": { ...profile, key: "k" },
  "accounts.setModel": { ...profile, model: " opus " },
  "accounts.setInUse": { ...profile, lead: true },
  "accounts.setLead": { provider: "claude" },
  "accounts.recheck": {},
  "accounts.usage.refresh": { provider: "claude" },
  "accounts.wake.get": {},
  "accounts.wake.setEnabled": { provider: "codex", enabled: false },

  "settings.get": {},
  "settings.setPreset": { preset: "balanced" },
  "settings.chooseWorkspace": {},
  "feedback.copyDiagnostics": {},
  "feedback.openGroup": {},
  "signals.state": {},
  "signals.setEnabled": { enabled: false },
  "signals.preview": {},
  "home.get": {},
  "approvals.rules.list": {},
  "approvals.rules.remove": { id: "rule" },

  "projects.list": {},
  "projects.templates": {},
  "projects.templateNeeds": { templateId: "landing-vietqr" },
  "projects.createFromTemplate": { templateId: "landing-vietqr", title: "Bếp Mây" },
  "projects.pickFolder": { purpose: "open" },
  "projects.openFolder": {},
  "projects.createFolder": { name: "Bếp Mây" },
  "projects.createLoose": {},
  "projects.importEnv": { ...project, accept: true },
  "projects.rename": { ...project, title: "Bếp Mây" },
  "projects.promote": { ...project, title: "Bếp Mây" },
  "projects.reveal": project,
  "projects.remove": project,

  "tasks.list": project,
  "tasks.summary": {},
  "tasks.create": { ...project, source: "addRow" },
  "tasks.rename": { ...task, title: "Thêm mã QR" },
  "tasks.merge": task,
  "tasks.history": task,
  "chat.runMode": { ...task, ...profile },
  "chat.setRunMode": { ...task, ...profile, runMode: "plan" },
  "chat.send": { ...project, ...profile, text: "Xin chào", attachments: [] },
  "chat.stop": { runId: "run1" },
  "chat.commands": { ...project, ...profile },
  "chat.changeDiff": { ...project, from: "4f1c2d9", to: "9be07c3", file: "README.md" },
  "chat.files": { ...project, query: "read" },
  "chat.attach": { ...project, fileName: "Bánh.PNG", dataBase64: "AA==" },
  "chat.answerApproval": { requestId: "ask1", allow: true },
  "tasks.close": task,
  "tasks.archived": project,
  "tasks.archiveRead": { ...project, archiveId: "t2" },
  "tasks.adopt": { ...project, targetProjectId: "other" },

  "preview.available": project,
  "preview.start": project,
  "preview.stop": project,
  "preview.pane.show": { ...project, width: 480 },
  "preview.pane.hide": {},
  "preview.pane.reload": project,
  "files.list": { ...project, path: "" },
  "files.read": { ...project, path: "README.md" },
  "files.openExternal": { ...project, path: "README.md" },

  "accounts.forget": profile,
};

// One bridge takes all requests in turn, so what an earlier one changed is there for the next:
// `accounts.forget` stands last because others still need that profile. An answer of the wrong
// shape makes `invoke` reject, which fails the test as well.
test("every channel grants a valid request, and keeps the answer's promise", async () => {
  const bridge = createFakeBridge();
  for (const [channel, request] of Object.entries(REQUESTS))
    expect(await ask(bridge, channel, request), channel).toMatchObject({ ok: true });
});

/** As a page could ask that the compiler did not check. */
const ask = (bridge: FakeBridge, channel: string, request: unknown) =>
  bridge.invoke(channel as IpcChannel, request as never);

/**
 * Collects events in the order they are sent. Call it before the requests of interest, since the
 * bridge does not repeat past events to a new listener. Subscribing also settles the world's
 * `heard` promise.
 */
function heard(bridge: FakeBridge): AppEvent[] {
  const events: AppEvent[] = [];
  bridge.onEvent(({ event }) => events.push(event));
  return events;
}

// Covers the order of the gates in `invoke`: validation first, then the armed failure, then the
// handler.
test("a request that the main process would refuse is refused before the world changes", async () => {
  const bridge = createFakeBridge();
  // Armed before the invalid calls on purpose: they must not use it up, though two of them name
  // the same channel.
  bridge.failNext("settings.setPreset", "failed", "errors.unknown", "disk");
  // An unknown value, an extra field and an unknown channel all get the same refusal, without a
  // key or a reason.
  for (const [channel, request] of [
    ["settings.setPreset", { preset: "wild" }],
    ["settings.setPreset", { preset: "free", force: true }],
    ["settings.drop", {}],
  ] as const)
    expect(await ask(bridge, channel, request)).toEqual({
      ok: false,
      error: { code: "invalid_request" },
    });

  // The first valid call meets the armed failure and spends it.
  const wish = { preset: "free" } as const;
  expect(await bridge.invoke("settings.setPreset", wish)).toEqual({
    ok: false,
    error: { code: "failed", key: "errors.unknown", reason: "disk" },
  });
  // Still the preset from the start, so neither the refused calls nor the failed one reached the
  // handler. The same wish then goes through.
  expect(await bridge.invoke("settings.get", {})).toMatchObject({ data: { preset: "safe" } });
  expect((await bridge.invoke("settings.setPreset", wish)).ok).toBe(true);
  // Three invalid calls, one made to fail, one read and one granted make 6.
  expect(bridge.calls).toHaveLength(6);
  // `toBe` compares identity: the log holds the caller's own object, not a copy.
  expect(bridge.calls[5]!.request).toBe(wish);
});

test("an answer that breaks its promise reaches no screen", async () => {
  // The width is text here, and the error must name that field. The cast gets the wrong shape past
  // the compiler, so that the check at run time has something to catch.
  const settings = { preset: "safe", workspaceDir: "C:\\", previewPaneWidth: "480" };
  const bridge = createFakeBridge({ answers: { "settings.get": () => settings as never } });
  // A broken answer rejects the promise. It does not come back as `ok: false`, which a screen
  // could take for an ordinary refusal.
  await expect(bridge.invoke("settings.get", {})).rejects.toThrow(
    "ipc_response_invalid: settings.get previewPaneWidth",
  );
});

// Each row holds a name, the error a handler throws and what the page is told. In the first row
// the empty list of blockers disappears too, because there is no key for it to explain.
test.each<[string, unknown, object]>([
  [
    "without a text, only the code",
    new FakeBridgeError("forbidden", undefined, []),
    { code: "forbidden" },
  ],
  [
    "with a text, all there is to say",
    new FakeBridgeError(
      "failed",
      "projects.error.remove_busy",
      [{ kind: "preview", count: 1 }],
      "x",
    ),
    {
      code: "failed",
      key: "projects.error.remove_busy",
      blockers: [{ kind: "preview", count: 1 }],
      reason: "x",
    },
  ],
  ["anything else", new TypeError("x"), { code: "failed" }],
])("a refusal tells the page: %s", async (_name, error, told) => {
  const refuse = () => {
    throw error;
  };
  // Answers in the seed win over the world's own, so this one takes the place of the usual
  // `home.get`.
  const bridge = createFakeBridge({ answers: { "home.get": refuse } });
  expect(await bridge.invoke("home.get", {})).toEqual({ ok: false, error: told });
});

// Runs without `live` in the seed, so the echoing runs answer here.
test("a message is answered after its run is known, and before the page goes on", async () => {
  const bridge = createFakeBridge();
  const events = heard(bridge);
  const sent = bridge.invoke("chat.send", REQUESTS["chat.send"]);
  // No await yet: the handler has already run inside `invoke`, but its events must wait until the
  // caller can know the run's id.
  expect(events).toEqual([]);
  expect(await sent).toEqual({ ok: true, data: { runId: "run1" } });
  // After the await all three events are there, so the page finds a complete run when it goes on.
  expect(events.map((event) => event.kind === "run" && event.event.type)).toEqual([
    "run_started",
    "text_delta",
    "run_finished",
  ]);
});

// Follows the `gen` counter, which rises with each change of mode and tells a current request from
// an outdated one.
test("a held run mode is left for the one before the plan, and old news changes nothing", async () => {
  const bridge = createFakeBridge();
  const chat = { ...task, ...profile };
  const set = async (part: Partial<IpcRequest<"chat.setRunMode">>) => {
    const answer = await bridge.invoke("chat.setRunMode", { ...chat, ...part });
    return answer.ok && answer.data;
  };
  // Going into plan stores the mode before it as `planReturn`, here `manual`, and takes `gen` to
  // 1.
  expect(await set({ runMode: "plan" })).toEqual({ runMode: "plan", gen: 1, planReturn: "manual" });
  // This caller still believes in `gen` 0 while the world is at 1. The answer is granted but
  // carries the unchanged state, so the caller can catch up.
  expect(await set({ runMode: "auto", expectGen: 0 })).toMatchObject({ runMode: "plan", gen: 1 });
  // Leaving needs no mode in the request: `planReturn` supplies `manual`, is dropped from the
  // answer, and `gen` becomes 2.
  expect(await set({ leavePlan: true })).toEqual({ runMode: "manual", gen: 2 });

  // A message names the generation it was written under. With `gen` at 2, a message from 1 is
  // refused and one from 2 goes out.
  const message = { ...REQUESTS["chat.send"], taskId: "t2", runMode: "manual" };
  for (const [runModeGen, ok] of [
    [1, false],
    [2, true],
  ] as const)
    expect((await bridge.invoke("chat.send", { ...message, runModeGen })).ok).toBe(ok);
});

/** A world whose AI asks before it installs something, without waiting in between. */
const asking: FakeBridgeSeed = {
  projects: [{ id: "project", title: "Bếp Mây", path: "D:\\Bếp Mây", createdAt: "2026-12-01" }],
  live: {
    pace: 0,
    // If allowed, the run goes on to the last step and writes "Đã cài."; if not, `refused` takes
    // the place of the remaining steps.
    reply: () => [
      {
        type: "ask",
        ask: {
          tool: "Bash",
          target: "npm install qrcode",
          class: "install",
          inside: true,
          remember: { kind: "prefix", value: "npm install" },
        },
        refused: [{ type: "text_delta", text: "Không cài." }],
      },
      { type: "text_delta", text: "Đã cài." },
    ],
  },
};

// Each row gives the user's decision, the text that must end up in the history, and how many
// projects have remembered rules afterwards.
test.each([
  [true, "Đã cài.", 1],
  [false, "Không cài.", 0],
])("a live run waits for the user: allowed %s", async (allow, text, rules) => {
  const bridge = createFakeBridge(asking);
  const events = heard(bridge);
  // Gives the first event of a kind, so `find("task")` is the one sent when the run began, not the
  // one at its end.
  const find = <K extends AppEvent["kind"]>(kind: K) =>
    events.find((event): event is Extract<AppEvent, { kind: K }> => event.kind === kind);
  await bridge.invoke("chat.send", REQUESTS["chat.send"]);
  // `chat.send` answers as soon as the run is set up; the question comes later, from the
  // background.
  await expect.poll(() => find("approval")).toBeDefined();
  // The task had no title of its own, so it takes the message's text.
  expect(find("task")).toMatchObject({ task: { running: true, title: "Xin chào" } });

  // Both rows send `remember: true`, which shows that a refusal is not remembered.
  const answer = { requestId: find("approval")!.requestId, allow, remember: true };
  expect((await bridge.invoke("chat.answerApproval", answer)).ok).toBe(true);
  // The task's event must be the very last one, after `run_finished`.
  await expect.poll(() => events.at(-1)).toMatchObject({ kind: "task", task: { running: false } });
  // The first answer took the request off the waiting list, so the same answer again is stale.
  expect(await bridge.invoke("chat.answerApproval", answer)).toMatchObject({
    error: { key: "errors.stale" },
  });

  // The message named no task and went to the project's first, `t1`. The two `run` records are the
  // start and the finish, with the written text kept between them as one record.
  const history = await bridge.invoke("tasks.history", { ...project, taskId: "t1" });
  expect(history).toMatchObject({
    data: { records: [{ type: "user" }, { type: "run" }, { type: "text", text }, { type: "run" }] },
  });
  const remembered = await bridge.invoke("approvals.rules.list", {});
  expect(remembered.ok && remembered.data.projects.length).toBe(rules);
});

// Stops the run while its question is still open, when it would otherwise wait without end.
test("a live run ends once, however it is stopped", async () => {
  const bridge = createFakeBridge(asking);
  const events = heard(bridge);
  const sent = await bridge.invoke("chat.send", REQUESTS["chat.send"]);
  const runId = sent.ok ? sent.data.runId : "";
  await expect.poll(() => events.some((event) => event.kind === "approval")).toBe(true);
  await bridge.invoke("chat.stop", { runId });
  // The run is already gone from the running ones, so this second stop must pass without an error
  // or another event.
  await bridge.invoke("chat.stop", { runId });
  const ends = events.filter((e) => e.kind === "run" && e.event.type === "run_finished");
  // The array has to match in length too, so a second `run_finished` would fail here.
  expect(ends).toMatchObject([{ event: { status: "interrupted" } }]);
});
