/*
 * Follows projects through their life in the service: picking, opening, creating, renaming,
 * removing, cleaning up quick tasks and importing .env files. Choosing a folder takes two steps:
 * pick sets the dialog's answer, and pickFolder makes the service remember it for the openFolder
 * or createFolder that follows. remove only takes a project off the list; for a quick task,
 * cleanupLoose must come afterwards to deal with its folder, chat and entry.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createProjectsService } from "@app/main/services/projects/projects";
import { git, put, scratchFolder } from "./git-folder.ts";
import { projectsWorld } from "./projects-world.ts";

const refused = (key: string, code = "failed") => expect.objectContaining({ code, key });

test("a picked folder is opened only with consent to save points, and comes back with its id", async () => {
  const { projects, pick, root } = await projectsWorld();
  const folder = join(root, "Quán cà phê");
  put(folder, { "menu.md": "", ".env": "KEY=1\nA=2\n" });

  // Nothing was picked yet, so there is nothing to open. The dialog then answers null, which
  // pickFolder reports as cancelled.
  await expect(projects.openFolder({})).rejects.toEqual(refused("projects.error.no_pick"));
  await expect(projects.pickFolder({ purpose: "open" })).rejects.toMatchObject({
    code: "cancelled",
  });
  pick(folder);
  expect(await projects.pickFolder({ purpose: "open" })).toEqual({
    path: folder,
    repo: "none",
    big: false,
  });
  const needed = refused("projects.error.save_points_needed");
  await expect(projects.openFolder({})).rejects.toEqual(needed);
  // Without consent the folder stays untouched. The pick survives the refusal, so the next call
  // opens it without another dialog.
  expect(existsSync(join(folder, ".git"))).toBe(false);

  const { project, envNames } = await projects.openFolder({ savePoints: true });
  expect(project).toMatchObject({ title: "Quán cà phê", path: folder });
  // Only the names are returned, sorted: the file has KEY before A.
  expect(envNames).toEqual(["A", "KEY"]);
  expect(git(folder, "status", "--porcelain")).toBe("?? menu.md");

  await projects.remove({ projectId: project.id }, async () => {});
  expect(await projects.list()).toEqual([]);
  expect(await projects.get(project.id)).toBeNull();
  await projects.pickFolder({ purpose: "open" });
  // The entry was hidden, not erased, so the same path gets its old id back. Consent is not needed
  // again, as the folder already has its repository.
  expect((await projects.openFolder({})).project).toEqual(project);
  expect(await projects.list()).toEqual([project]);

  // Most systems tell "quán" from "Quán": the AI must not work in the wrong one.
  const other = join(root, "quán cà phê");
  // Where the file system ignores case, both names lead to one folder and there is nothing to
  // compare.
  if (!existsSync(other)) {
    put(other, { "b.md": "" });
    pick(other);
    await projects.pickFolder({ purpose: "open" });
    expect((await projects.openFolder({ savePoints: true })).project.path).toBe(other);
  }

  // The world's platform refuses any path containing this word, and the refusal comes at the pick,
  // before anything could be opened.
  pick(join(root, "unsafe"));
  const unsafe = refused("projects.error.unsafe_root", "unsupported");
  await expect(projects.pickFolder({ purpose: "open" })).rejects.toEqual(unsafe);
});

test("new folders are made where the user said, each under a name of its own", async () => {
  const { projects, pick, root, workspace } = await projectsWorld();
  const first = await projects.createFolder({ name: " Con " });
  // Windows reserves the name CON, so the folder gets a suffix although no Con exists yet. The
  // title keeps the name as typed, without its spaces.
  expect(first.project).toMatchObject({ title: "Con", path: join(workspace, "Con-2") });
  pick(root);
  await projects.pickFolder({ purpose: "parent" });
  const inRoot = await projects.createFolder({ name: "Bếp Mây" });
  const again = await projects.createFolder({ name: "Bếp Mây" });
  // A picked parent serves one creation. The second folder goes back to the workspace, where
  // Bep-May is still free and needs no suffix.
  expect([inRoot, again].map(({ project }) => project.path)).toEqual([
    join(root, "Bep-May"),
    join(workspace, "Bep-May"),
  ]);
  const badName = refused("projects.error.bad_name");
  await expect(projects.createFolder({ name: "a".repeat(61) })).rejects.toEqual(badName);
  expect((await projects.list()).map(({ title }) => title)).toEqual(["Con", "Bếp Mây", "Bếp Mây"]);
});

test("titles are judged and changed in the list alone", async () => {
  const { projects, tasks, pick, root } = await projectsWorld();
  const { project } = await projects.createFolder({ name: "Cũ" });
  // Each bowl is one character but two UTF-16 units, so this title has a length of 160 and still
  // fits a limit of 80. The x below makes it 81. Surrounding white space is removed first and does
  // not count.
  const title = "🍜".repeat(80);
  expect(await projects.rename({ projectId: project.id, title: ` ${title}\n` })).toEqual({
    ...project,
    title,
  });
  const badTitle = refused("projects.error.bad_title");
  await expect(projects.rename({ projectId: project.id, title: `${title}x` })).rejects.toEqual(
    badTitle,
  );
  const notFound = refused("projects.error.not_found");
  await expect(projects.rename({ projectId: "posting", title: "x" })).rejects.toEqual(notFound);
  const notLoose = refused("projects.error.not_loose");
  await expect(projects.promote({ projectId: project.id, title: "" })).rejects.toEqual(notLoose);

  const loose = await projects.createLoose(tasks);
  // Only the title and the quick-task mark change. The folder stays where it is, so the path is
  // the same.
  expect(await projects.promote({ projectId: loose.id, title: "Thật" })).toEqual({
    id: loose.id,
    path: loose.path,
    createdAt: loose.createdAt,
    title: "Thật",
  });

  put(root, { [`${"a".repeat(90)}/a.md`]: "" });
  pick(join(root, "a".repeat(90)));
  await projects.pickFolder({ purpose: "open" });
  const long = (await projects.openFolder({ savePoints: true })).project;
  // A title taken from a folder name is cut to 80 characters, whereas a typed one that is too long
  // is refused.
  expect(long.title).toBe("a".repeat(80));
});

test("a project leaves the list only when nothing works in it any more", async () => {
  const { projects, tasks } = await projectsWorld();
  const { id } = await projects.createLoose(tasks);
  // The guard runs as part of the removal and can stop it by rejecting. The default lets
  // everything through.
  const remove = (guard = async () => {}) => projects.remove({ projectId: id }, guard);
  const claim = await projects.claimAdopt(id);
  // A refused claim is a string giving the reason, and a granted one is an object with release.
  if (typeof claim === "string") throw new Error(claim);
  expect(await projects.claimAdopt(id)).toBe("claimed");
  await expect(remove()).rejects.toEqual(refused("projects.error.remove_busy"));
  claim.release();
  const next = await projects.claimAdopt(id);
  claim.release(); // must not free what somebody else holds by now
  expect(projects.isAdopting(id)).toBe(true);
  if (typeof next !== "string") next.release();

  // The guard's own error reaches the caller unchanged, and the project stays listed, which the
  // steps below depend on.
  await expect(remove(() => Promise.reject(new Error("busy")))).rejects.toThrow("busy");
  const steps: string[] = [];
  await Promise.all([
    projects.whileListed(id, async () => {
      // The wait gives the removal time to overtake. Only if it is held back until this callback
      // ends does "published" come first.
      await new Promise((resolve) => setTimeout(resolve, 20));
      steps.push("published");
    }),
    remove().then(() => steps.push("removed")),
  ]);
  expect(steps).toEqual(["published", "removed"]);
  await expect(remove()).rejects.toEqual(refused("projects.error.not_found"));
});

test("a removed quick task takes its folder, chat and entry with it", async () => {
  const { projects, tasks, workspace, trash, dropped } = await projectsWorld();
  const [one, two] = [await projects.createLoose(tasks), await projects.createLoose(tasks)];
  expect([one, two].map(({ path }) => path)).toEqual([
    join(workspace, "Viec-le/Viec"),
    join(workspace, "Viec-le/Viec-2"),
  ]);
  await projects.cleanupLoose(one.id);
  expect(existsSync(one.path)).toBe(true); // it is still in the list
  for (const { id } of [one, two]) await projects.remove({ projectId: id }, async () => {});
  // A folder that is already gone must not stop the clean-up: the chat and the entry of the second
  // task still have to go.
  rmSync(two.path, { recursive: true });
  for (const { id } of [one, two]) await projects.cleanupLoose(id);
  expect(existsSync(join(trash, "Viec/.git"))).toBe(true);
  // The exact list also shows that neither the early cleanupLoose nor remove dropped anything:
  // each id appears once for history, then once for tasks.
  expect(dropped).toEqual([one, two].flatMap(({ id }) => [`history:${id}`, `tasks:${id}`]));
  expect(await projects.hiddenIds()).toEqual(new Set());
});

// Each case changes the folder or its entry after the quick task was made, so that throwing the
// folder away could take something that is not the task's own.
test.each<[string, (path: string, world: Awaited<ReturnType<typeof projectsWorld>>) => unknown]>([
  [
    "that became a link",
    (path) => {
      // The same path now leads to a folder outside the workspace.
      rmSync(path, { recursive: true });
      symlinkSync(scratchFolder(), path, "junction");
    },
  ],
  [
    "in which another project lies",
    async (path, { projects, pick }) => {
      // Moving the outer folder to the trash would take this second project along with it.
      mkdirSync(join(path, "shop"));
      pick(join(path, "shop"));
      await projects.pickFolder({ purpose: "open" });
      await projects.openFolder({ savePoints: true });
    },
  ],
  [
    "that was moved elsewhere in the list",
    (path, { deps, root }) => {
      put(root, { "riêng/a.md": "" });
      const text = readFileSync(deps.registryFile, "utf8");
      writeFileSync(
        deps.registryFile,
        text.replace(JSON.stringify(path), JSON.stringify(join(root, "riêng"))),
      );
    },
  ],
])("a quick task's folder %s is never thrown away", async (_name, change) => {
  const world = await projectsWorld();
  const { projects, tasks, root, dropped } = world;
  const { id, path } = await projects.createLoose(tasks);
  await change(path, world);
  await projects.remove({ projectId: id }, async () => {});
  await projects.cleanupLoose(id);
  expect(existsSync(path)).toBe(true);
  expect(existsSync(join(root, "trash/Viec"))).toBe(false);
  // When the folder is kept, the chat and tasks are kept as well, so nothing is half removed.
  expect(dropped).toEqual([]);
  expect(await projects.hiddenLoose()).toEqual([id]); // the next start tries again
});

test("a damaged list refuses every operation and stays as it is", async () => {
  const { projects, deps } = await projectsWorld();
  // This parses as JSON but is no valid list, since the id is a number. Taking it for an empty
  // list would let createFolder write over the user's projects.
  const damaged = '{"version":1,"projects":[{"id":1}]}';
  writeFileSync(deps.registryFile, damaged);
  const unknown = refused("errors.unknown");
  await expect(projects.list()).rejects.toEqual(unknown);
  await expect(projects.createFolder({ name: "a" })).rejects.toEqual(unknown);
  expect(readFileSync(deps.registryFile, "utf8")).toBe(damaged);
});

test("the values of .env files move to the secret store, and the files go only after that", async () => {
  const { projects, deps } = await projectsWorld();
  const { project } = await projects.createFolder({ name: "Shop" });
  const file = join(project.path, ".env");
  const move = (accept = true) => projects.importEnv(project.id, accept);
  // The second line has no equals sign. One bad line refuses the whole file, so no value is lost
  // by importing only the rest.
  put(project.path, { ".env": "KEY=1\nKEY 2\n" });
  const refusal = refused("projects.error.env_import");
  await expect(move()).rejects.toEqual(refusal);
  put(project.path, { ".env": 'KEY="một\nhai"\nA=2 # số\n' });
  // Declining returns no names and leaves the file, which the calls below still need.
  expect(await move(false)).toEqual([]);
  // A store that gives back something other than what was saved. The import has to read each value
  // again and compare before it deletes the file, otherwise the only good copy would be gone.
  const forgetful = { ...deps.secrets, get: async () => "khác" };
  const misled = createProjectsService({ ...deps, secrets: forgetful });
  await expect(misled.importEnv(project.id, true)).rejects.toEqual(refusal);
  expect(existsSync(file)).toBe(true);

  expect(await move()).toEqual(["A", "KEY"]);
  expect(existsSync(file)).toBe(false);
  // Values are stored per project under project:<id>:<name>, and a line break inside quotes is
  // kept.
  expect(await deps.secrets.get(`project:${project.id}:KEY`)).toBe("một\nhai");
});
