/** Runs of the scripted tools that ask for permission, over the real pipe and the real script. */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { collect, createWorld } from "../adapters/world.ts";
import type { World } from "../adapters/world.ts";
import { createStack, saidIn } from "../agents/stack.ts";
import type { Stack, User } from "../agents/stack.ts";

let world: World;
let stack: Stack;
beforeEach(async () => {
  // Writes one level above the project, which makes it a step that must be asked for even where
  // edits are accepted.
  const copy = { run: "cp note.txt ../out.txt", why: "Chép ra ngoài" };
  // Says the result of the step before as the AI's reply, so a test can read in the reply what the
  // tool was told.
  const told = { say: "{{result}}" };
  world = createWorld({
    scenarios: {
      copy: [copy, told],
      both: [copy, { run: "git commit --amend -m x" }, told],
      asks: [{ ask: "Màu nào?", options: ["Đỏ", "Xanh"] }, { say: "Chọn {{answer}}" }],
      planned: [
        { plan: "# Bảng giá\n\n1. Ghi giá" },
        { when: "refused", say: "Dừng." },
        { when: "approved", write: "gia.txt", text: "30k" },
      ],
      eager: [{ write: "gia.txt", text: "30k" }, told],
    },
  });
  stack = await createStack(world);
  writeFileSync(join(world.project, "note.txt"), "a");
});
afterEach(async () => {
  await stack.close();
  world.remove();
});

const edit = { runMode: "acceptEdits" } as const;
const yes: User = () => ({ allow: true });
const no: User = () => ({ allow: false });
/**
 * Makes no decision. It stands where a step is expected to pass without a question.
 */
const nobody: User = () => null;
const inProject = (file: string) => existsSync(join(world.project, file));
const wasCopied = () => inProject("../out.txt");
/**
 * Keeps the answers of those notes that hold a question; the others give an empty list and vanish
 * in the flattening.
 */
const toldTheTool = () =>
  world.tools.notes().flatMap((note) => (note.asked === undefined ? [] : [note.answer]));

test("a step is asked, remembered, and passes unasked the second time", async () => {
  await stack.run("claude", "[[copy]]", () => ({ allow: true, remember: true }), edit);
  expect(stack.asked).toMatchObject([
    {
      tool: "Bash",
      target: "cp note.txt ../out.txt",
      class: "write_out",
      inside: false,
      headline: "Chép ra ngoài",
      remember: { kind: "prefix", value: "cp" },
    },
  ]);
  expect(wasCopied()).toBe(true);

  // This run holds the same copy and then an amended commit, with a user who refuses. The list
  // grows by one entry, of class history, so the copy passed on the remembered prefix "cp" and the
  // refusal hit the commit alone.
  const events = await stack.run("claude", "[[both]]", no, edit);
  expect(stack.asked.map((event) => event.class)).toEqual(["write_out", "history"]);
  expect(saidIn(events)).toContain("The user declined this step.");
});

test("a refusal reaches the AI in the user's own words, and the run goes on", async () => {
  // A refused step does not fail the run: the tool gets the user's message as its result, repeats
  // it, and ends with success.
  const refuse: User = () => ({ allow: false, message: " Để trong dự án thôi " });
  const events = await stack.run("claude", "[[copy]]", refuse, edit);
  expect(wasCopied()).toBe(false);
  expect(saidIn(events)).toContain("Để trong dự án thôi");
  expect(events.at(-1)).toMatchObject({ status: "success" });
});

test("a bridge that dies allows nothing", async () => {
  const runner = stack.runner();
  const run = runner.start(world.options("claude", "[[copy]]", edit));
  const ended = collect(run);
  // The question has to be open before the bridges close; otherwise the test would not catch a
  // step that is waiting.
  await expect.poll(() => stack.asked.length, { timeout: 30_000 }).toBe(1);
  await stack.closeBridges();
  expect((await ended).at(-1)).toMatchObject({ status: "success" });
  // Neither the copy nor the lock may be left, the tool must have read a refusal, and a yes that
  // comes too late finds no request to answer.
  expect([wasCopied(), stack.isLocked()]).toEqual([false, false]);
  expect(toldTheTool()).toMatchObject([{ allow: false }]);
  expect(await stack.registry.answer(stack.asked[0]!.requestId, true)).toBe(false);
});

