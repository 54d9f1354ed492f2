// npm start: makes the machine ready, then runs the program until it ends.
import { spawn } from "node:child_process";
import path from "node:path";
import { hasDisplay, Missing, prepare, ROOT } from "./prepare.mjs";

/** The program ends with this code to be started anew, for instance after an update. */
const RESTART_CODE = 75;

try {
  do {
    await prepare();
    process.exitCode = await runProgram();
  } while (process.exitCode === RESTART_CODE);
} catch (error) {
  if (!(error instanceof Missing)) throw error;
  console.error(error.message);
  process.exitCode = 1;
}

async function runProgram() {
  const display = process.platform === "linux" && !hasDisplay() ? await virtualDisplay() : null;
  const program = spawn(
    process.execPath,
    [path.join(ROOT, "dist/main/main.js"), ...process.argv.slice(2)],
    {
      stdio: "inherit",
      env: { ...process.env, ...display?.env, WORKBENCH_RESTART_CODE: String(RESTART_CODE) },
    },
  );
  const signals = ["SIGINT", "SIGTERM", "SIGHUP"];
  // On Windows this would end the program at once; there the console tells it by itself.
  const passOn = (signal) => process.platform === "win32" || program.kill(signal);
  for (const signal of signals) process.on(signal, passOn);
  const code = await new Promise((resolve, reject) => {
    program.on("error", reject);
    program.on("exit", (status, signal) => resolve(status ?? (signal ? 1 : 0)));
  });
  for (const signal of signals) process.off(signal, passOn);
  display?.end();
  return code;
}

/** A screen in memory, so that the program also runs on a machine without one. */
async function virtualDisplay() {
  const server = spawn(
    "Xvfb",
    ["-displayfd", "3", "-screen", "0", "1440x900x24", "-nolisten", "tcp", "-terminate"],
    { stdio: ["ignore", "ignore", "ignore", "pipe"] },
  );
  const number = await new Promise((resolve, reject) => {
    server.on("error", reject);
    server.on("exit", () => reject(new Missing("The virtual screen (xvfb) did not start.")));
    server.stdio[3].once("data", (data) => resolve(String(data).trim()));
  });
  console.log(`No screen found: the window opens on the virtual screen :${number}.`);
  return { env: { DISPLAY: `:${number}` }, end: () => server.kill() };
}
