/** Tries to take the lock of every folder that it is told, and keeps what it gets. */
import { acquireProjectLock } from "@app/core/locks/project-lock";
import { createFileStore } from "@app/main/headless/files/file-store";
import { createProcessProbe, machineStartedAt } from "@app/platform/process-probe";

const line = () => {};
const ports = {
  files: createFileStore(),
  processes: createProcessProbe(),
  clock: Date,
  machineStartedAt,
  log: { info: line, warn: line },
};

process.on("message", (root: string) => {
  const owner = { runId: `run-${process.pid}`, pid: process.pid };
  void acquireProjectLock({ root }, owner, ports).then(({ ok }) => process.send?.(ok));
});
process.send?.("ready");
