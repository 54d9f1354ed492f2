/*
 * Checks that the invented worlds and the scripted AI give the app only what its contracts allow.
 * The first test walks through every world and reads what its screens would ask for. The later
 * ones play whole stories over the bridge: a listener consents to whatever is asked, its list of
 * events grows as the run goes on, and the test polls that list until the story has ended.
 */
import type { IpcChannel, IpcRequest } from "@app/shared/ipc/channels";
import { isAppEvent, type AppEvent } from "@app/shared/ipc/events";
import { expect, test } from "vitest";
import { createFakeBridge, type FakeBridge } from "../fake-bridge.ts";
import { shopReply } from "./replies.ts";
import { shop } from "./shop.ts";
import { WORLDS } from "./worlds.ts";

/** Refusals are part of a world; an answer of the wrong shape makes `invoke` reject. */
async function read<C extends IpcChannel>(bridge: FakeBridge, channel: C, request: IpcRequest<C>) {
  const answer = await bridge.invoke(channel, request);
  // A refusal turns into undefined, so the caller decides whether it matters: toBeDefined fails on
  // it, a bare await lets it pass.
  return answer.ok ? answer.data : undefined;
}

/**
 * Goes down folder by folder from the root, which is the empty path and so adds no leading slash.
 * A folder that cannot be listed fails the test, while a refused file is passed over.
 */
async function readFiles(bridge: FakeBridge, projectId: string, folder: string): Promise<void> {
  const list = await read(bridge, "files.list", { projectId, path: folder });
  for (const { name, kind } of list!.entries) {
    const path = folder === "" ? name : `${folder}/${name}`;
    if (kind === "dir") await readFiles(bridge, projectId, path);
    else await read(bridge, "files.read", { projectId, path });
  }
}

test.each(Object.entries(WORLDS))(
  "the world %s holds only what its screens may get",
  async (_name, world) => {
    // Setting live to undefined after the spread drops the scripted replies and the messages
    // already sent, so the world is read as it was seeded.
    const bridge = createFakeBridge({ ...world.seed(), live: undefined });
    for (const channel of [
      "app.info",
      "app.brand",
      "app.locale",
      "app.updateState",
      "app.busy",
      "app.unreadable",
      "home.get",
      "setup.check",
      "accounts.list",
      "accounts.wake.get",
      "approvals.rules.list",
      "signals.preview",
      "projects.templates",
      "tasks.summary",
    ] as const)
      expect(await read(bridge, channel, {}), channel).toBeDefined();

    const { projects } = (await read(bridge, "projects.list", {}))!;
    for (const { id: projectId } of projects) {
      const { tasks } = (await read(bridge, "tasks.list", { projectId }))!;
      for (const { id: taskId } of tasks)
        expect(await read(bridge, "tasks.history", { projectId, taskId })).toBeDefined();
      // Null passes toBeDefined, so an answer that there is no team is not a failure here.
      expect(await read(bridge, "team.current", { projectId })).toBeDefined();
      expect(await read(bridge, "team.savePoints", { projectId })).toBeDefined();
    }
    // Only the first project's files are read, and a world without projects skips this.
    if (projects[0]) await readFiles(bridge, projects[0].id, "");
  },
);

/** A page that says yes to everything, and remembers what it heard. */
function agreeable(bridge: FakeBridge): AppEvent[] {
  const events: AppEvent[] = [];
  bridge.onEvent(({ event }) => {
    events.push(event);
    if (event.kind === "approval") {
      const { requestId, questions = [] } = event;
      // Takes the first option of each question, keyed by the question's text, even where several
      // may be chosen. For the bakery's script that is "Giao tận nơi" and "500.000 ₫".
      const answers = questions.map(({ question, options }) => [question, options[0]!.label]);
      // Not awaited, as the listener only sets the answer going. The answers key is sent only if
      // there were questions.
      void bridge.invoke("chat.answerApproval", {
        requestId,
        allow: true,
        ...(questions.length > 0 && { answers: Object.fromEntries(answers) }),
      });
    }
    // Without this yes the run would stay at the plan. The hash sent back is the one that came
    // with the plan shown.
    if (event.kind === "team" && event.run.phase === "waiting_plan_approval")
      void bridge.invoke("team.approveChecklist", {
        runId: event.run.runId,
        checklistHash: event.run.checklistHash!,
      });
  });
  return events;
}

