/*
 * Checks which executable the Windows lookups choose when several are on the disk. The disk is a
 * fake built from a list of files and, for Python, a map of links, so the results depend only on
 * the environment and the files that each case names. The table covers native programs one tool at
 * a time; the last test covers the whole list of Python candidates and its order.
 */
import { describe, expect, test } from "vitest";
import { fakeDisk } from "../files.fake.ts";
import type { ToolId } from "../port.ts";
import { resolveWinCli } from "./cli-lookup.ts";
import { pythonCandidates } from "./python-lookup.ts";

/**
 * The PATH mixes a quoted entry with a space behind it, an empty one, a relative one, one without
 * a drive and one with forward slashes. Only C:\git\cmd and C:\npm2 can serve.
 */
const env = {
  Path: String.raw`"C:\git\cmd" ;;relative;\drive;C:/npm2/`,
  USERPROFILE: "C:\\Users\\An",
  LOCALAPPDATA: "C:\\Users\\An\\AppData\\Local",
  APPDATA: "C:\\Users\\An\\AppData\\Roaming",
  ProgramFiles: "C:\\Program Files",
};
const npm = "C:\\Users\\An\\AppData\\Roaming\\npm";
const pack = "node_modules\\@openai\\codex";
/**
 * The platform package can lie inside the main package's own node_modules; in the shim case both
 * places hold a build and this one is expected.
 */
const nested = `${pack}\\node_modules\\@openai\\codex-win32-x64`;
const native = "vendor\\x86_64-pc-windows-msvc\\bin\\codex.exe";

describe("a tool's native program", () => {
  test.each<[string, ToolId, string[], string | null]>([
    [
      "the user's own install comes before PATH",
      "claude",
      ["C:\\git\\cmd\\claude.exe", "C:\\Users\\An\\.local\\bin\\claude.exe"],
      "C:\\Users\\An\\.local\\bin\\claude.exe",
    ],
    [
      "PATH comes before the program folder",
      "git",
      ["C:\\Program Files\\Git\\cmd\\git.exe", "C:\\git\\cmd\\git.exe"],
      "C:\\git\\cmd\\git.exe",
    ],
    [
      "the program folder serves while PATH is old",
      "node",
      ["C:\\Program Files\\nodejs\\node.exe", "C:\\git\\cmd\\node.cmd"],
      "C:\\Program Files\\nodejs\\node.exe",
    ],
    ["entries of PATH that depend on the current folder are skipped", "agy", ["C:\\drive\\agy.exe"], null], // prettier-ignore
    [
      "behind a shim lies the package's native build",
      "codex",
      [`${npm}\\codex.cmd`, `${npm}\\${pack}\\${native}`, `${npm}\\${nested}\\${native}`],
      `${npm}\\${nested}\\${native}`,
    ],
    [
      "a folder of PATH may hold the package",
      "codex",
      ["C:\\npm2\\codex.ps1", `C:\\npm2\\${pack}\\${native}`, "C:\\git\\cmd\\codex.exe"],
      `C:\\npm2\\${pack}\\${native}`,
    ],
    ["a shim alone is no program", "codex", [`${npm}\\codex.cmd`], null],
  ])("%s", (_, id, files, found) => {
    // The order of the files in a row carries no preference: in the first two rows the expected
    // file is listed last.
    expect(resolveWinCli(id, env, fakeDisk(files))).toBe(found);
  });
});

test("Python is found once per real program, and never as the Store's alias", () => {
  const apps = "C:\\Users\\An\\AppData\\Local\\Microsoft\\WindowsApps";
  const launcher = "C:\\Users\\An\\AppData\\Local\\Programs\\Python\\Launcher\\py.exe";
  // The second argument maps links to their targets: C:\Link leads to an ordinary install,
  // C:\Store into the Store's folder.
  const disk = fakeDisk(
    [
      `${apps}\\python.exe`,
      "C:\\Python\\python.exe",
      "C:\\Python\\py.exe",
      "C:\\Program Files\\WindowsApps\\Python\\python3.exe",
      launcher,
    ],
    { "C:\\Link": "C:\\Python", "C:\\Store": "C:\\Program Files\\WindowsApps\\Python" },
  );
  const Path = [apps, "C:\\Store", "C:\\Link", "C:\\Python", "C:\\PYTHON"].join(";");
  // C:\Link precedes C:\Python on PATH, so its spelling is kept, and the later folders lead to the
  // same real files. Both alias folders drop out, one by its own path and one through its link.
  expect(pythonCandidates({ ...env, Path }, disk)).toEqual([
    { exe: "C:\\Link\\python.exe", args: [] },
    { exe: "C:\\Link\\py.exe", args: ["-3"] },
    { exe: launcher, args: ["-3"] },
  ]);
  // Without PATH and LOCALAPPDATA there is no folder to search, even though the disk holds Python.
  expect(pythonCandidates({}, disk)).toEqual([]);
});
