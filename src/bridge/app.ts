/** Runs before the main window's page and hands it its one way out. */
import { createBridge } from "./page-bridge.ts";
import type { ShellPort } from "./shell-port.ts";

declare const shellPort: ShellPort;

Object.defineProperty(globalThis, "orra", { value: createBridge(shellPort), enumerable: true });
