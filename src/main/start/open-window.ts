/*
 * Creates the main window and connects its events to the log, to recovery and to quitting. It
 * loads no page itself: the listeners are in place before the caller starts loading, so the first
 * load result already reaches them.
 */
import type { Shell, Window } from "@app/shell/shell";
import { windowIconPath } from "../brand/pack.ts";
import type { BrandPack } from "../brand/pack.ts";
import type { AppLogger } from "../log/logger.ts";
import type { Boxes } from "../window/boxes.ts";
import { createMainWindow } from "../window/main-window.ts";
import { createRendererRecovery } from "../window/recovery.ts";
import { inProgram } from "../headless/files/program-folder.ts";

export interface WindowDeps {
  readonly brand: BrandPack;
  readonly shell: Shell;
  readonly boxes: Boxes;
  readonly log: AppLogger;
}

/** The main window, still without a page. It comes back by itself when its page is lost. */
export function openWindow({ brand, shell, boxes, log }: WindowDeps): Window {
  const icon = windowIconPath(inProgram("brand"), process.platform);
  // A missing icon is only worth a warning; the window is then created with an undefined icon.
  if (icon === undefined) log.warn("brand_icon_missing");
  const window = createMainWindow(shell, {
    title: brand.productName,
    icon,
    background: brand.colors.background,
    bridge: inProgram("dist", "bridge", "app.js"),
  });
  const recovery = createRendererRecovery({
    reload: () => window.contents.reload(),
    ask: boxes.windowFailure,
    openLogs: () => shell.openPath(log.dir),
    quit: () => shell.quit(),
    log,
    now: Date.now,
  });
  window.contents.on("loaded", () => log.info("renderer_loaded"));
  window.contents.on("loadFailed", recovery.onFailLoad);
  window.contents.on("gone", recovery.onGone);
  // Closing the main window asks the whole program to quit, which sets off whatever before-quit
  // handling the shell has been given.
  window.on("closed", () => shell.quit());
  return window;
}
