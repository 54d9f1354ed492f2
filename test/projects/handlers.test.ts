/*
 * Covers the request handlers for projects and files, then the start-up clean-up, the folder size
 * check and the rules store. handlersWith joins both handler tables over one projects service, and
 * its ask helper calls a handler by channel name and checks the answer before returning it. The
 * last three tests need no handlers and call their functions directly.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { checkResponse } from "@app/shared/ipc/channels";
import type { IpcChannel } from "@app/shared/ipc/channels";
import { createFileHandlers, createFiles } from "@app/main/services/files/files";
import type { FileViewer } from "@app/main/services/files/files";
import { cleanupHiddenLoose } from "@app/main/services/projects/folder-queue";
import { isBigFolder } from "@app/main/services/projects/folder-size";
import { createProjectHandlers } from "@app/main/services/projects/project-handlers";
import type { ProjectActivity } from "@app/main/services/projects/project-handlers";
import { createRulesStore } from "@app/main/services/projects/rules-store";
import { put, scratchFolder, silentLog } from "./git-folder.ts";
import { projectsWorld } from "./projects-world.ts";

/**
 * A project in which nothing is at work, so removal is not blocked. A test overrides just the
 * sources it wants busy.
 */
const IDLE: ProjectActivity = {
  copyTasks: async () => [],
  chatRuns: () => [],
  teamActive: () => false,
  previewRunning: () => false,
  heldPosts: async () => 0,
};

async function handlersWith(activity: Partial<ProjectActivity> = {}) {
  const world = await projectsWorld();
  const { projects, tasks } = world;
  const opened: string[] = [];
  const openPath = async (path: string) => void opened.push(path);
  const viewer: FileViewer = { handles: () => true, close: () => 0, show: async () => "ok" };
  // Both tables share one projects service and one openPath: a folder made through a project
  // channel can be listed at once through a file channel, and opened records the calls of either.
  const table = {
    ...createProjectHandlers({
      projects,
      looseTasks: tasks,
      activity: { ...IDLE, ...activity },
      openPath,
      log: silentLog,
    }),
    ...createFileHandlers(createFiles({ projects, log: silentLog, openPath, viewer })),
  };
  /** Asks as the page does, and holds the answer to what its channel promises. */
  async function ask<C extends IpcChannel & keyof typeof table>(
    channel: C,
    request: Parameters<(typeof table)[C]>[0],
  ): Promise<Awaited<ReturnType<(typeof table)[C]>>> {
    // TypeScript can't match a generic channel with its own request type inside the body, so the
    // handler is cast here. Callers still get exact types from the signature.
    const answer = await (table[channel] as (request: unknown) => Promise<unknown>)(request);
    expect(checkResponse(channel, answer)).toEqual({ ok: true });
    return answer as Awaited<ReturnType<(typeof table)[C]>>;
  }
  return { ...world, ask, opened };
}

test("the page's requests are answered as their channels promise", async () => {
  const { ask, pick, workspace, opened, trash } = await handlersWith();
  expect((await ask("projects.templates", {})).templates.length).toBeGreaterThan(0);
  const { project } = await ask("projects.createFolder", { name: "Bếp Mây" });
  const projectId = project.id;
  // Sets what the fake folder dialog will answer. It must come before pickFolder, because a dialog
  // without an answer counts as cancelled.
  pick(workspace);
  await ask("projects.pickFolder", { purpose: "parent" });
  await ask("projects.rename", { projectId, title: "Bếp" });
  await ask("projects.importEnv", { projectId, accept: true });
  await ask("projects.reveal", { projectId });
  expect(opened).toEqual([project.path]);
  expect(await ask("files.list", { projectId, path: "" })).toEqual({ entries: [], cut: false });

  // Two requests at once must not settle on the same folder: the first gets Viec, the second
  // Viec-2.
  const [loose] = await Promise.all([
    ask("projects.createLoose", {}),
    ask("projects.createLoose", {}),
  ]);
  await ask("projects.remove", { projectId: loose.project.id });
  // The handler does more than hide the quick task: by the time it answers, the folder has been
  // moved to the trash with its repository intact.
  expect(readFileSync(join(trash, "Viec/.git/HEAD"), "utf8")).toContain("ref:");
  const { projects } = await ask("projects.list", {});
  expect(projects.map(({ title }) => title)).toEqual(["Bếp", "Viec-2"]);
  await expect(ask("projects.reveal", { projectId: "?" })).rejects.toMatchObject({
    key: "errors.unknown",
  });
});

