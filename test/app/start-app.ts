/*
 * Gives a test what it needs to run the built program as a process: a copy of the build, a home
 * and a temporary folder of its own, and scripted AI tools that come first on the path. A started
 * program is pointed at a page served by the test, through which requests are sent and events are
 * heard. The computer outlives a single start, so a second one finds the home that the first has
 * left. When the test is over, the processes are killed and must be gone before the folder is
 * removed.
 */
import { spawn } from "node:child_process";
import type { ChildProcess } from "node:child_process";
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  symlinkSync,
} from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import type { IpcChannel, IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { IpcAnswer } from "@app/shared/ipc/errors";
import type { AppEvent } from "@app/shared/ipc/events";
import { onTestFinished, vi } from "vitest";
import { ROOT, prepare } from "../../scripts/prepare.mjs";
import { workersIn } from "../shell/desk.ts";
import { toolsFolder } from "../tools/tools-folder.ts";
import type { ToolSettings } from "../tools/tools-folder.ts";
import { serveRemotePage } from "./remote-page.ts";

/** The program as it is built now; a build meanwhile does not change it. */
export async function builtProgram(): Promise<string> {
  await prepare();
  const folder = mkdtempSync(path.join(tmpdir(), "program-"));
  cpSync(path.join(ROOT, "dist"), path.join(folder, "dist"), { recursive: true });
  // Only dist is copied, as a build would rewrite it. The rest is linked to the repository, so a
  // change made there does show through.
  for (const name of ["approval", "brand", "node_modules", "package.json", "team", "templates"])
    symlinkSync(path.join(ROOT, name), path.join(folder, name));
  return folder;
}

export interface StartOptions {
  /** Shows the program's own page instead of one that leaves every answer to the test. */
  readonly ownPage?: boolean;
  readonly env?: Readonly<Record<string, string>>;
}

/** A computer with scripted AI tools on which the program can be started. */
export function newComputer(program: string, tools: ToolSettings = {}) {
  const folder = mkdtempSync(path.join(tmpdir(), "computer-"));
  const home = path.join(folder, "home");
  const temporary = path.join(folder, "tmp");
  for (const each of [home, temporary]) mkdirSync(each);
  toolsFolder(path.join(folder, "tools"), tools);
  const running = new Set<ChildProcess>();
  const places = new Set([folder]); // where the browsers of these programs keep their files
  onTestFinished(async () => {
    for (const child of running) child.kill("SIGKILL");
    // Killing a program does not by itself end the processes it has started. The folder is removed
    // once none of them is found in any of the places, since a late one could still write into it.
    const hasEnded = () => Array.from(places).every((place) => workersIn(place).length === 0);
    await vi.waitUntil(hasEnded, { timeout: 10_000 });
    rmSync(folder, { recursive: true, force: true });
  });

  function spawnProgram(env: Readonly<Record<string, string>>) {
    // A start with a HOME of its own keeps files elsewhere, so that place is watched at the end
    // too. Without one the folder is added again, which changes nothing in a set.
    places.add(env.HOME ?? folder);
    const child = spawn(process.execPath, [path.join(program, "dist/main/main.js")], {
      stdio: ["ignore", "inherit", "inherit"],
      env: {
        ...process.env,
        HOME: home,
        TMPDIR: temporary,
        PATH: [path.join(folder, "tools"), process.env.PATH].join(path.delimiter),
        WORKBENCH_HEADLESS: "1",
        ...env,
      },
    });
    running.add(child);
    return child;
  }

  const share = path.join(home, ".local", "share");
  // Takes the first folder under share, whatever its name. It is a function because the program
  // makes that folder; called too early, it throws.
  const data = () => path.join(share, readdirSync(share)[0]!);
  return {
    folder,
    data,
    /** The lines that the program has logged. */
    log(): readonly Readonly<Record<string, unknown>>[] {
      // Before the program has made its folder or its log there are simply no lines, and no error.
      const file = existsSync(share) ? path.join(data(), "logs", "app.log") : "";
      if (!existsSync(file)) return [];
      const lines = readFileSync(file, "utf8").split("\n").filter(Boolean);
      return lines.map((line) => JSON.parse(line) as Record<string, unknown>);
    },
    /** Starts the program without a word to its page. */
    spawnProgram,
    async start({ ownPage = false, env = {} }: StartOptions = {}) {
      const page = await serveRemotePage(
        ownPage ? path.join(program, "dist", "renderer") : undefined,
      );
      onTestFinished(() => page.close());
      // The page is served first, as the program is given its address at the start. The caller's
      // env is spread last and may replace even that. The start counts as done when the page has
      // reported itself, so a request finds a script that listens.
      const child = spawnProgram({ WORKBENCH_DEV_SERVER: page.address, ...env });
      await page.opened();
      return {
        process: child,
        ended: endOf(child),
        page,
        /** What the page would get over its own bridge; a refusal is thrown. */
        async ask<C extends IpcChannel>(channel: C, request: IpcRequest<C>): Promise<IpcData<C>> {
          const code = `orra.invoke(${JSON.stringify(channel)}, ${JSON.stringify(request)})`;
          // Two kinds of failure meet here: code that throws in the page is already thrown by run,
          // while a refusal comes back as a value whose ok is false. The latter becomes an error
          // with the refusal's own fields on it.
          const answer = (await page.run(code)) as IpcAnswer<IpcData<C>>;
          if (!answer.ok) throw Object.assign(new Error(answer.error.code), answer.error);
          return answer.data;
        },
        /** Waits for an event that the page has heard, or hears. */
        event: <K extends AppEvent["kind"]>(
          kind: K,
          isIt: (event: Extract<AppEvent, { kind: K }>) => boolean = () => true,
        ) =>
          page.until(() =>
            page.heard
              .map(({ event }) => event as Extract<AppEvent, { kind: K }>)
              .find((event) => event.kind === kind && isIt(event)),
          ),
      };
    },
  };
}

export type App = Awaited<ReturnType<ReturnType<typeof newComputer>["start"]>>;

/**
 * The exit event comes once, so a child that is already gone would keep a late listener waiting
 * for good. Both fields are checked because a child ended by a signal has a signalCode and an
 * exitCode of null.
 */
const endOf = (child: ChildProcess): Promise<number | null> =>
  child.exitCode !== null || child.signalCode !== null
    ? Promise.resolve(child.exitCode)
    : new Promise((resolve) => child.on("exit", resolve));
