/** Runs before the file viewer's page and hands it the one file it may show. */
import type { ShellPort } from "@app/shell/shell";
import { createFileViewBridge } from "./file-view-bridge.ts";

declare const shellPort: ShellPort;

Object.defineProperty(globalThis, "fileView", {
  value: createFileViewBridge(shellPort),
  enumerable: true,
});