test("a page that was loaded anew hears of what waits, and can answer it", async () => {
  const runner = stack.runner();
  const ended = collect(runner.start(world.options("claude", "[[copy]]", edit)));
  await expect.poll(() => stack.asked.length, { timeout: 30_000 }).toBe(1);
  // What still waits is sent once more as an equal event with the same requestId, so an answer to
  // either copy settles the one request.
  stack.registry.announcePending();
  const [first, again] = stack.asked;
  expect(again).toEqual(first);
  const { requestId } = again!;
  expect(await stack.registry.answer(requestId, true)).toBe(true);
  // A request can be answered once, so the second yes gives false. After that there is nothing
  // left to announce, and the list stays at two.
  expect(await stack.registry.answer(requestId, true)).toBe(false);
  await ended;
  expect(wasCopied()).toBe(true);
  stack.registry.announcePending();
  expect(stack.asked).toHaveLength(2);
});

test("the AI's questions reach the user, and every one must be answered", async () => {
  const taken: boolean[] = [];
  // Tries a blank answer first. It is turned down, which taken records as false, and the request
  // stays open for the real answer. That one arrives without its outer spaces, as the exact reply
  // shows.
  const user: User = ({ requestId }) => {
    void stack.registry
      .answer(requestId, true, { answers: { "Màu nào?": " " } })
      .then((answer) => taken.push(answer));
    return { allow: true, answers: { "Màu nào?": " Xanh " } };
  };
  expect(saidIn(await stack.run("claude", "[[asks]]", user, edit))).toBe("Chọn Xanh");
  expect(taken).toEqual([false]);
  expect(stack.asked[0]).toMatchObject({ headline: "Màu nào?", class: "unknown" });
});

test("in plan mode nothing happens before the user approves the plan", async () => {
  const plan = { runMode: "plan" } as const;
  // The user would allow everything, yet is not even asked: a write without an approved plan is
  // stopped on its own.
  await stack.run("claude", "[[eager]]", yes, plan);
  expect([stack.asked, inProject("gia.txt")]).toEqual([[], false]);
  // The scenario branches on the answer: a no leads to the word "Dừng.", a yes to the writing of
  // gia.txt. The headline is the plan's first heading without its mark.
  await stack.run("claude", "[[planned]]", no, plan);
  expect(stack.asked.at(-1)).toMatchObject({
    headline: "Bảng giá",
    plan: "# Bảng giá\n\n1. Ghi giá",
  });
  expect(inProject("gia.txt")).toBe(false);
  await stack.run("claude", "[[planned]]", yes, plan);
  expect(inProject("gia.txt")).toBe(true);
});

test("what is remembered in a copy of the project holds for the project, and the other way round", async () => {
  const copy = join(world.root, "copy");
  mkdirSync(copy);
  // The tool works in the copy, while memoryRoot ties what is remembered to the project.
  const project = { root: copy, memoryRoot: world.project };
  const write = { runMode: "manual", cwd: copy } as const;
  await stack.run("claude", "[[eager]]", () => ({ allow: true, remember: true }), write, project);
  expect(existsSync(join(copy, "gia.txt"))).toBe(true);
  expect(await stack.rules.rulesFor(world.project)).toMatchObject([
    { kind: "write", value: world.project },
  ]);
  // The first of these runs works in the copy, the second in the project itself. Neither asks, so
  // the count stays at the one question of the run that was remembered.
  await stack.run("claude", "[[eager]]", nobody, write, project);
  await stack.run("claude", "[[eager]]", nobody, { runMode: "manual" });
  expect(stack.asked).toHaveLength(1);
  // Four parts mean three line breaks, as many as there were runs; those made in the copy have
  // left their trace in the project too.
  expect(readFileSync(join(world.project, ".app", "handoff.md"), "utf8").split("\n")).toHaveLength(
    4,
  );
});

test("Antigravity asks over the same pipe", async () => {
  await stack.run("antigravity", "[[copy]]", no, { runMode: "auto" });
  expect([stack.asked.map(({ target }) => target), wasCopied()]).toEqual([
    ["cp note.txt ../out.txt"],
    false,
  ]);
  await stack.run("antigravity", "[[copy]]", yes, { runMode: "auto" });
  expect(wasCopied()).toBe(true);

  // What the user allows one AI for good, another may do too.
  await stack.run("claude", "[[copy]]", () => ({ allow: true, remember: true }), edit);
  // The file is removed so that its return proves that the last run made the copy. The three
  // questions are two from Antigravity and one from Claude; the last run passes on the rule that
  // Claude's run left.
  rmSync(join(world.project, "../out.txt"));
  await stack.run("antigravity", "[[copy]]", nobody, { runMode: "auto" });
  expect([stack.asked.length, wasCopied()]).toEqual([3, true]);
});