/**
 * A new bridge for each test, so no events or history carry over. Pace 0 keeps the scripted steps
 * from taking real time.
 */
const fast = () => createFakeBridge({ ...shop(), live: { reply: shopReply, pace: 0 } });

// The optional third value is a step that must turn up on the way, since an error status alone
// does not tell which script ran. The last text matches no word and gets the ordinary work.
test.each<[string, string, object?]>([
  ["Cài giúp mình phần mã QR", "success"],
  ["Bạn cứ hỏi mình", "success"],
  ["Lên kế hoạch trước", "success"],
  ["Thử khi hết hạn mức", "error", { type: "rate_limited" }],
  ["Thử khi mất mạng", "error", { type: "error", category: "network" }],
  ["Viết thật dài", "success"],
  ["Thêm mã QR", "success"],
])("the AI of the bakery answers: %s", async (text, status, sign) => {
  const bridge = fast();
  const events = agreeable(bridge);
  const place = { projectId: "qua-tet", taskId: "main" };
  const message = { ...place, profileId: "claude:default", text, attachments: [] };
  expect((await bridge.invoke("chat.send", message)).ok).toBe(true);
  // Worked out anew on each call, because the events keep coming while the test polls.
  const steps = () => events.flatMap((event) => (event.kind === "run" ? [event.event] : []));
  await expect.poll(() => steps().at(-1)).toMatchObject({ type: "run_finished", status });
  if (sign) expect(steps()).toContainEqual(expect.objectContaining(sign));
  // Comparing with an empty list, not counting, makes a failure print the events that broke the
  // contract.
  expect(events.filter((event) => !isAppEvent(event))).toEqual([]);
  expect(await read(bridge, "tasks.history", place)).toBeDefined();
});

test("a project that is given to the team gets planned, made and checked", async () => {
  const bridge = fast();
  const events = agreeable(bridge);
  const message = { profileId: "claude:default", text: "Giao cho nhóm AI", attachments: [] };
  await bridge.invoke("chat.send", { projectId: "qua-tet", ...message });
  // The whole list must match in order, so a phase that is skipped, or reported twice, fails the
  // test as well.
  const phases = () => events.flatMap((event) => (event.kind === "team" ? [event.run.phase] : []));
  await expect
    .poll(phases)
    .toEqual(["planning", "waiting_plan_approval", "working", "checking", "done"]);
  expect(events.filter((event) => !isAppEvent(event))).toEqual([]);
});

test("a bare computer is made ready: tools installed, then signed in", async () => {
  const seed = WORLDS["bare-computer"]!.seed();
  const bridge = createFakeBridge({ ...seed, live: { reply: shopReply, pace: 0 } });
  const events = agreeable(bridge);
  const stateOf = async (item: IpcRequest<"setup.checkItem">["item"]) =>
    (await read(bridge, "setup.checkItem", { item }))!.check.state;
  const login = () => bridge.invoke("setup.login", { profileId: "claude:default" });

  // Tried too early on purpose: signing in has to be refused while the tool is missing.
  expect(await login()).toMatchObject({ error: { key: "setup.fix.login.cli_missing" } });
  for (const item of ["git", "node", "cli_claude"] as const) {
    // Checked just before its own install, so installing one tool must not make the next one count
    // as present.
    expect(await stateOf(item)).toBe("missing");
    await bridge.invoke("setup.install", { item, consent: true });
    // Polled, since the install may still be under way when its call has been answered.
    await expect.poll(() => stateOf(item)).toBe("ok");
  }
  expect((await login()).ok).toBe(true);
  const signedIn = async () =>
    (await read(bridge, "accounts.list", {}))!.profiles
      .filter(({ loginState }) => loginState === "logged_in")
      .map(({ id }) => id);
  // Exactly one account may come out signed in: the one the login named.
  await expect.poll(signedIn).toEqual(["claude:default"]);
  expect(events.filter((event) => !isAppEvent(event))).toEqual([]);
});
