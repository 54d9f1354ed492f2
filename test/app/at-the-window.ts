import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { chromium } from "playwright";
import { expect, onTestFinished } from "vitest";
import { findBrowser } from "../../scripts/find-browser.mjs";
import { startScreen } from "../shell/screen.ts";
import type { newComputer } from "./start-app.ts";

/** Somebody who looks wants to see both sizes. `PICTURES=folder` says where the pictures go. */
const SIZES = [
  { width: 1280, height: 820 },
  { width: 900, height: 600 },
];

/** However busy the machine is. */
const soon = { timeout: 60_000 };

/**
 * Puts a person before the program's real window, with its page as it is delivered: they press keys and
 * the mouse's button through the browser that draws the window.
 */
export async function sitDownAt(
  computer: ReturnType<typeof newComputer>,
  more: Readonly<Record<string, string>> = {},
) {
  const screen = await startScreen();
  onTestFinished(() => screen.end());
  const browser = path.join(computer.folder, "browser");
  const start = `exec '${findBrowser()}' --remote-debugging-port=0 "$@"`;
  writeFileSync(browser, `#!/bin/sh\n${start}\n`, { mode: 0o755 });
  const env = {
    ...more,
    DISPLAY: screen.name,
    WORKBENCH_HEADLESS: "",
    WORKBENCH_BROWSER: browser,
  };
  const painted = () => computer.log().filter(({ event }) => event === "renderer_loaded").length;

  /** Opens the program, and answers its page once it stands. */
  async function open() {
    const before = painted();
    if (before > 0) rmSync(portFile(computer.data()), { force: true });
    const program = computer.spawnProgram(env);
    await expect.poll(painted, soon).toBe(before + 1);
    const [port] = readFileSync(portFile(computer.data()), "utf8").split("\n");
    const hands = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    onTestFinished(() => hands.close());
    const window = hands.contexts()[0]!.pages()[0]!;
    const shown = () => window.frames().find((frame) => frame.url().endsWith("/index.html"));
    await expect.poll(() => !!shown(), soon).toBe(true);
    return {
      page: shown()!,
      keyboard: window.keyboard,
      /** Keeps what can be seen now, when somebody has asked for pictures. */
      async picture(name: string) {
        const folder = process.env.PICTURES;
        if (!folder) return;
        mkdirSync(folder, { recursive: true });
        for (const size of SIZES) {
          await window.setViewportSize(size);
          await expect.poll(() => shown()!.evaluate("innerWidth"), soon).toBe(size.width);
          await shown()!.evaluate(
            () => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))),
          );
          await window.screenshot({ path: path.join(folder, `${name}-${size.width}.png`) });
        }
      },
      /** Ends the program as the system does when the user signs out. */
      async end() {
        const ended = new Promise((resolve) => program.on("exit", resolve));
        program.kill("SIGTERM");
        expect(await ended).toBe(0);
      },
    };
  }
  return { open };
}

const portFile = (data: string) => path.join(data, "shell-browser", "DevToolsActivePort");
