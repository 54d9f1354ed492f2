/*
 * Sets up shells for the tests and gives them a way to talk to the page inside. `testShell` makes
 * a shell on a temporary folder, `content` connects its page to the bridge, and `talk` answers the
 * page's requests and runs code in it. `workersIn` finds the processes whose command line names
 * such a folder. The folders are collected in one list and removed after the tests of the file.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterAll } from "vitest";
import { createShell } from "@app/shell/create-shell";
import type { ContentOptions, Contents, Shell, ShellOptions } from "@app/shell/shell";

const here = import.meta.dirname;
export const pages = path.join(here, "pages");
export const page = { file: path.join(pages, "index.html") };
export const bridge = path.join(here, "bridge.js");

/** The page of the tests runs code that it is sent, so it may evaluate. */
export const content: ContentOptions = {
  bridge,
  csp: "default-src 'self' 'unsafe-eval'; frame-src http: https:",
  guards: { navigate: () => false },
};

/** The processes that work in this folder, the youngest first. */
export function workersIn(folder: string): { readonly pid: number; readonly type: string }[] {
  // The folders in `/proc` with a number for a name are the running processes, so this works on
  // Linux only.
  const pids = readdirSync("/proc").filter((name) => /^\d+$/.test(name));
  return pids
    .flatMap((pid) => {
      try {
        const command = readFileSync(`/proc/${pid}/cmdline`, "utf8");
        // `--type=renderer` gives `renderer`, and a command without the flag counts as `main`.
        // `\w` stops at a hyphen, so `gpu-process` would give `gpu`.
        const type = /--type=(\w+)/.exec(command)?.[1] ?? "main";
        return command.includes(folder) ? [{ pid: Number(pid), type }] : [];
      } catch {
        return []; // it has just ended
      }
    })
    .toSorted((a, b) => b.pid - a.pid);
}

const folders: string[] = [];
afterAll(() => {
  // `force` passes over a folder that is already gone, and the retries allow for files that are
  // still held for a moment.
  for (const folder of folders) rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
});

export function newFolder(): string {
  const folder = mkdtempSync(path.join(tmpdir(), "shell-test-"));
  folders.push(folder);
  return folder;
}

export function testShell(options: Partial<ShellOptions> = {}): Shell {
  const folder = newFolder();
  // The options come last, so a test can replace any default, including the folder.
  return createShell({ name: "Test", locale: "en", folder, pages, headless: true, ...options });
}

export interface Talk {
  /** The next request that the page makes on this channel. */
  readonly next: (channel: string) => Promise<unknown>;
  /** Runs code in the page and answers its value. */
  readonly run: (code: string) => Promise<unknown>;
  /** Everything the page has asked. */
  readonly asked: { readonly channel: string; readonly payload: unknown }[];
}

export function talk(contents: Contents): Talk {
  const asked: { channel: string; payload: unknown }[] = [];
  const waiting: { channel: string; resolve: (payload: unknown) => void }[] = [];
  contents.handle(async (channel, payload) => {
    asked.push({ channel, payload });
    // One request wakes one waiter, the oldest on its channel. A request that came before `next`
    // was called is found in `asked` only.
    const at = waiting.findIndex((one) => one.channel === channel);
    if (at >= 0) waiting.splice(at, 1)[0]?.resolve(payload);
    // Thrown after the request was noted and its waiter woken, so a test can see both the request
    // and the refusal. Other channels get their payload back.
    if (channel === "refuse") throw new Error("not today");
    return payload;
  });
  const next = (channel: string) =>
    new Promise<unknown>((resolve) => waiting.push({ channel, resolve }));
  return {
    asked,
    next,
    run(code) {
      // The wait starts before the code is sent, so the answer cannot be missed. The page has to
      // reply on `ran`, or the promise stays open.
      const answer = next("ran");
      contents.send("run", code);
      return answer;
    },
  };
}
