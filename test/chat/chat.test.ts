/*
 * Exercises chats with scripted AI tools, from the message that is sent to what remains in the
 * project: files, commits, notices and history. Each test that runs a chat opens a place, a
 * temporary folder with its own tools, and starts its programs there. Requests go through ask, and
 * a test waits for the end of a run or for an event before it looks at the results. What a second
 * program knows of the first comes from that folder, which is how the tests look at restarts and
 * kills.
 */
import {
  existsSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { inGitQueue } from "@app/main/headless/git/git-queue";
import { isPidAlive } from "@app/platform/process-probe";
import { git } from "../projects/git-folder.ts";
import { childProgram, ended, nextMessage } from "../storage/child-program.ts";
import { toolsFolder } from "../tools/tools-folder.ts";
import type { ToolSettings } from "../tools/tools-folder.ts";
import { startProgram } from "./program.ts";
import type { Program } from "./program.ts";

/** A place for one program, with its own AI tools; whatever runs there is closed with the test. */
function place(scenarios: ToolSettings["scenarios"] = {}) {
  // The prefix ends in a space, so the paths in these tests hold one. The real path is taken
  // because a tool may report its folder with links resolved, as with /var on macOS, and the tests
  // compare the two as text.
  const root = realpathSync.native(mkdtempSync(join(tmpdir(), "chat ")));
  const tools = toolsFolder(join(root, "tools"), { scenarios });
  const open = new Set<Program>();
  onTestFinished(async () => {
    // Programs are closed before their folder goes. Those that a test has stopped have left the
    // set and are not closed a second time.
    for (const program of open) await program.close();
    rmSync(root, { recursive: true, force: true, maxRetries: 5 });
  });
  return {
    root,
    tools,
    start: async () => {
      const program = await startProgram(root);
      open.add(program);
      return program;
    },
    stop: async (program: Program) => {
      await program.close();
      open.delete(program);
    },
  };
}

/** However busy the machine is. */
const soon = { timeout: 30_000 };

const codex = { profileId: "codex:default", attachments: [] };
const newProject = async (program: Program, name: string) =>
  (await program.ask("projects.createFolder", { name })).project;

/**
 * Keeps the order in which the notices came; events of another kind give an empty list and drop
 * out.
 */
const noticesOf = ({ events }: Program) =>
  events.flatMap((event) => (event.kind === "chat" ? [event.notice] : []));

test("a shop is made, a message changes it, and all of it is there after a restart", async () => {
  const change = { op: "add", text: "Giá luôn có chữ đ" };
  // A rule reaches the program inside the AI's reply, as JSON in a fenced block. The second part
  // of the test checks that it ends up as a line in rules.md.
  const block = `\`\`\`acme-rule\n${JSON.stringify({ rule_change: change })}\n\`\`\``;
  const { start, stop, tools } = place({ rule: [{ say: `Em nhớ rồi.\n\n${block}` }] });
  const first = await start();
  const { project } = await first.ask("projects.createFromTemplate", {
    templateId: "landing-vietqr",
    title: "Tiệm chè",
    shopName: "Chè Hoa",
    product: "Chè bưởi",
    price: 25_000,
    bankBin: "970436",
    accountNumber: "0123456789",
    accountName: "Nguyễn Thị Đào",
  });
  const projectId = project.id;
  const text = "Ghi lại: thứ hai nghỉ bán";
  const { runId } = await first.ask("chat.send", { ...codex, projectId, text });
  await first.ended(runId);
  expect(readFileSync(join(project.path, "notes.md"), "utf8")).toContain(text);
  // The prompt is looked up in what the tools noted of their standard input, by the user's text
  // that it must contain.
  const prompt = tools.notes().find(({ stdin }) => stdin?.includes(text))?.stdin;
  expect(prompt).toContain("You are the lead AI in a project chat");
  expect(prompt).not.toMatch(/the team/i); // there is none yet that would take what is handed over
  const [changes] = noticesOf(first);
  expect(changes).toMatchObject({
    type: "changes",
    files: [{ path: "notes.md", status: "A" }],
  });
  // An empty status means that the run left nothing uncommitted; the commit carries the user's
  // message in its subject.
  expect(git(project.path, "status", "--porcelain")).toBe("");
  expect(git(project.path, "log", "-1", "--format=%s")).toBe(`AI làm: ${text}`);

  const kinds = first.events.map((event) => event.kind);
  // The notice has to come before the last run event, so that whoever sees the run end already
  // knows what it changed.
  expect(kinds.indexOf("chat")).toBeLessThan(kinds.lastIndexOf("run"));
  await stop(first);

  const second = await start();
  const { tasks } = await second.ask("tasks.list", { projectId });
  expect(tasks).toMatchObject([{ title: text, running: false }]);
  const task = { projectId, taskId: tasks[0]!.id };
  const { records, active } = await second.ask("tasks.history", task);
  // The run belongs to a program that is gone, so none is active; its records must nevertheless be
  // complete, from the user's text to the successful end.
  expect(active).toEqual([]);
  expect(records[0]).toMatchObject({ type: "user", text });
  expect(records.at(-2)).toMatchObject({ type: "text", text: expect.stringContaining(text) });
  expect(records.at(-1)).toMatchObject({ event: { type: "run_finished", status: "success" } });

  // The check above does not narrow the type for TypeScript; this one does, so that from and to
  // can be read.
  if (changes?.type !== "changes") throw new Error("no changes");
  const { from, to } = changes;
  const diff = (file: string) => second.ask("chat.changeDiff", { projectId, from, to, file });
  expect((await diff("notes.md")).patch).toContain(`+- ${text}`);
  // A path that is no single file gives an empty patch, while .env is refused with an error of its
  // own.
  expect((await diff(".")).patch).toBe("");
  await expect(diff(".env")).rejects.toMatchObject({ key: "chat.error.changeDenied" });

  const again = await second.ask("chat.send", { ...codex, projectId, text: "[[rule]]" });
  await second.ended(again.runId);
  expect(noticesOf(second)).toEqual([{ type: "rule", op: "add", text: "Giá luôn có chữ đ" }]);
  expect(readFileSync(join(project.path, ".workbench", "rules.md"), "utf8")).toBe(
    "- Giá luôn có chữ đ\n",
  );
  // The program is new but the chat is not: the message after the restart continues the earlier
  // conversation.
  const started = second.logged.find(({ event }) => event === "chat_started");
  expect(started).toMatchObject({ resume: true });
});

/** A command that ends once the folder holds a file "go". */
const untilGo = {
  run: `node -e "const t = setInterval(() => require('fs').existsSync('go') && clearInterval(t), 20)"`,
};

test("three projects work at once, each in its own folder", async () => {
  // The tool stops at the first step until its project holds a file "go", then writes the folder
  // in which it runs to a.txt.
  const { start } = place({
    wait: [untilGo, { write: "a.txt", text: "{{cwd}}" }, { say: "Xong." }],
  });
  const program = await start();
  const projects = [];
  for (const name of ["Một", "Hai", "Ba"]) projects.push(await newProject(program, name));
  const runs = await Promise.all(
    projects.map(({ id: projectId }) =>
      program.ask("chat.send", { ...codex, projectId, text: "[[wait]]" }),
    ),
  );
  // None of the three can get past its first step yet, so the summary is bound to find them at
  // work together. The files that let them go on are written after it.
  const { projects: busy } = await program.ask("tasks.summary", {});
  expect(busy).toMatchObject(projects.map(({ id }) => ({ projectId: id, running: 1, busy: 1 })));
  for (const { path } of projects) writeFileSync(join(path, "go"), "");
  await Promise.all(runs.map(({ runId }) => program.ended(runId)));
  for (const { path } of projects) {
    // Each file must name the folder it lies in; runs that had mixed up their folders would show
    // here.
    expect(readFileSync(join(path, "a.txt"), "utf8")).toBe(path);
    expect(git(path, "show", "--stat", "--format=", "HEAD")).toContain("a.txt");
  }
  expect(noticesOf(program).map(({ type }) => type)).toEqual(["changes", "changes", "changes"]);
  // Polled, because a project may count as busy for a moment after its run has ended.
  await expect.poll(() => program.ask("tasks.summary", {}), soon).toEqual({ projects: [] });
});

test("a careful mode asks first, and a stopped run keeps what it did", async () => {
  const first = { write: "menu.md", text: "Cà phê 35.000đ\n" };
  const { start } = place({ ask: [first, { say: "Xong." }], stay: [first, untilGo] });
  const program = await start();
  const { id: projectId, path } = await newProject(program, "Quán");
  const { tasks } = await program.ask("tasks.list", { projectId });
  const task = { projectId, taskId: tasks[0]!.id, profileId: "claude:default" };
  const { gen } = await program.ask("chat.runMode", task);
  // The mode is changed against the number in gen that was read just before. The answer brings a
  // new one, which goes along with each message sent in this mode.
  const held = await program.ask("chat.setRunMode", { ...task, runMode: "manual", expectGen: gen });
  const mode = { runMode: held.runMode, runModeGen: held.gen };
  const send = (text: string) =>
    program.ask("chat.send", { ...task, ...mode, text, attachments: [] });

  const asked = await send("[[ask]]");
  const approval = await program.event(({ kind }) => kind === "approval");
  if (approval.kind !== "approval") throw new Error("nobody asked");
  // While the question is open the file must not exist; it is there only after the yes.
  expect([approval.runId, existsSync(join(path, "menu.md"))]).toEqual([asked.runId, false]);
  await program.ask("chat.answerApproval", { requestId: approval.requestId, allow: true });
  expect(await program.ended(asked.runId)).toMatchObject({ event: { status: "success" } });
  expect(readFileSync(join(path, "menu.md"), "utf8")).toBe(first.text);
  await program.idle();

  const stay = await program.ask("chat.send", { ...codex, projectId, text: "[[stay]]" });
  // Waits for the result of the write, so that the stop hits the tool in the step after it, where
  // it would otherwise wait for a file "go".
  await program.event(
    (event) =>
      event.kind === "run" && event.runId === stay.runId && event.event.type === "tool_result",
  );
  // menu.md is written a second time with the same text, which is no change for git. This file is
  // therefore the one thing that the stopped run has to show, in its commit and in its notice.
  writeFileSync(join(path, "half.md"), "");
  await program.ask("chat.stop", stay);
  expect(await program.ended(stay.runId)).toMatchObject({ event: { status: "interrupted" } });
  expect(git(path, "status", "--porcelain")).toBe("");
  expect(noticesOf(program)).toMatchObject([
    { type: "changes", files: [{ path: "menu.md" }] },
    { type: "changes", files: [{ path: "half.md" }] },
  ]);
});

test("a program that was killed in the middle of a run starts clean", async () => {
  const half = [{ write: "menu.md", text: "Cà phê 35.000đ\n" }, untilGo, { say: "Xong." }];
  const { root, tools, start, stop } = place({ half });
  const first = await start();
  const { id: projectId, path } = await newProject(first, "Quán");
  // The first program is there to make the project; it has to be closed before another one works
  // in the same place.
  await stop(first);

  // Needs a process of its own: SIGKILL leaves no chance to clean up, and in this process it would
  // end the test itself.
  const program = await childProgram("../chat/half-way");
  onTestFinished(program.remove);
  const killed = program.start(root, projectId, "Đổi giá [[half]]");
  expect(await nextMessage(killed)).toBe("half-way");
  killed.kill("SIGKILL");
  await ended(killed);
  // The lock that stays behind proves that the kill came in the middle of the work. The next start
  // has to cope with it.
  expect(existsSync(join(path, ".project-lock.json"))).toBe(true);
  // Nobody hears the tool any more: it ends when it next says something.
  writeFileSync(join(path, "go"), "");
  // The tool has outlived its program. It must be gone before the second one starts, or it could
  // still write to the project meanwhile.
  await expect.poll(() => tools.notes().filter(({ pid }) => isPidAlive(pid)), soon).toEqual([]);

  const second = await start();
  const { tasks } = await second.ask("tasks.list", { projectId });
  expect(tasks).toMatchObject([{ title: "Đổi giá [[half]]", running: false }]);
  const { records, active } = await second.ask("tasks.history", {
    projectId,
    taskId: tasks[0]!.id,
  });
  expect(active).toEqual([]);
  // The records stop where the kill came, without a run_finished, and still the task is not listed
  // as running.
  expect(records).toMatchObject([
    { type: "user", text: "Đổi giá [[half]]" },
    { event: { type: "run_started" } },
    { event: { type: "tool_call", target: "menu.md" } },
    { event: { type: "tool_result" } },
  ]);
  const { runId } = await second.ask("chat.send", { ...codex, projectId, text: "Tiếp đi" });
  await second.ended(runId);
  // What the killed run left is committed by itself before the new run begins, so it is not
  // counted as the new run's work, whose notice names notes.md alone. Up to two commits are asked
  // for, so a second one that touched menu.md would show.
  expect(git(path, "log", "--format=%s", "-2", "--", "menu.md")).toBe("Trước khi AI làm");
  expect(noticesOf(second)).toMatchObject([{ type: "changes", files: [{ path: "notes.md" }] }]);
});

test("a program that closes lets git finish its work, which would leave the folder locked", async () => {
  const { start, stop } = place();
  const program = await start();
  let isDone = false;
  // The work is put in the queue but not awaited, so its pause of 300 milliseconds is still
  // running when the program is told to close. isDone is true afterwards only if the closing
  // waited for it.
  const work = inGitQueue("folder", async () => {
    await pause(300);
    isDone = true;
  });
  await stop(program);
  expect(isDone).toBe(true);
  await work;
});
