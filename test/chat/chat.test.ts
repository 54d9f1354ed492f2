import { mkdtempSync, readFileSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { git } from "../projects/git-folder.ts";
import { toolsFolder } from "../tools/tools-folder.ts";
import type { ToolSettings } from "../tools/tools-folder.ts";
import { startProgram } from "./program.ts";
import type { Program } from "./program.ts";

/** A place for one program, with its own AI tools; whatever runs there is closed with the test. */
function place(scenarios: ToolSettings["scenarios"] = {}) {
  const root = realpathSync.native(mkdtempSync(join(tmpdir(), "chat ")));
  const tools = toolsFolder(join(root, "tools"), { scenarios });
  const open = new Set<Program>();
  onTestFinished(async () => {
    for (const program of open) await program.close();
    rmSync(root, { recursive: true, force: true, maxRetries: 5 });
  });
  return {
    root,
    tools,
    async start(changes?: Parameters<typeof startProgram>[1]) {
      const program = await startProgram(root, changes);
      open.add(program);
      return program;
    },
    async stop(program: Program) {
      await program.close();
      open.delete(program);
    },
  };
}

const codex = { profileId: "codex:default", attachments: [] };
const newProject = async (program: Program, name: string) =>
  (await program.ask("projects.createFolder", { name })).project;

const noticesOf = ({ events }: Program) =>
  events.flatMap((event) => (event.kind === "chat" ? [event.notice] : []));

test("a shop is made, a message changes it, and all of it is there after a restart", async () => {
  const { start, stop } = place();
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
  const [changes] = noticesOf(first);
  expect(changes).toMatchObject({
    type: "changes",
    files: [{ path: "notes.md", status: "A" }],
  });
  expect(git(project.path, "status", "--porcelain")).toBe("");
  expect(git(project.path, "log", "-1", "--format=%s")).toBe(`AI làm: ${text}`);

  const kinds = first.events.map((event) => event.kind);
  expect(kinds.indexOf("chat")).toBeLessThan(kinds.lastIndexOf("run"));
  await stop(first);

  const second = await start();
  const { tasks } = await second.ask("tasks.list", { projectId });
  expect(tasks).toMatchObject([{ title: text, running: false }]);
  const task = { projectId, taskId: tasks[0]!.id };
  const { records, active } = await second.ask("tasks.history", task);
  expect(active).toEqual([]);
  expect(records[0]).toMatchObject({ type: "user", text });
  expect(records.at(-2)).toMatchObject({ type: "text", text: expect.stringContaining(text) });
  expect(records.at(-1)).toMatchObject({ event: { type: "run_finished", status: "success" } });

  if (changes?.type !== "changes") throw new Error("no changes");
  const { from, to } = changes;
  const diff = (file: string) => second.ask("chat.changeDiff", { projectId, from, to, file });
  expect((await diff("notes.md")).patch).toContain(`+- ${text}`);
  expect((await diff(".")).patch).toBe("");
  await expect(diff(".env")).rejects.toMatchObject({ key: "chat.error.changeDenied" });

  const again = await second.ask("chat.send", { ...codex, projectId, text: "Thêm nữa" });
  await second.ended(again.runId);
  const started = second.logged.find(({ event }) => event === "chat_started");
  expect(started).toMatchObject({ resume: true });
});
