/*
 * Joins windows, dialogs, clipboard, secrets and quitting into one shell object. The set of open
 * windows is shared state: it decides which browser profile a new window gets, which window
 * dialogs and notices turn to, and what must end before the process exits. Quitting asks the
 * listeners first, then destroys the windows and exits; a relaunch asked for earlier starts its
 * successor during that exit.
 */
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { findBrowser } from "./find-browser.mjs";
import { claimInstance, type Claim } from "./instance.ts";
import type { Native } from "./native.ts";
import { linuxNative } from "./native-linux.ts";
import { windowsNative } from "./native-win.ts";
import { Page } from "./page.ts";
import type { BoxOptions, Shell, ShellOptions, View, Window, WindowOptions } from "./shell.ts";
import { createSite } from "./site.ts";
import { ShellWindow } from "./window.ts";

/** Which addresses the system may be asked to open; anything else could start a program. */
const LINKS = new Set(["https:", "http:", "mailto:"]);

/** How the system, or whoever started the program, asks it to end. */
const SIGNALS = ["SIGINT", "SIGTERM", "SIGHUP"] as const;

const PLAIN = { background: "#ffffff", text: "#1f1f1f", accent: "#2f4b80" };

/**
 * Draws the windows with an installed browser, which is steered over a private pipe. Nothing runs
 * before the first window, so a shell can also be made only to show an error or to claim an instance.
 */
