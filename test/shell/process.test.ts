/*
 * Builds the small program once with Vite and runs it as processes of its own, since killing, a
 * second start and the close button can only be tested on a whole program. A test starts it in a
 * new folder, waits for the lines that it prints, and then looks at its exit code or at the
 * browser processes that belong to the folder. Every started program goes into one list, which is
 * emptied by force after each test.
 */
import { spawn, type ChildProcess } from "node:child_process";
import path from "node:path";
import { afterEach, beforeAll, expect, onTestFinished, test } from "vitest";
import { build } from "vite";
import { bridge, newFolder, pages, workersIn } from "./desk.ts";
import { startScreen } from "./screen.ts";

const built = newFolder();
const running: ChildProcess[] = [];

beforeAll(async () => {
  // Everything goes into one file except koffi, which loads native code and so stays an import.
  // The fixed output name is the one that start() runs.
  await build({
    configFile: false,
    logLevel: "error",
    ssr: { noExternal: true, external: ["koffi"] },
    build: {
      ssr: path.join(import.meta.dirname, "program.ts"),
      outDir: built,
      target: "node20",
      rolldownOptions: { output: { entryFileNames: "program.mjs" } },
    },
  });
});

afterEach(() => {
  // splice(0) empties the list as it hands the programs over, so no later test kills them again.
  for (const program of running.splice(0)) program.kill("SIGKILL");
});

interface Program {
  readonly process: ChildProcess;
  readonly ended: Promise<number | null>;
  /** Waits for a line that the program has written or is going to write. */
  said(line: string): Promise<void>;
}

function start(folder: string, options: { screen?: string; extra?: string } = {}): Program {
  const place = options.screen === undefined ? "memory" : "screen";
  // The extra word goes last because the running program prints the last argument of a second
  // start. Node leaves out a variable that is undefined, so a program in memory gets no DISPLAY,
  // not even an inherited one.
  const program = spawn(
    process.execPath,
    [path.join(built, "program.mjs"), folder, pages, bridge, place, options.extra ?? ""],
    { stdio: ["ignore", "pipe", "inherit"], env: { ...process.env, DISPLAY: options.screen } },
  );
  running.push(program);
  let text = "";
  program.stdout.setEncoding("utf8").on("data", (part: string) => (text += part));
  return {
    process: program,
    ended: new Promise((resolve) => program.on("exit", resolve)),
    async said(line) {
      await expect.poll(() => text.split("\n"), { timeout: 10_000 }).toContain(line);
      // Each line counts once: after "asked" has been awaited it is taken out, so that the next
      // said("asked") waits for a new one.
      text = text.replace(`${line}\n`, "");
    },
  };
}

test("a killed program leaves no browser behind", async () => {
  const folder = newFolder();
  const program = start(folder);
  await program.said("open");
  // Without this the empty list below would also be reached by a browser that never started.
  expect(workersIn(folder).length).toBeGreaterThan(1);
  program.process.kill("SIGKILL");
  await expect.poll(() => workersIn(folder), { timeout: 10_000 }).toEqual([]);
});

test("a second start reaches the first, and an ended program leaves its place", async () => {
  const folder = newFolder();
  const first = start(folder);
  await first.said("open");
  const second = start(folder, { extra: "hello" });
  await second.said("second");
  await first.said("called hello");
  expect(await second.ended).toBe(0);
  first.process.kill("SIGTERM");
  expect(await first.ended).toBe(0);
  await expect.poll(() => workersIn(folder)).toEqual([]);
  // A third start in the same folder gets as far as "open" only if the first gave up its claim.
  await start(folder).said("open");
});

test("a window is never larger than the screen", async () => {
  const screen = await startScreen("800x480");
  onTestFinished(() => screen.end());
  // The browser leaves a pixel, or the system would take the window for a full screen.
  await start(newFolder(), { screen: screen.name }).said("799 wide");
});

test("the close button asks, and closes only with the program's leave", async () => {
  const screen = await startScreen();
  onTestFinished(() => screen.end());
  const folder = newFolder();
  const program = start(folder, { screen: screen.name });
  await program.said("open");
  // Polling stops at the first press that finds the window, so exactly one press is sent here.
  await expect.poll(() => screen.closeWindow("Small program")).toBe(true);
  await program.said("asked");
  expect(workersIn(folder).length).toBeGreaterThan(1);
  // The browser hears no second press while it is still busy with the first.
  const pressing = setInterval(() => screen.closeWindow("Small program"), 300);
  onTestFinished(() => clearInterval(pressing));
  await program.said("asked");
  expect(await program.ended).toBe(0);
  await expect.poll(() => workersIn(folder)).toEqual([]);
});
