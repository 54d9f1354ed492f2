/** Runs before the file viewer's page and hands it the one file it may show. */
import { createFileViewBridge } from "./file-view-bridge.ts";
import type { ShellPort } from "./shell-port.ts";

declare const shellPort: ShellPort;

Object.defineProperty(globalThis, "fileView", {
  value: createFileViewBridge(shellPort),
  enumerable: true,
});
