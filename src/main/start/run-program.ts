/*
 * Wires the services, the request handlers, the quit question and the shutdown gate to one window,
 * then loads its page. The shared process state is filled along the way, and many closures read it
 * only when called, so they follow the window as it comes and goes. A close of the window goes
 * through the quit question, while a request to quit goes through the gate, which stops the
 * services and leftover children before the program may end.
 */
import type { Contents, Shell, Window } from "@app/shell/shell";
import type { Messages } from "../brand/messages.ts";
import { dropComingSoon } from "../brand/pack.ts";
import type { BrandPack } from "../brand/pack.ts";
import { errorName } from "../log/error-name.ts";
import { registerIpc, createRequestRegistry } from "../ipc/frame.ts";
import type { IpcHandlers } from "../ipc/frame.ts";
import type { AppLogger } from "../log/logger.ts";
import { createUnreadableHandlers } from "../persisted/unreadable-files.ts";
import { DOWNLOAD_HOSTS } from "../services/setup/install-plan.ts";
import { trackChildren, armHardExit, createShutdownGate } from "../shutdown/gate.ts";
import type { ShutdownGate } from "../shutdown/gate.ts";
import { createQuitAsk, createQuitHandlers } from "../shutdown/quit-question.ts";
import type { Boxes } from "../window/boxes.ts";
import { createDesktopPorts } from "../window/desktop-ports.ts";
import { mainWindowTarget } from "../window/main-window.ts";
import { createApp } from "../wire/app.ts";
import type { Signals, Updater } from "../wire/process-ports.ts";
import { noUpdater } from "../wire/stand-ins.ts";
import { appHandlers } from "./app-handlers.ts";
import type { EventBus } from "../ipc/event-bus.ts";
import { PROGRAM_DIR, inProgram, readBuildInfo } from "../headless/files/program-folder.ts";

/** What belongs to the process rather than to any service. */
export interface ProcessState {
  log?: AppLogger;
  mainWindow?: Window;
  gate?: ShutdownGate;
  signals?: Signals;
}

export interface Program {
  readonly state: ProcessState;
  readonly brand: BrandPack;
  readonly appDataDir: string;
  readonly packaged: boolean;
  readonly shell: Shell;
  readonly events: EventBus;
  /** The main window's page, while there is one. */
  pageOf(): Contents | undefined;
  readonly log: AppLogger;
  /** The texts of the main process's own boxes. */
  readonly messages: Messages;
  readonly boxes: Boxes;
  /** The main window, whose page is yet to come. */
  readonly window: Window;
}

/**
 * Builds the services and gives the window its page. Nothing here waits, so no request and no quit can come
 * before everything that they need is there.
 */
export function runProgram(program: Program): void {
  const { state, brand, appDataDir, packaged, shell, events, pageOf, log } = program;
  const { messages, boxes, window } = program;
  const build = readBuildInfo(log);
  const mainWindow = () => state.mainWindow;
  const desktop = createDesktopPorts({
    shell,
    brand,
    downloadHosts: DOWNLOAD_HOSTS,
    mainWindow,
    boxes,
    log,
  });

  const { openExternal, openPath } = desktop;

  // Must exist before the app is built: only processes spawned through the wrapped platform are
  // known to the gate and can be ended as leftovers.
  const children = trackChildren();
  const app = createApp({
    brand,
    programDir: PROGRAM_DIR,
    appDataDir,
    build,
    env: process.env,
    desktop,
    messages,
    emit: events.emit,
    log,
    wrapPlatform: (platform) => children.wrap(platform),
  });
  const gate = createShutdownGate({ shutdown: app.shutdown, leftovers: children.live, log });
  state.gate = gate;
  const updater = noUpdater;
  holdQuitUntilDone(shell, gate, updater);

  const quitAsk = createQuitAsk({
    busy: app.busy,
    // With no window left, pageOf gives undefined and the page counts as gone, so the question
    // goes to the native box instead of to a page that cannot answer.
    rendererGone: () => pageOf()?.crashed() ?? true,
    harness: false,
    // Once the gate has started, closing needs no question; the window may go while the services
    // stop.
    shuttingDown: () => gate.running || gate.done,
    send: () => events.emit({ kind: "quit" }),
    closeWindow: () => state.mainWindow?.close(),
    native: (counts) => boxes.quitQuestion(counts),
    log,
  });

  // Later spreads win when two groups define the same channel, so the app's own handlers have the
  // last word.
  const handlers: IpcHandlers = {
    ...appHandlers({ brand, build, platform: process.platform, log, openExternal, openPath }),
    ...createUnreadableHandlers({
      openPath: async (dir) => (await shell.openPath(dir)) === "",
    }),
    ...createQuitHandlers({ busy: app.busy, ask: quitAsk }),
    ...app.handlers,
  };
  dropComingSoon(handlers, brand.comingSoon);
  const { signals } = app;
  state.signals = signals;
  events.subscribe((event) => signals.onEmit(event));
  const requests = createRequestRegistry();
  registerIpc(requests, handlers, {
    log,
    // Compares object identity with the current page. Once the window is closed or destroyed,
    // pageOf is undefined and no page's requests match.
    isTrustedSender: (sender) => sender === pageOf(),
    strictResponses: !packaged,
    observe: signals.onIpc,
  });

  // Has to come before the page loads: pageOf reads this field, and without it the page's first
  // requests would be turned down and events would find no page.
  state.mainWindow = window;
  requests.serve(window.contents);
  window.onClose(() => quitAsk.onClose());
  window.contents.on("gone", () => quitAsk.pageLost());
  window.on("closed", () => delete state.mainWindow);
  const firstPicture = window.on("ready", () => {
    // Removes its own listener, so the start time is reported for the first "ready" only. Uptime
    // is in seconds: 1.234 becomes 1,234 ms.
    firstPicture();
    signals.appStarted(Math.round(process.uptime() * 1_000));
  });
  const rendererDir = inProgram("dist", "renderer");
  const target = mainWindowTarget({ packaged, env: process.env, rendererDir });
  void window.contents.load(target).then(() => {
    // The first picture comes first: everything else can wait for it.
    window.on("focus", refreshLogins);
    void updater.start();
    return app.startup();
  });

  function refreshLogins(): void {
    app.accounts.refreshStale().catch((error) => {
      log.warn("accounts_focus_refresh_failed", { name: errorName(error) });
    });
  }
}

/** The first request to quit starts the shutdown; the program ends when that is through. */
function holdQuitUntilDone(shell: Shell, gate: ShutdownGate, updater: Updater): void {
  // Keeps repeated quit requests from arming more than one hard exit. That exit comes 17,000 ms
  // after the first request, which leaves 2,000 ms beyond the 10,000 for services and 5,000 for
  // children.
  let armed = false;
  shell.onBeforeQuit(() => {
    if (!armed) armHardExit(() => process.exit(0));
    armed = true;
    if (gate.done) return true;
    // The first request starts the run and is held back; further ones during the run are held back
    // too. When the run is through, shell.quit comes round to this callback again, finds the gate
    // done and is let pass.
    if (!gate.running)
      void gate
        .run()
        .then(() => updater.beforeQuitInstall())
        .finally(() => shell.quit());
    return false;
  });
}
