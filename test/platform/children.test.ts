/**
 * Real processes on the system that runs. The same file runs on a Windows Node.js (see
 * scripts/wine), so it uses nothing but `test` and the runtime's own assertions.
 */
import assert from "node:assert/strict";
import { mkdtempSync, realpathSync, rmSync } from "node:fs";
import net from "node:net";
import os from "node:os";
import path from "node:path";
import { test } from "vitest";
import { approvalPipePath } from "@app/platform/pipes";
import { appPorts, createPlatform } from "@app/platform/platform";
import type { SpawnHandle, SpawnRequest } from "@app/platform/port";
import { isPidAlive, machineStartedAt } from "@app/platform/process-probe";
import { CommandError, execCollect, runCapture, runChecked } from "@app/platform/process-runs";
import { capture } from "@app/platform/win/capture";
import type { Run } from "@app/platform/win/capture";
import { systemExe } from "@app/platform/win/environment";
import { readRegistryPath, USER_KEY } from "@app/platform/win/registry-path";

const brand = { appId: "workbench.test", productName: "Work Bench" };
const platform = createPlatform({ brand });
const onWindows = process.platform === "win32";

/** A node process that runs a piece of script. */
const script = (code: string, more: Partial<SpawnRequest> = {}): SpawnRequest => ({
  exe: process.execPath,
  args: ["-e", code],
  cwd: os.tmpdir(),
  ...more,
});

/**
 * Looks first and then every 20 ms, so a condition that already holds costs no wait. The deadline
 * is checked before each pause and fails the test instead of letting it hang.
 */
async function eventually(met: () => boolean): Promise<void> {
  for (const deadline = Date.now() + 20_000; !met(); await new Promise((r) => setTimeout(r, 20)))
    assert.ok(Date.now() < deadline, "did not happen within 20 s");
}

/**
 * `push` returns the new length, so the loop stops right at `count`. If the output ends earlier,
 * fewer lines come back.
 */
async function firstLines(handle: SpawnHandle, count: number): Promise<string[]> {
  const lines: string[] = [];
  for await (const line of handle.lines) if (lines.push(line) === count) break;
  return lines;
}

/**
 * A timer that never stops keeps the process alive until somebody ends it.
 */
const STAYS = "setInterval(() => {}, 1000)";

test("a child gets its arguments, folder and input as given, and nothing of our own environment", async () => {
  // The child reports its folder with links resolved, so the expected path must be resolved as
  // well. The name has spaces and Vietnamese letters on purpose.
  const folder = realpathSync.native(mkdtempSync(path.join(os.tmpdir(), "việc làm ")));
  // An empty argument, blanks, quotes, trailing backslashes, and signs that a shell would expand
  // or act upon: each must arrive unchanged.
  const args = ["", "hai từ", 'a "b" \\', "\\\\", "%PATH%", "$HOME;&|<>^", "tiếng Việt"];
  // Set in this very process, so the child would see it if the environment were simply inherited.
  process.env.ANTHROPIC_API_KEY = "not for children";
  try {
    const code = `
      let input = "";
      process.stdin.on("data", (chunk) => (input += chunk)).on("end", () => {
        const { ANTHROPIC_API_KEY: key, OWN: own } = process.env;
        console.log(JSON.stringify([process.argv.slice(1), process.cwd(), input, key ?? null, own]));
        console.error("xong");
        process.exit(3);
      });`;
    const request = script(code, { cwd: folder, env: { OWN: "của tôi" }, stdin: "chào\n" });
    // `--` ends Node's own options, so the rest reaches the script. With `-e` there is no script
    // path, hence `slice(1)` in the child.
    const run = await runCapture(platform, { ...request, args: ["-e", code, "--", ...args] });
    assert.deepEqual(JSON.parse(run.lines.join("")), [args, folder, "chào\n", null, "của tôi"]);
    assert.deepEqual([run.code, run.stderr.trim(), run.timedOut], [3, "xong", false]);
  } finally {
    delete process.env.ANTHROPIC_API_KEY;
    rmSync(folder, { recursive: true });
  }
});

