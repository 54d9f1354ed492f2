/*
 * Brings the program up in stages: brand, data folder, shell, log, window, cleanup and finally the
 * services. The window is opened before the cleanup and before the service code is imported, so
 * that its slow start overlaps with that work. One module-level state object links the stages: the
 * log is put there first, and the window, gate and signals follow once the services are built.
 * Callbacks made early look the state up at each call and cope with fields that are still empty.
 */
import os from "node:os";
import path from "node:path";
import { appPorts, createPlatform } from "@app/platform/platform";
import { createShell } from "@app/shell/create-shell";
import type { Contents, Shell } from "@app/shell/shell";
import { createMessages } from "../brand/messages.ts";
import { BrandLoadError, loadBrand } from "../brand/pack.ts";
import type { BrandPack } from "../brand/pack.ts";
import { RUNNING_TOOLS_DIR, endLeftoverTools } from "../headless/agents/running-tools.ts";
import { swallow } from "../log/describe-error.ts";
import { createLogger } from "../log/logger.ts";
import type { AppLogger } from "../log/logger.ts";
import { withAppWriter } from "../persisted/app-writer.ts";
import { sweepAtomicTempsLogged } from "../headless/files/temp-sweep.ts";
import { onUnreadable, setUnreadableLog } from "../persisted/unreadable-files.ts";
import { boxFonts, createBoxes } from "../window/boxes.ts";
import { createEventBus } from "../ipc/event-bus.ts";
import { openWindow } from "./open-window.ts";
import { inProgram, isPackaged, readBuildInfo } from "../headless/files/program-folder.ts";
import { createErrorReport } from "./report-error.ts";
import type { ProcessState } from "./run-program.ts";

/** By which whoever starts this program says how to ask for a new start. */
const RESTART_CODE_VARIABLE = "WORKBENCH_RESTART_CODE";
/** "1" draws the window in memory only, for tests. */
const HEADLESS_VARIABLE = "WORKBENCH_HEADLESS";

const state: ProcessState = {};
const packaged = isPackaged();

/**
 * A destroyed window may still be in the state for a moment, so it is treated like no window and
 * its contents are not touched.
 */
const pageOf = (): Contents | undefined => {
  const { mainWindow } = state;
  return mainWindow && !mainWindow.destroyed() ? mainWindow.contents : undefined;
};

/**
 * Created before there is a log or a window, hence the functions instead of values.
 */
const events = createEventBus({ page: pageOf, log: () => state.log, strict: !packaged });
export const reportError = createErrorReport(() => state.log, events.emit);

/** Takes the program from its start to an open window; every refusal on the way ends it. */
export async function start(): Promise<void> {
  const brand = await loadBrandOrExit();
  const { appId, productName } = brand;
  const appDataDir = createPlatform({ brand: { appId, productName } }).paths.appDataDir();
  const shell = shellFor(brand, appDataDir);
  await withAppWriter(
    {
      dir: appDataDir,
      shell,
      openLog: (dir) => openLog(brand, dir),
      onSecondStart: (argv) => onSecondStart(shell, argv),
    },
    async (log) => {
      // Registered only when the log is open, so that failures caught here can be written down.
      process.on("uncaughtException", (error) => reportError("main", error));
      process.on("unhandledRejection", (error) => reportError("main_promise", error));
      const messages = createMessages([brand.messages[brand.defaultLocale] ?? {}]);
      const boxes = createBoxes(shell, () => state.mainWindow, messages);
      // The browser takes its time to start. Meanwhile the services are read and built.
      const window = openWindow({ brand, shell, boxes, log });
      await sweepAtomicTempsLogged(appDataDir, log);
      const tools = path.join(appDataDir, RUNNING_TOOLS_DIR);
      // Awaited before the services are built, so tools left from an earlier run are dealt with
      // before this run can start its own.
      await endLeftoverTools(tools, { ports: appPorts(), env: process.env, log });
      const { runProgram } = await import("./run-program.ts");
      const own = { state, brand, appDataDir, packaged, shell, events, pageOf, log };
      runProgram({ ...own, messages, boxes, window });
    },
  );
}

async function loadBrandOrExit(): Promise<BrandPack> {
  try {
    return loadBrand(inProgram("brand"));
  } catch (error) {
    const code = error instanceof BrandLoadError ? error.code : "brand_unreadable";
    const folder = path.join(os.tmpdir(), "workbench-start");
    // Without a brand there is no product name or data folder, so a bare shell in the temp
    // directory exists just to show the error code before the process exits with 1.
    const shell = createShell({ name: "", locale: "vi", folder, pages: folder });
    await shell.errorBox("", code);
    return process.exit(1);
  }
}

function shellFor(brand: BrandPack, folder: string): Shell {
  const { background = "#ffffff", text = "#000000", primary = "#000000" } = brand.colors;
  const pages = inProgram("dist", "renderer");
  // An unset or non-numeric variable gives NaN, and NaN > 0 is false, so the option is left out,
  // as it is for 0. A value of "75" passes restartCode 75.
  const restartCode = Number(process.env[RESTART_CODE_VARIABLE]);
  return createShell({
    name: brand.productName,
    locale: brand.defaultLocale,
    folder,
    pages,
    colors: { background, text, accent: primary },
    fonts: boxFonts(pages),
    ...(restartCode > 0 && { restartCode }),
    report: (problem, error) => state.log && swallow(state.log, problem, error),
    headless: process.env[HEADLESS_VARIABLE] === "1",
  });
}

function openLog(brand: BrandPack, dir: string): AppLogger {
  const log = createLogger({
    dir: path.join(dir, "logs"),
    // Signals exist only after the services are built; log events before that are written but not
    // passed on.
    tap: (event, fields) => state.signals?.onLog(event, fields),
  });
  // Set before the remaining steps, so that error reports and the event bus can already find the
  // log.
  state.log = log;
  setUnreadableLog(log);
  onUnreadable(() => events.emit({ kind: "unreadable" }));
  const { version } = readBuildInfo(log);
  log.info("app_start", { version, packaged, brand: brand.id, smoke: false });
  return log;
}

/** Somebody started the program again: they want to see it, also when it is about to end. */
function onSecondStart(shell: Shell, argv: readonly string[]): void {
  // Starts with a "--wake-" argument are not a person asking for the window, so it stays as it is.
  if (argv.some((argument) => argument.startsWith("--wake-"))) return;
  const { gate, mainWindow } = state;
  // A program that is shutting down cannot show its window again, so a new start is requested
  // instead.
  if (gate?.running || gate?.done) return shell.relaunch();
  // The window enters the state only when the services are built; a second start before that has
  // no effect.
  if (!mainWindow || mainWindow.destroyed()) return;
  mainWindow.restore();
  mainWindow.focus();
}
