/** Runs before the main window's page and hands it its one way out. */
import type { ShellPort } from "@app/shell/shell";
import { createBridge } from "./page-bridge.ts";

declare const shellPort: ShellPort;

Object.defineProperty(globalThis, "orra", { value: createBridge(shellPort), enumerable: true });
