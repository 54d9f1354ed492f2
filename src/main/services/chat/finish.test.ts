/*
 * Runs whole chats with scripted events, git and team, and checks what the end of a run leaves
 * behind: notices, history, the last event and the merge of a copy. A test gives scriptedChat its
 * events and, where needed, the ports it replaces, then sends a message. It must wait for idle
 * before it looks at the outcome, because send answers while the run is still going.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { RunEvent } from "@app/shared/runs/run-events";
import type { TeamStateName } from "@app/shared/team/team-phase";
import { expect, test } from "vitest";
import type { ChatTeam } from "./ports.ts";
import {
  finished,
  idle,
  idleTeam,
  inTask,
  scriptedChat,
  scriptedGit,
} from "./testing/scripted-chat.ts";

const say = (text: string): RunEvent => ({ type: "text_delta", text });
const call: RunEvent = { type: "tool_call", kind: "edit", target: "menu.md", description: "Sửa" };
const usage: RunEvent = { type: "usage", inTok: 1, outTok: 2, cacheTok: 0 };

test("the page hears of the end last, when all is kept and the task is still held", async () => {
  const { git, savePoints } = scriptedGit();
  const atEnd: unknown[] = [];
  const world = await scriptedChat(
    [say("Để em "), usage, say("sửa."), call, say("Xong."), finished],
    () => ({ git: () => git }),
  );
  const { chat, store, history, emitted } = world;
  const { push } = emitted;
  // Looks at the world at the very moment the end is emitted. A check after idle could not tell
  // whether the history was written before or after the event.
  emitted.push = (event) => {
    if (event.kind === "run" && event.event.type === "run_finished")
      atEnd.push(
        readFileSync(join(world.project, "../chats/p", `${chat.running("p")[0]}.jsonl`), "utf8")
          .trimEnd()
          .endsWith('"sessionId":"s1"}}'),
        world.notices().length,
        savePoints.length,
      );
    return push.call(emitted, event);
  };
  expect(await world.send("Đổi giá")).toEqual({ runId: "run-1" });
  expect(await world.send("Nữa")).toBe("chat.error.busy");
  await idle(chat);
  // The history already ends with the run's record, one notice is out, and both save points are
  // made.
  expect(atEnd).toEqual([true, 1, 2]);
  expect(world.notices()).toMatchObject([{ type: "changes", from: "cccccc1", to: "cccccc2" }]);
  const { id } = await store.ensureMain("p");
  // A usage event does not split the text around it: "Để em " and "sửa." become one record, placed
  // after the usage. The tool call does split it, so "Xong." stands alone.
  expect((await history.read("p", id)).slice(1)).toMatchObject([
    { event: usage },
    { type: "text", text: "Để em sửa." },
    { event: { type: "tool_call", kind: "edit", target: "menu.md" } },
    { type: "text", text: "Xong." },
    { event: finished },
  ]);
  expect(JSON.stringify(await history.read("p", id))).not.toContain("description");
});

// Neither case yields a run_finished event, so the end expected below has to be made by the chat
// itself.
test.each<[string, () => AsyncIterable<RunEvent>]>([
  ["ends without saying so", async function* () {}],
  [
    "breaks",
    async function* () {
      yield usage;
      throw new Error("x");
    },
  ],
])("a run that %s ends as a failure", async (_case, events) => {
  const { send, chat, emitted } = await scriptedChat(events);
  await send("x");
  await idle(chat);
  expect(emitted.slice(-2)).toMatchObject([
    { event: { type: "error", category: "unknown" } },
    { event: { type: "run_finished", status: "error" } },
  ]);
});

const block = (tag: string, body: unknown) => `\`\`\`${tag}\n${JSON.stringify(body)}\n\`\`\``;
/**
 * A balloon takes two UTF-16 units, so this text has 400; the notice expected below keeps 150
 * balloons, which are 300 units.
 */
const rule = { op: "add", text: "🎈".repeat(200) } as const;
/**
 * JSON writes this character as a six-character escape, so the 7,000 grow to 42,000 in the block.
 */
const brief = "\u0001".repeat(7_000);

