import { reportError, start } from "./start/start.ts";

start().catch((error: unknown) => {
  reportError("start", error);
  process.exit(1);
});