test("a child is written to and answers line by line while it runs", async () => {
  const echo = "process.stdin.on('data', (text) => process.stdout.write('> ' + text))";
  const handle = platform.spawn(script(echo, { keepStdinOpen: true, stdin: "một\n" }));
  const answers = handle.lines[Symbol.asyncIterator]();
  assert.equal((await answers.next()).value, "> một");
  // Sent with a Windows line ending; the answer must come back as a line without it.
  handle.write("hai\r\n");
  assert.equal((await answers.next()).value, "> hai");
  await handle.killTree();
  assert.equal((await answers.next()).done, true);
  // Writing to an ended child must not throw.
  handle.write("too late\n");
});

test("ending a tree ends the child, its child, and what lives in a session of its own", async () => {
  // The innermost process is detached, so ending only the child's process group would miss it.
  // `JSON.stringify` turns each script into a string literal within the next.
  const grandchild = `
    const { spawn } = require("node:child_process");
    const own = spawn(process.execPath, ["-e", ${JSON.stringify(STAYS)}], { detached: true, stdio: "ignore" });
    console.log(own.pid);
    ${STAYS}`;
  // With `inherit` the grandchild prints into the child's own output, so both ids arrive through
  // one handle, in either order.
  const child = `
    const { spawn } = require("node:child_process");
    const next = spawn(process.execPath, ["-e", ${JSON.stringify(grandchild)}], { stdio: "inherit" });
    console.log(next.pid);
    ${STAYS}`;
  const handle = platform.spawn(script(child));
  const pids = [handle.pid ?? 0, ...(await firstLines(handle, 2)).map(Number)];
  assert.deepEqual(pids.map(isPidAlive), [true, true, true]);
  await handle.killTree();
  // Polled, since an ended process may stay visible to the system for a moment.
  await eventually(() => !pids.some(isPidAlive));
  await handle.exit;
  await handle.killTree(); // ending what has ended is no error
});

test("a run answers at its limit although a survivor keeps the output open", async () => {
  // The child ends at once; what it leaves behind holds the pipe and belongs to no tree any more.
  const child = `
    const { spawn } = require("node:child_process");
    const left = spawn(process.execPath, ["-e", "setInterval(() => console.log('still here'), 50)"],
      { detached: true, stdio: ["ignore", "inherit", "ignore"] });
    console.error(left.pid);
    left.unref();`;
  const handle = platform.spawn(script(child));
  await handle.ended;
  // The id may come in pieces; the line break tells that it is whole.
  await eventually(() => handle.stderr().endsWith("\n"));
  const left = Number(handle.stderr());
  // An empty text would become 0, and on POSIX systems killing 0 signals our own process group.
  assert.ok(left > 1);
  try {
    // Hands the running handle to `runCapture` in place of a new process, with a limit of 100 ms.
    // The child ended with 0, yet the open pipe makes the run reach its limit, so both show in the
    // result.
    const run = await runCapture({ spawn: () => handle }, script(child), 100);
    assert.deepEqual([run.timedOut, run.code], [true, 0]);
    assert.equal(isPidAlive(left), true);
    // The run has stopped reading, or what the survivor prints would pile up.
    const rest = handle.lines[Symbol.asyncIterator]();
    // Comes to an end only if the lines were closed; otherwise the test hangs here.
    while (!(await rest.next()).done);
  } finally {
    process.kill(left, "SIGKILL");
  }
  await eventually(() => !isPidAlive(left));
});

test("a command that must succeed tells its exit code, and one that hangs is ended", async () => {
  // The child prints one CRLF, one empty line and an end without CR: both endings are cut off and
  // the empty line stays.
  const lines = await runChecked(platform, "probe", script("console.log('a\\r\\n\\nb')"));
  assert.deepEqual(lines, ["a", "", "b"]);
  await assert.rejects(
    runChecked(platform, "probe", script("process.exit(7)")),
    (error) =>
      error instanceof CommandError && error.message === "probe_failed:7" && error.code === 7,
  );
  // Here the child never ends by itself, so the result can only come from the limit.
  const hung = await execCollect(platform, { ...script(STAYS), timeoutMs: 1_000 });
  assert.equal(hung.timedOut, true);
  assert.ok(hung.seconds >= 1);
});

