import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { claimInstance } from "@app/shell/instance";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { workersIn } from "../shell/desk.ts";
import { startScreen } from "../shell/screen.ts";
import { builtProgram, newComputer } from "./start-app.ts";
import type { App } from "./start-app.ts";

let program = "";
beforeAll(async () => {
  program = await builtProgram();
}, 120_000);
afterAll(() => rmSync(program, { recursive: true, force: true }));

/** However busy the machine is. */
const soon = { timeout: 30_000 };

/** A quick task with a folder of its own, in which the AI asks before each change. */
async function newTask(app: App) {
  const { project } = await app.ask("projects.createLoose", {});
  const { tasks } = await app.ask("tasks.list", { projectId: project.id });
  const place = { projectId: project.id, taskId: tasks[0]!.id };
  const profile = { profileId: "claude:default" };
  const careful = { ...place, ...profile, runMode: "manual" };
  const { runMode, gen } = await app.ask("chat.setRunMode", careful);
  const mode = { ...profile, runMode, runModeGen: gen };
  const send = (text: string) => app.ask("chat.send", { ...place, ...mode, text, attachments: [] });
  return { project, place, send };
}

const finished = (app: App, runId: string) =>
  app.event("run", (each) => each.runId === runId && each.event.type === "run_finished");

test("the program paints its own page, answers it and tells it what happens", async () => {
  const computer = newComputer(program);
  const app = await computer.start({ ownPage: true });
  const { productName } = await app.ask("app.brand", {});
  await expect.poll(() => app.page.run("document.title"), soon).toBe(productName);
  const painted = `performance.getEntriesByName("first-contentful-paint").length`;
  await expect.poll(() => app.page.run(painted), soon).toBe(1);

  writeFileSync(path.join(computer.data(), "settings.json"), "half a fi");
  expect(await app.ask("settings.get", {})).toMatchObject({ preset: "balanced" });
  await app.event("unreadable");

  app.process.kill("SIGTERM");
  expect(await app.ended).toBe(0);
  await expect.poll(() => workersIn(computer.folder), soon).toEqual([]);
  expect(computer.log().filter(({ level }) => level === "error")).toEqual([]);
});

test("closing asks while an AI works, and closes only with the user's leave", async () => {
  const screen = await startScreen();
  onTestFinished(() => screen.end());
  const computer = newComputer(program);
  const app = await computer.start({ env: { DISPLAY: screen.name, WORKBENCH_HEADLESS: "" } });
  const { productName } = await app.ask("app.brand", {});
  const { send } = await newTask(app);
  await send("[[deaf]]");
  await app.event("run", ({ event }) => event.type === "text_delta");
  expect(await app.ask("app.busy", {})).toEqual({ chats: 1, teams: 0, approvals: 0 });

  const questions = () => app.page.heard.filter(({ event }) => event.kind === "quit").length;
  const pressClose = async (times: number) => {
    // The browser hears no second press while it is still busy with the first.
    const pressing = setInterval(() => screen.closeWindow(productName), 300);
    await app.page.until(() => questions() >= times || undefined);
    clearInterval(pressing);
  };
  await pressClose(1);
  await app.ask("app.quitAnswer", { answer: "shown" });
  await app.ask("app.quitAnswer", { answer: "stay" });
  expect(await app.ask("app.busy", {})).toMatchObject({ chats: 1 });
  await pressClose(2);
  void app.ask("app.quitAnswer", { answer: "close" });
  expect(await app.ended).toBe(0);
  await expect.poll(() => workersIn(computer.folder), soon).toEqual([]);
});

test("a page that crashed comes back, and is told again what the AI asks", async () => {
  const computer = newComputer(program);
  const app = await computer.start();
  const { project, place, send } = await newTask(app);
  const { runId } = await send("[[command]]");
  const { requestId } = await app.event("approval");
  expect(await app.ask("app.busy", {})).toEqual({ chats: 0, teams: 0, approvals: 1 });

  // Of the browser's many processes, the page's is the one that a heavy page makes heavy.
  await app.page.run("globalThis.ballast = new Uint8Array(300_000_000).fill(1); 0");
  const [heaviest] = workersIn(computer.folder)
    .filter(({ type }) => type === "renderer")
    .toSorted((a, b) => memoryOf(b.pid) - memoryOf(a.pid));
  app.page.heard.length = 0;
  process.kill(heaviest!.pid, "SIGKILL");
  await app.page.opened(2);
  expect((await app.ask("tasks.history", place)).active).toEqual([runId]);
  expect(await app.event("approval")).toMatchObject({ requestId, runId });

  await app.ask("chat.answerApproval", { requestId, allow: true });
  await finished(app, runId);
  expect(existsSync(path.join(project.path, "made.txt"))).toBe(true);
  await expect(app.ask("chat.answerApproval", { requestId, allow: true })).rejects.toMatchObject({
    key: "errors.stale",
  });
  const recoveries = computer.log().filter(({ event }) => event === "renderer_recovery");
  expect(recoveries).toMatchObject([{ action: "reload" }]);
});

test("a killed program leaves nothing running, nor does the AI go on without it", async () => {
  const long = Array.from({ length: 60 }, () => ({ wait: 1_000, say: "Still at it. " }));
  const computer = newComputer(program, { scenarios: { long } });
  const app = await computer.start();
  const { send } = await newTask(app);
  await send("[[long]]");
  await app.event("run", ({ event }) => event.type === "text_delta");
  app.process.kill("SIGKILL");
  await expect.poll(() => workersIn(computer.folder), soon).toEqual([]);
});

test("an AI that worked on in silence after its program was killed is ended by the next start", async () => {
  const computer = newComputer(program);
  const app = await computer.start();
  const { send } = await newTask(app);
  await send("[[deaf]]");
  await app.event("run", ({ event }) => event.type === "text_delta");
  app.process.kill("SIGKILL");
  await expect.poll(() => workersIn(computer.folder), soon).toHaveLength(1);
  const [tool] = workersIn(computer.folder);

  const next = await computer.start();
  expect(workersIn(computer.folder)).not.toContainEqual(tool);
  expect(computer.log()).toContainEqual(
    expect.objectContaining({ event: "leftover_tool_ended", pid: tool!.pid }),
  );
  next.process.kill("SIGTERM");
  expect(await next.ended).toBe(0);
});

test("a second start raises the first window, and starts a program anew that is about to end", async () => {
  const screen = await startScreen();
  onTestFinished(() => screen.end());
  const onScreen = { DISPLAY: screen.name, WORKBENCH_HEADLESS: "", WORKBENCH_RESTART_CODE: "75" };
  const computer = newComputer(program);
  const app = await computer.start({ env: onScreen });
  const { productName } = await app.ask("app.brand", {});
  const covering = await newComputer(program).start({ env: onScreen });

  const second = computer.spawnProgram(onScreen);
  expect(await new Promise((resolve) => second.on("exit", resolve))).toBe(0);
  expect(computer.log().filter(({ event }) => event === "app_start")).toHaveLength(1);
  // Of two windows with one name, the press reaches the lower.
  const pressing = setInterval(() => screen.closeWindow(productName), 300);
  await covering.event("quit");
  clearInterval(pressing);

  app.process.kill("SIGTERM");
  let claim = null;
  while (!claim) claim = await claimInstance(computer.data(), () => {}); // calls until nobody is there
  claim.release();
  expect(await app.ended).toBe(75);
});

const memoryOf = (pid: number): number =>
  Number(readFileSync(`/proc/${pid}/statm`, "utf8").split(" ")[1]);
