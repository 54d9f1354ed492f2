import os from "node:os";
import path from "node:path";
import { createPlatform } from "@app/platform/platform";
import { createShell } from "@app/shell/create-shell";
import type { Contents, Shell, Window } from "@app/shell/shell";
import { BrandLoadError, dropComingSoon, loadBrand, windowIconPath } from "../brand/pack.ts";
import type { BrandPack } from "../brand/pack.ts";
import { externalAllowlist, openExternalLogged } from "../brand/links.ts";
import { registerIpc } from "../ipc/frame.ts";
import type { IpcHandlers } from "../ipc/frame.ts";
import { createRequestRegistry } from "../ipc/request-registry.ts";
import { createLogger } from "../log/logger.ts";
import type { AppLogger } from "../log/logger.ts";
import { withAppWriter } from "../persisted/app-writer.ts";
import { sweepAtomicTempsLogged } from "../services/store/temp-sweep.ts";
import { onUnreadable, setUnreadableLog } from "../services/store/unreadable-files.ts";
import { createUnreadableHandlers } from "../services/store/unreadable-handlers.ts";
import { trackChildren } from "../shutdown/child-tracker.ts";
import { armHardExit, createShutdownGate } from "../shutdown/gate.ts";
import type { ShutdownGate } from "../shutdown/gate.ts";
import { createQuitAsk, createQuitHandlers } from "../shutdown/quit-question.ts";
import { createBoxes, createSay } from "../window/boxes.ts";
import { createMainWindow, mainWindowTarget } from "../window/main-window.ts";
import { createRendererRecovery } from "../window/recovery.ts";
import { createApp } from "../wire/app.ts";
import { appHandlers } from "./app-handlers.ts";
import { createEventBus } from "./event-bus.ts";
import { inProgram, isPackaged, readBuildInfo } from "./program-folder.ts";
import { createErrorReport } from "./report-error.ts";

/** What whoever starts this program may say: the browser to use, and how to ask for a new start. */
const BROWSER_VARIABLE = "WORKBENCH_BROWSER";
const RESTART_CODE_VARIABLE = "WORKBENCH_RESTART_CODE";
/** "1" draws the window in memory only, for tests. */
const HEADLESS_VARIABLE = "WORKBENCH_HEADLESS";

/** What belongs to the process rather than to any service. */
interface ProcessState {
  log?: AppLogger;
  mainWindow?: Window;
}

const state: ProcessState = {};
const packaged = isPackaged();
const alive = (window: Window | undefined): window is Window =>
  window !== undefined && !window.destroyed();
const pageOf = (): Contents | undefined =>
  alive(state.mainWindow) ? state.mainWindow.contents : undefined;

const events = createEventBus({ page: pageOf, log: () => state.log, strict: !packaged });
export const reportError = createErrorReport(() => state.log, events.emit);

/** Takes the program from its start to an open window; every refusal on the way ends it. */
export async function start(): Promise<void> {
  const brand = await loadBrandOrExit();
  if (!brand) return;
  const appDataDir = dataFolder(brand);
  const shell = shellFor(brand, appDataDir);
  await withAppWriter(
    {
      dir: appDataDir,
      shell,
      openLog: (dir) => openLog(brand, dir),
      onSecondStart: (argv) => {
        if (!argv.some((argument) => argument.startsWith("--wake-"))) raiseWindow(state.mainWindow);
      },
    },
    (log) => run(brand, appDataDir, shell, log),
  );
}

async function loadBrandOrExit(): Promise<BrandPack | null> {
  try {
    return loadBrand(inProgram("brand"));
  } catch (error) {
    const code = error instanceof BrandLoadError ? error.code : "brand_unreadable";
    const shell = createShell({
      name: "",
      locale: "vi",
      folder: path.join(os.tmpdir(), "workbench-start"),
      pages: inProgram("dist", "renderer"),
    });
    await shell.errorBox("", code);
    process.exit(1);
  }
}

/** The folder of everything that the program keeps for this user. */
function dataFolder({ appId, productName }: BrandPack): string {
  return createPlatform({ brand: { appId, productName } }).paths.appDataDir();
}

function shellFor(brand: BrandPack, folder: string): Shell {
  const { background = "#ffffff", text = "#000000", primary = "#000000" } = brand.colors;
  const restartCode = Number(process.env[RESTART_CODE_VARIABLE]);
  return createShell({
    name: brand.productName,
    locale: brand.defaultLocale,
    folder,
    pages: inProgram("dist", "renderer"),
    colors: { background, text, accent: primary },
    browser: process.env[BROWSER_VARIABLE] ?? null,
    ...(restartCode > 0 && { restartCode }),
    headless: process.env[HEADLESS_VARIABLE] === "1",
  });
}

