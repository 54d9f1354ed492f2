/*
 * Runs the POSIX port against a small home, program folder and temporary folder built on the real
 * disk. The tests share that tree and only read it; each asks for a new platform whose environment
 * points into it.
 */
import { chmodSync, mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs"; // prettier-ignore
import os from "node:os";
import path from "node:path";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { createPosixPlatform, posixAppPorts } from "./platform.ts";

const brand = { appId: "vn.example.bench", productName: "Work Bench" };
let root = "";

beforeAll(() => {
  // Resolved at once, so that a link on the way to the temporary folder does not blur the cases
  // that are about links.
  root = realpathSync(mkdtempSync(path.join(os.tmpdir(), "posix-")));
  for (const folder of ["an/Desktop", "an/.local/bin", "bin", "tmp"])
    mkdirSync(path.join(root, folder), { recursive: true });
  symlinkSync(path.join(root, "tmp"), path.join(root, "lối tắt"));
  // Each file stands for one outcome: "claude" is in both places, "codex" only in the user's own,
  // and "agy" lacks the right to run.
  for (const [file, mode] of [
    ["an/.local/bin/claude", 0o755],
    ["an/.local/bin/codex", 0o755],
    ["bin/claude", 0o755],
    ["bin/agy", 0o644],
    ["bin/python3", 0o755],
  ] as const) {
    writeFileSync(path.join(root, file), "#!/bin/sh\n");
    chmodSync(path.join(root, file), mode);
  }
  // Leads to the same real file, so the lookup must list Python once, under the name it tries
  // first.
  symlinkSync("python3", path.join(root, "bin/python"));
});
afterAll(() => rmSync(root, { recursive: true }));

/**
 * TMPDIR has to be named: the tree itself usually lies in the system's temporary folder, and by
 * the default "/tmp" its folders could all count as unsafe. The empty and relative entries of PATH
 * must be skipped.
 */
const platform = () =>
  createPosixPlatform({
    brand,
    env: { HOME: `${root}/an`, TMPDIR: `${root}/tmp`, PATH: `:relative:${root}/bin` },
  });

describe.skipIf(process.platform === "win32")("on Linux", () => {
  test("a program in PATH stands before the installed one; what may not run is no program", () => {
    const { resolveCli, pythonCandidates } = platform();
    expect(resolveCli("claude")).toBe(`${root}/bin/claude`);
    expect(resolveCli("codex")).toBe(`${root}/an/.local/bin/codex`);
    expect(resolveCli("agy")).toBe(null);
    expect(pythonCandidates()).toEqual([{ exe: `${root}/bin/python3`, args: [] }]);
  });

  // "/anh" guards against comparing bare prefixes with "/an". In the last case the folder is
  // missing, so its real form comes from the link above it and ends in "/tmp/mới".
  test.each([
    ["a folder beside home", "/shop", "both"],
    ["a folder in home", "/an/shop", "both"],
    ["a name that begins like home", "/anh", "both"],
    ["home", "/an", "workspace"],
    ["above home", "", "workspace"],
    ["the desktop", "/an/Desktop/", "workspace"],
    ["a tool's own folder", "/an/.config/shop", "workspace"],
    ["the temporary folder through a link, not made yet", "/lối tắt/mới", "none"],
  ])("%s is safe for %s", (_, folder, safe) => {
    const { isSafeProjectRoot, isSafeWorkspace } = platform().paths;
    const found = [isSafeWorkspace(root + folder), isSafeProjectRoot(root + folder)];
    expect(found).toEqual([safe !== "none", safe === "both"]);
  });

  test("the system's own folders hold no projects", () => {
    const { isSafeProjectRoot } = platform().paths;
    expect(["/", "/etc/shop", "shop"].map(isSafeProjectRoot)).toEqual([false, false, false]);
  });

  test("a process started when it says so itself", async () => {
    // Uptime gives an independent estimate of the start; ten seconds leave room for rounding and
    // for the runtime's own start.
    const started = await posixAppPorts.processStartedAt(process.pid, {});
    expect(Math.abs(started! - (Date.now() - process.uptime() * 1000))).toBeLessThan(10_000);
  });

  test("scheduled tasks are refused with the scheduler's own error", async () => {
    const refused = posixAppPorts.createTaskPort({}).query("\\x");
    await expect(refused).rejects.toMatchObject({ name: "TaskError", code: "task_failed" });
  });
});