test("a program that is not there is refused before anything starts", () => {
  // Lays one wrong field over a valid request, so the reason can come from nothing else. The
  // refusal is thrown at once, not through a promise.
  const refused = (request: Partial<SpawnRequest>, reason: string): void =>
    assert.throws(() => platform.spawn({ ...script(""), ...request }), {
      message: `spawn_refused:${reason}`,
    });
  refused({ exe: "node.exe" }, "not_absolute");
  refused({ exe: path.join(os.tmpdir(), "no-such-program.exe") }, "exe_missing");
  refused({ cwd: path.join(os.tmpdir(), "no-such-folder") }, "cwd_missing");
});

test("a left-over process is ended only while its id runs the expected program", async () => {
  const { killPidTreeIfImage } = appPorts();
  const handle = platform.spawn(script(STAYS));
  const pid = handle.pid ?? 0;
  // The id is alive but runs something else, as when the system has given an old id to a new
  // process. It must be left running.
  assert.equal(await killPidTreeIfImage(pid, "python.exe", process.env), "other_image");
  assert.equal(isPidAlive(pid), true);
  assert.equal(await killPidTreeIfImage(pid, "node.exe", process.env), "killed");
  // The id has to be free before the next question, or the answer might not yet be "gone".
  await handle.exit;
  assert.equal(await killPidTreeIfImage(pid, "node.exe", process.env), "gone");
  assert.equal(await killPidTreeIfImage(-1, "node.exe", process.env), "gone");
});

test("a run's approval pipe carries requests, and its name does not hold the token", async () => {
  const token = "0123456789abcdef".repeat(4);
  const address = approvalPipePath("work bench", token);
  assert.ok(!address.includes(token));
  // Sends back whatever comes in. When the client ends its side, the pipe ends the other, and that
  // lets the reading loop below finish.
  const server = net.createServer((socket) => socket.pipe(socket)).listen(address);
  await new Promise((resolve) => server.once("listening", resolve));
  const client = net.connect(address, () => client.end("ping"));
  let answer = "";
  for await (const chunk of client) answer += String(chunk);
  assert.equal(answer, "ping");
  await new Promise((resolve) => server.close(resolve));
});

test("the machine started before this process did", () => {
  // The moment this process started, by the same clock. One second of slack covers rounding in
  // either figure.
  const own = Date.now() - process.uptime() * 1000;
  assert.ok(machineStartedAt() < own + 1_000);
  assert.ok(machineStartedAt() > Date.parse("2020-01-01"));
});

test("many short runs at once keep their outputs apart", async () => {
  const count = onWindows ? 20 : 100; // Windows takes its time to start a process
  // All processes start without waiting for each other. Each prints and exits with its own number,
  // so output that strayed to another run shows up as a wrong pair. The numbers stay below 256, as
  // POSIX exit codes must.
  const runs = Array.from({ length: count }, async (_, n) => {
    const run = await runCapture(platform, script(`console.log("run ${n}"); process.exit(${n})`));
    return [run.code, ...run.lines];
  });
  assert.deepEqual(
    await Promise.all(runs),
    runs.map((_, n) => [n, `run ${n}`]),
  );
});

test("the PATH of the registry keeps its Vietnamese letters", { skip: !onWindows }, async () => {
  const scratch = "HKCU\\Software\\workbench-test";
  // Exchanges only the user's key for the scratch one and passes everything else on, so the real
  // PATH of the user is neither read here nor changed.
  const run: Run = (exe, args) =>
    capture(
      exe,
      args.map((arg) => (arg === USER_KEY ? scratch : arg)),
    );
  const reg = systemExe(process.env, "reg.exe");
  const value = "%SystemRoot%\\Tools;C:\\Công cụ\\bin";
  // `REG_EXPAND_SZ` stores `%SystemRoot%` unexpanded, so the expected text below, with the real
  // folder in it, proves the expansion as well as the letters.
  await capture(reg, ["add", scratch, "/v", "Path", "/t", "REG_EXPAND_SZ", "/d", value, "/f"]);
  try {
    const found = await readRegistryPath(process.env, run);
    const root = process.env.SystemRoot ?? process.env.windir;
    // Only the end is compared, because other entries may stand before the scratch value.
    assert.ok(found.endsWith(`${root}\\Tools;C:\\Công cụ\\bin`), found);
  } finally {
    await capture(reg, ["delete", scratch, "/f"]);
  }
});
