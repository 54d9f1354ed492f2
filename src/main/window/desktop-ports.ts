import os from "node:os";
import type { ProtectedStorage, Shell, Window } from "@app/shell/shell";
import {
  externalAllowlist,
  logOpen,
  openExternalLogged,
  openExternalSafe,
} from "../brand/links.ts";
import type { BrandPack } from "../brand/pack.ts";
import type { AppLogger } from "../log/logger.ts";
import type { Boxes } from "./boxes.ts";
import { TOP_STRIP_PX } from "./main-window.ts";

/** What the services may ask of the desktop. */
export interface DesktopPorts {
  readonly secrets: ProtectedStorage;
  writeClipboard(text: string): Promise<void>;
  /** Null when the user picked none; so for videos. */
  pickFolder(): Promise<string | null>;
  pickVideo(): Promise<string | null>;
  /** Opens a page that the brand pack links to; tells whether it did. */
  openExternal(url: string): Promise<boolean>;
  /** The same with one more host, for this call alone. */
  openExternalHost(url: string, host: string): Promise<boolean>;
  /** Opens a page from which a tool is installed. */
  openDownloadPage(url: string): Promise<boolean>;
  /** Opens a file or folder with its own program; throws when the system can't. */
  openPath(target: string): Promise<void>;
  showItemInFolder(file: string): void;
  trashItem(target: string): Promise<void>;
  /** Makes windows that are drawn but never shown. */
  readonly windows: Pick<Shell, "createWindow">;
  /** Makes the pages that lie beside the main one. */
  readonly views: Pick<Shell, "createView">;
  /** What those leave free at the window's top. */
  readonly paneTopOffsetPx: number;
  systemVersion(): string;
  mainWindow(): Window | undefined;
  /** False when the desktop can't show a notice. */
  notification: Shell["notify"];
  /** Whether the user allows a project's preview to run. */
  confirmPreview(projectTitle: string): Promise<boolean>;
}

export interface DesktopDeps {
  readonly shell: Shell;
  readonly brand: Pick<BrandPack, "urls" | "support">;
  /** The hosts from whose pages tools are installed. */
  readonly downloadHosts: ReadonlySet<string>;
  mainWindow(): Window | undefined;
  readonly boxes: Pick<Boxes, "confirmPreview">;
  readonly log: AppLogger;
}

export function createDesktopPorts(deps: DesktopDeps): DesktopPorts {
  const { shell, mainWindow, boxes, log } = deps;
  const hosts = externalAllowlist(deps.brand, log);
  const open = (url: string) => shell.openExternal(url);
  return {
    secrets: shell.secrets,
    writeClipboard: (text) => shell.writeClipboard(text),
    pickFolder: () => shell.pickFolder(mainWindow()),
    pickVideo: () => shell.pickFile({ name: "Video", extensions: ["mp4", "mov"] }, mainWindow()),
    openExternal: (url) => openExternalLogged(open, url, hosts, log),
    openExternalHost: (url, host) => openExternalSafe(open, url, new Set([...hosts, host])),
    async openDownloadPage(url) {
      const opened = await openExternalSafe(open, url, deps.downloadHosts);
      if (opened) logOpen(log, url);
      return opened;
    },
    async openPath(target) {
      if (await shell.openPath(target)) throw new Error("open_path_failed");
    },
    showItemInFolder: (file) => shell.showInFolder(file),
    trashItem: (target) => shell.trash(target),
    windows: shell,
    views: shell,
    paneTopOffsetPx: TOP_STRIP_PX,
    systemVersion: () => os.release(),
    mainWindow,
    notification: (notice) => shell.notify(notice),
    confirmPreview: (projectTitle) => boxes.confirmPreview(projectTitle),
  };
}
