/*
 * Checks that reloadPath finds a newly installed tool, and that a failed reload leaves the machine
 * as it was. A temporary folder plays the computer, and a replaced registry reader fails first and
 * succeeds the second time.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { appPorts } from "@app/platform/platform";
import { createMachine } from "./machine.ts";

// Needs an executable without a file extension, marked by its mode bits, which Windows doesn't go
// by.
test.skipIf(process.platform === "win32")(
  "a tool that was installed since the start is found once the path is read anew",
  async () => {
    const folder = mkdtempSync(path.join(tmpdir(), "path-"));
    onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
    mkdirSync(path.join(folder, "new"));
    const tool = path.join(folder, "new", "codex");
    writeFileSync(tool, "#!/bin/sh\n");
    chmodSync(tool, 0o755);

    // Taken in order, one per reload; a third reload would find no answer.
    const answers = [
      () => Promise.reject(new Error("no registry")),
      async () => path.dirname(tool),
    ];
    const { platform, env, reloadPath } = createMachine({
      brand: { appId: "vn.bench", productName: "Work Bench" },
      env: { HOME: folder, Path: folder },
      wrapPlatform: (real) => real,
      ports: { ...appPorts(), readRegistryPath: () => answers.shift()!() },
    });
    await expect(reloadPath()).rejects.toThrow("no registry");
    // The rejection comes before env is assigned or the platform rebuilt, so both are unchanged.
    expect([platform.resolveCli("codex"), env()]).toEqual([null, { HOME: folder, Path: folder }]);
    await reloadPath();
    expect(platform.resolveCli("codex")).toBe(tool);
    // "Path" is gone and not kept beside "PATH", as names are compared in upper case.
    expect(env()).toEqual({ HOME: folder, PATH: path.dirname(tool) });
  },
);