export function createShell(options: ShellOptions): Shell {
  const site = createSite(options.pages);
  const windows = new Set<ShellWindow>();
  const claims: Claim[] = [];
  const quitListeners = new Set<() => boolean>();
  const { name, locale, folder, restartCode } = options;
  const report = (problem: string, error: unknown) => options.report?.(problem, error);
  let pages = 0;
  let quitting = false;

  let systemPort: Native | null = null;
  // Made on first use and then kept, so a shell that asks nothing of the system never builds it.
  const native = () => (systemPort ??= process.platform === "win32" ? windowsNative() : linuxNative(folder)); // prettier-ignore

  const nextPage = () => `page-${++pages}`;
  // The earliest created window that is neither hidden nor destroyed, which need not be the one in
  // front.
  const seen = () => [...windows].find((window) => !window.hidden && !window.destroyed());

  function createWindow(window: WindowOptions): ShellWindow {
    const file = options.browser ?? findBrowser();
    if (!file) throw new Error("No browser was found to draw the window with");
    const hidden = window.hidden === true;
    // The lasting profile goes to a visible window made while no other is seen. Hidden and further
    // windows get a temporary folder, which `ended` removes.
    const profile = hidden || seen() ? mkdtempSync(path.join(tmpdir(), "shell-")) : null;
    const made = new ShellWindow({
      window,
      site,
      pageId: nextPage(),
      browser: {
        file,
        locale,
        headless: hidden || options.headless === true,
        profile: profile ?? path.join(folder, "shell-browser"),
      },
      look: {
        title: window.title || name,
        locale,
        icon: window.icon,
        fonts: options.fonts ?? [],
        background: window.background ?? "#fff",
        colors: options.colors ?? PLAIN,
      },
      report,
      flash: (pid, on) => native().flash(pid, on),
      // Must not be called from within the constructor, because `made` has no value until that
      // returns.
      ended() {
        windows.delete(made);
        if (profile) rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
      },
    });
    // From the first window on, these signals go through `quit`, so a listener can refuse them.
    // The check keeps later windows from adding the same handler again.
    for (const signal of SIGNALS)
      if (!process.listeners(signal).includes(quit)) process.on(signal, quit);
    windows.add(made);
    return made;
  }

  // Asks in the given parent, or else in the first seen window. When that gives nothing, the
  // system's own dialog is used, with message and detail joined by an empty line because it takes
  // a single text.
  async function messageBox(box: BoxOptions): Promise<number> {
    const { kind, title = "", message, detail = "", buttons, defaultId, cancelId } = box;
    const window = (box.parent as ShellWindow | undefined) ?? seen();
    const shown = window?.services.ask({
      kind,
      title,
      message,
      detail,
      buttons,
      defaultId,
      cancelId,
    });
    if (shown) return shown;
    const text = detail ? `${message}\n\n${detail}` : message;
    return native().messageBox({ kind, title: title || name, text, buttons, defaultId, cancelId });
  }

  const pidOf = (parent: Window | undefined) =>
    ((parent as ShellWindow | undefined) ?? seen())?.pid();

  // The first listener that answers false stops the quitting, and those added after it are not
  // asked. Once all agree, further calls do nothing.
  function quit(): void {
    if (quitting) return;
    for (const listener of quitListeners) if (!listener()) return;
    quitting = true;
    void end();
  }

  // The windows are ended side by side and waited for, because `process.exit` does not wait for
  // pending work. Without windows it exits almost at once.
  async function end(): Promise<void> {
    await Promise.all(
      [...windows].map((window) => {
        window.destroy();
        return window.ended;
      }),
    );
    process.exit();
  }

  // Runs as an exit listener, where only synchronous work still gets done. Claims are released
  // first, so that the successor does not find them held. With a restart code, nothing is spawned
  // and the exit code alone carries the wish; otherwise the same command line is started, detached
  // so that it can outlive this process.
  function startSuccessor(): void {
    for (const claim of claims) claim.release();
    if (restartCode !== undefined) process.exitCode = restartCode;
    else
      spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], {
        detached: true,
        stdio: "ignore",
      }).unref();
  }

  return {
    createWindow,

    createView(view): View {
      const page = new Page(nextPage(), view, site, { x: 0, y: 0, width: 0, height: 0 });
      // It loads before it is shown: in the window where it is going to lie.
      seen()?.pages.adopt(page);
      return {
        contents: page,
        // The bounds are kept even while the page has no stage; with one, it is placed anew right
        // away.
        setBounds(bounds) {
          page.bounds = bounds;
          page.stage?.place(page);
        },
      };
    },

    pickFolder: (parent) => native().pickFolder(pidOf(parent)),
    pickFile: (filter, parent) => native().pickFile(filter, pidOf(parent)),
    messageBox,
    errorBox: (title, text) => native().errorBox(title || name, text),

    async writeClipboard(text) {
      const window = seen();
      if (!window) throw new Error("No window is open");
      await window.services.copy(text);
    },

    notify: (notice) =>
      seen()?.services.notify(notice.title, notice.body, () => notice.onClick()) ?? false,

    // The scheme is taken from the parsed address, so `MAILTO:` counts as `mailto:`, while `file:`
    // is refused. Text that is no absolute address already throws in the parser.
    async openExternal(url) {
      if (!LINKS.has(new URL(url).protocol)) throw new Error("Only links to the web can be opened");
      await native().openExternal(new URL(url).href);
    },
    openPath: (target) => native().openPath(target),
    showInFolder: (target) => native().showInFolder(target),
    trash: (target) => native().trash(target),

    secrets: {
      available: () => process.platform === "win32" || process.platform === "linux",
      encrypt: (text) => native().protect(Buffer.from(text, "utf8")),
      decrypt: (bytes) => Buffer.from(native().unprotect(bytes)).toString("utf8"),
    },

    // Answers false when no claim was gained. Gained claims are kept for `startSuccessor` to
    // release.
    async claimInstance(key, onSecond) {
      const claim = await claimInstance(key, onSecond);
      if (claim) claims.push(claim);
      return claim !== null;
    },

    quit,
    // Only arranges the successor; the program must still be ended, for instance by `quit`.
    // Repeated calls add the exit listener once, so one successor starts.
    relaunch() {
      if (!process.listeners("exit").includes(startSuccessor)) process.once("exit", startSuccessor);
    },
    onBeforeQuit(listener) {
      quitListeners.add(listener);
      return () => void quitListeners.delete(listener);
    },
  };
}