test("a project in which something works can't be removed, and the page learns what it is", async () => {
  // Ids t0 to t24, one page more than the 20 ids a blocker lists.
  const copies = Array.from({ length: 25 }, (_, n) => ({ id: `t${n}`, merge: "idle" as const }));
  const { ask, projects } = await handlersWith({
    copyTasks: async () => [{ id: "m", merge: "needsUser" }, ...copies],
    chatRuns: () => ["main"],
    teamActive: () => true,
    heldPosts: async () => 2_000,
  });
  const { project } = await ask("projects.createFolder", { name: "Shop" });
  // The order of the blockers is checked as well. Task m counts as a waiting merge and not as a
  // copy task. The 25 copies keep their true count while their ids stop at 20, and 2,000 held
  // posts are reported as 1,000.
  await expect(ask("projects.remove", { projectId: project.id })).rejects.toMatchObject({
    key: "projects.error.remove_busy",
    blockers: [
      { kind: "team_run", count: 1 },
      { kind: "chat_run", count: 1, ids: ["main"] },
      { kind: "merge_waiting", count: 1, ids: ["m"] },
      { kind: "copy_task", count: 25, ids: copies.slice(0, 20).map(({ id }) => id) },
      { kind: "held_post", count: 1_000 },
    ],
  });
  expect(await projects.list()).toEqual([project]);
});

test("the next start clears away what could not go before", async () => {
  const { projects, tasks, deps, trash } = await projectsWorld();
  const { id } = await projects.createLoose(tasks);
  // Called on the service itself, remove only hides a quick task. Its folder and entry stay until
  // a clean-up, which is the state an app closed too early would leave behind.
  await projects.remove({ projectId: id }, async () => {});
  expect(await projects.hiddenLoose()).toEqual([id]);
  await cleanupHiddenLoose(projects, silentLog);
  expect(await projects.hiddenLoose()).toEqual([]);
  // The entry has to leave the registry file too, not just the answer of hiddenLoose.
  expect(readFileSync(deps.registryFile, "utf8")).not.toContain(id);
  expect(readFileSync(join(trash, "Viec/.git/HEAD"), "utf8")).toContain("ref:");
});

test("a folder is big by its files or their size, installed packages aside", async () => {
  const root = scratchFolder();
  // Each file holds two bytes. Only a/1 and a/b/2 count, giving 2 files and 4 bytes, exactly the
  // limits below, and a folder at its limit is not yet big. With node_modules and .git it would be
  // 4 files and 8 bytes.
  put(root, { "a/1": "12", "a/b/2": "12", "node_modules/x/3": "12", ".git/4": "12" });
  const limits = { files: 2, bytes: 4, giveUpMs: 60_000 };
  expect(await isBigFolder(root, limits)).toBe(false);
  expect(await isBigFolder(root, { ...limits, files: 1 })).toBe(true);
  expect(await isBigFolder(root, { ...limits, bytes: 3 })).toBe(true);
  // The time allowed is over before the count starts, so the answer is false even though one file
  // is the limit and two are there.
  expect(await isBigFolder(root, { ...limits, files: 1, giveUpMs: -1 })).toBe(false);
});

test("rules are added one after another, and a file that can't be read is not replaced", async () => {
  const root = scratchFolder();
  const rules = createRulesStore({ appFolder: ".app", log: silentLog });
  const add = (text: string) => rules.change(root, { op: "add", text });
  expect(await rules.read(root)).toBeNull();
  // Both changes start together. If each read the file before the other had written, one rule
  // would be lost and both would report a count of 1.
  const answers = await Promise.all([add("Viết ngắn"), add("Gọi khách là chị")]);
  expect(answers.map((answer) => answer.ok && answer.count)).toEqual([1, 2]);
  expect(await rules.read(root)).toBe("- Viết ngắn\n- Gọi khách là chị\n");
  expect(await rules.change(root, { op: "remove", text: "?" })).toEqual({
    ok: false,
    code: "RULE_NOT_FOUND",
  });

  const unread = scratchFolder();
  mkdirSync(join(unread, ".app/rules.md"), { recursive: true }); // a folder: it is there, and no text
  const refused = await rules.change(unread, { op: "add", text: "a" });
  expect(refused).toEqual({ ok: false, code: "RULE_WRITE_FAILED" });
  const old = scratchFolder();
  put(old, { ".app/rules.md": "" });
  // Read as UTF-8 these bytes are invalid. Adding a rule must fail as it does for the folder
  // above, because writing a new list would wipe out the user's old rules.
  writeFileSync(join(old, ".app/rules.md"), "- Gọi khách là chị", "utf16le");
  expect(await rules.change(old, { op: "add", text: "a" })).toEqual(refused);
  // An app folder that leads out of the project is refused with a code of its own.
  const outside = createRulesStore({ appFolder: "../x", log: silentLog });
  expect(await outside.change(root, { op: "add", text: "a" })).toMatchObject({
    code: "RULE_NO_FOLDER",
  });
});
