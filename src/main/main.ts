/*
 * Hands the start, its error reporter and process exit to runStart.
 */
import { runStart } from "./start/run-start.ts";
import { reportError, start } from "./start/start.ts";

void runStart(start, { reportError, exit: (code) => process.exit(code) });