function openLog(brand: BrandPack, dir: string): AppLogger {
  const log = createLogger({ dir: path.join(dir, "logs") });
  state.log = log;
  setUnreadableLog(log);
  onUnreadable(() => events.emit({ kind: "unreadable" }));
  const { version } = readBuildInfo(log);
  log.info("app_start", { version, packaged, brand: brand.id, smoke: false });
  return log;
}

function raiseWindow(window: Window | undefined): void {
  if (!alive(window)) return;
  window.restore();
  window.focus();
}

/** Builds the services and opens the window; from here on the program runs until it is quit. */
async function run(
  brand: BrandPack,
  appDataDir: string,
  shell: Shell,
  log: AppLogger,
): Promise<void> {
  await sweepAtomicTempsLogged(appDataDir, log);
  process.on("uncaughtException", (error) => reportError("main", error));
  process.on("unhandledRejection", (error) => reportError("main_promise", error));

  const build = readBuildInfo(log);
  const hosts = externalAllowlist(brand, log);
  const openExternal = (url: string) =>
    openExternalLogged((address) => shell.openExternal(address), url, hosts, log);
  const openPath = async (target: string) => {
    if (await shell.openPath(target)) throw new Error("open_path_failed");
  };
  const say = createSay(brand.messages[brand.defaultLocale] ?? {});
  const boxes = createBoxes(shell, () => state.mainWindow, say);

  const children = trackChildren();
  const app = createApp({
    brand,
    appDataDir,
    build,
    emit: events.emit,
    log,
    wrapPlatform: (platform) => children.wrap(platform),
  });
  const gate = createShutdownGate({ shutdown: app.shutdown, leftovers: children.live, log });
  holdQuitUntilDone(shell, gate);

  const quitAsk = createQuitAsk({
    busy: app.busy,
    rendererGone: () => pageOf()?.crashed() ?? true,
    harness: false,
    shuttingDown: () => gate.running || gate.done,
    send: () => events.emit({ kind: "quit" }),
    closeWindow: () => state.mainWindow?.close(),
    native: (counts) => boxes.quitQuestion(counts),
    log,
  });

  const handlers: IpcHandlers = {
    ...appHandlers({ brand, build, platform: process.platform, log, openExternal, openPath }),
    ...createUnreadableHandlers({
      openPath: async (dir) => (await shell.openPath(dir)) === "",
    }),
    ...createQuitHandlers({ busy: app.busy, ask: quitAsk }),
    ...app.handlers,
  };
  dropComingSoon(handlers, brand.comingSoon);

  const requests = createRequestRegistry();
  registerIpc(requests, handlers, {
    log,
    isTrustedSender: (sender) => sender === pageOf(),
    strictResponses: !packaged,
  });

  const icon = windowIconPath(inProgram("brand"), process.platform);
  if (icon === undefined) log.warn("brand_icon_missing", {});
  const window = createMainWindow(shell, {
    title: brand.productName,
    icon,
    background: brand.colors.background,
    bridge: inProgram("dist", "bridge", "app.js"),
  });
  state.mainWindow = window;
  requests.serve(window.contents);
  watchWindow(window);
  window.onClose(() => quitAsk.onClose());

  const target = mainWindowTarget({
    packaged,
    env: process.env,
    rendererDir: inProgram("dist", "renderer"),
  });
  await window.contents.load(target);
  await app.startup();

  function watchWindow({ contents }: Window): void {
    const recovery = createRendererRecovery({
      reload: () => pageOf()?.reload(),
      ask: boxes.windowFailure,
      openLogs: () => openPath(log.dir),
      quit: () => shell.quit(),
      log,
      now: Date.now,
    });
    contents.on("loaded", () => log.info("renderer_loaded", {}));
    contents.on("loadFailed", recovery.onFailLoad);
    contents.on("gone", recovery.onGone);
    window.on("closed", () => {
      state.mainWindow = undefined;
      shell.quit();
    });
  }
}

/** The first request to quit starts the shutdown; the program ends when that is through. */
function holdQuitUntilDone(shell: Shell, gate: ShutdownGate): void {
  let armed = false;
  shell.onBeforeQuit(() => {
    if (!armed) armHardExit(() => process.exit(0));
    armed = true;
    if (gate.done) return true;
    if (!gate.running) void gate.run().then(() => shell.quit());
    return false;
  });
}