test("what a reply leaves behind is told as far as the page takes it", async () => {
  const reply = `Nhé.\n${block("acme-team", { brief: `${brief}x`, weight: "heavy" })}\n${block("acme-rule", { rule_change: rule })}`;
  const briefs: string[] = [];
  const { send, chat, emitted, notices } = await scriptedChat([say(reply), finished], () => ({
    teamTag: "acme-team",
    team: {
      ...idleTeam,
      start: async (_projectId, text, roles, weight) => {
        briefs.push(`${text.length} ${Object.values(roles).join(" ")} ${weight}`);
        return { ok: true, runId: "team-1" };
      },
    },
    roleCandidates: () =>
      (["claude", "codex"] as const).map((provider) => ({
        id: `${provider}:a`,
        provider,
        loggedIn: true,
        inUse: true,
        outOfQuota: false,
      })),
    rules: {
      tag: "acme-rule",
      store: {
        read: async () => null,
        change: async (_root, { text }) => ({ ok: true, line: `- ${text}`, count: 1 }),
      },
    },
    post: {
      instructions: () => "Viết bài.",
      knowsStyle: () => true,
      // The first path is there to be dropped for its length, and so is the first text below; the
      // short ones beside them must stay.
      keptPosts: () => ["a".repeat(201), "social/1/post.json"],
      blockTexts: () => ["b".repeat(4_001), "bài"],
    },
  }));
  await send("x", { postMode: true });
  await idle(chat);
  // The team gets the whole brief, 7,000 characters and the x, even though its block is too long
  // for the page.
  expect(briefs).toEqual(["7001 claude:a claude:a codex:a heavy"]);
  expect(notices()).toEqual([
    { type: "teamStarted", teamRunId: "team-1" },
    { type: "rule", op: "add", text: "🎈".repeat(150) },
  ]);
  // There is no handoffBlock, as toEqual would show. The rule's block is kept and comes after the
  // post's own.
  expect(emitted.at(-1)).toEqual({
    kind: "run",
    runId: "run-1",
    event: finished,
    posts: ["social/1/post.json"],
    postBlocks: ["bài", block("acme-rule", { rule_change: rule })],
  });
});

test.each<[string, TeamStateName, readonly string[]]>([
  ["the plan waits", "planned", ["readOnly", "leak"]],
  ["the team builds", "building", ["readOnly"]],
])("while %s, a chat only reads, and a changed folder is told", async (_case, state, told) => {
  // Each status differs from the one before, so the folder seems changed whenever it is looked at
  // twice.
  let looks = 0;
  const { git, savePoints } = scriptedGit({ status: async () => `?? ${++looks}` });
  const team: ChatTeam = {
    ...idleTeam,
    isActive: () => true,
    runState: () => state,
  };
  const reply = block("acme-team", { brief: "Làm" });
  const { send, chat, started, notices } = await scriptedChat([say(reply), finished], () => ({
    git: () => git,
    team,
    teamTag: "acme-team",
    roleCandidates: () => [],
  }));
  await send("x");
  await idle(chat);
  expect(started[0]!.order).toMatchObject({ access: "read-only" });
  expect(savePoints).toEqual([]);
  // The reply tries to hand over work while a team is active, so "busy" ends both lists. A changed
  // folder is told as "leak" only while the plan waits.
  expect(notices().map(({ type }) => type)).toEqual([...told, "busy"]);
});

test("one step that fails costs the user none of the others", async () => {
  // This makes both save points fail, and without them the changes have nothing to be compared
  // with: hence the three notices below.
  const { git } = scriptedGit({ hasEnvFileStaged: async () => true });
  const { send, chat, store, emitted, notices, logged } = await scriptedChat(
    () =>
      (async function* () {
        // Replaced only when the events are first read, so the start of the run still has the
        // working store and only later writes fail.
        store.update = () => Promise.reject(new Error("full"));
        yield finished;
      })(),
    () => ({ git: () => git }),
  );
  await send("x");
  await idle(chat);
  expect(notices().map(({ type }) => type)).toEqual([
    "savePointFailed",
    "savePointFailed",
    "changesNoBasis",
  ]);
  expect(logged).toContain("task_session_write_failed");
  expect(emitted.at(-1)).toMatchObject({ event: finished });
});

test("a copy task works in its own folder, whatever the team does, and is merged once it is free", async () => {
  const { git, savePoints } = scriptedGit();
  const merged: unknown[] = [];
  const world = await scriptedChat([finished], ({ tasks }) => ({
    git: () => git,
    team: { ...idleTeam, isActive: () => true, runState: () => "building" },
    tasks: {
      ...tasks,
      copies: { ...tasks.copies, unmergedTip: async () => "c1" },
      merge: {
        ...tasks.merge,
        // Notes the number of active chats at the time of the merge; the 0 expected below shows
        // that the slot was freed first.
        auto: async (_projectId, taskId) => merged.push(taskId, world.chat.activeCount()),
      },
    },
  }));
  const { id: taskId } = await world.store.createCopy("p");
  await world.send("x", inTask(taskId));
  await idle(world.chat);
  const folder = `/copies/${taskId}`;
  // The team is building here too, yet the copy may edit. Its memory still belongs to the project
  // folder.
  expect(world.started).toMatchObject([
    { order: { cwd: folder, memoryRoot: world.project, access: "edit" }, part: { copy: true } },
  ]);
  expect([merged, savePoints.length]).toEqual([[taskId, 0], 2]);
});
