/*
 * Checks which folders may serve as a workspace or as a project's root, and where the
 * application's own folders lie. One fixed environment and a fake disk with two junctions serve
 * almost all cases, so the answers do not depend on the machine that runs the tests.
 */
import { describe, expect, test } from "vitest";
import { fakeDisk } from "../files.fake.ts";
import { createWinPaths } from "./folders.ts";

const brand = { appId: "vn.example.bench", productName: "Bàn Work 2" };
const home = "C:\\Users\\An";
/**
 * TMP is relative on purpose: such a value names no folder and has to drop out without disturbing
 * the rule for Temp.
 */
const env = {
  SystemRoot: "C:\\Windows",
  SystemDrive: "C:",
  ProgramFiles: "C:\\Program Files",
  ProgramData: "C:\\ProgramData",
  USERPROFILE: home,
  LOCALAPPDATA: `${home}\\AppData\\Local`,
  APPDATA: `${home}\\AppData\\Roaming`,
  OneDrive: "D:\\Mây",
  Temp: `${home}\\AppData\\Local\\Temp`,
  TMP: "relative",
};
const disk = fakeDisk(
  [
    `${home}\\Desktop\\x.txt`,
    `${home}\\AppData\\Local\\Temp\\x.txt`,
    "C:\\Windows\\x.txt",
    "D:\\x.txt",
  ],
  { "D:\\lối tắt": `${home}\\AppData\\Local\\Temp`, "D:\\bàn": `${home}\\Desktop` },
);
const paths = createWinPaths(brand, env, disk);

test("folders lie where Windows keeps an application's data, the workspace on the system drive", () => {
  expect(paths.profilesDir()).toBe(`${env.LOCALAPPDATA}\\vn.example.bench\\profiles`);
  // The letter à and the spaces of the product name are dropped, which leaves a plain ASCII folder
  // name.
  expect(paths.defaultWorkspace()).toBe("C:\\BnWork2");
  // An empty variable counts as missing; otherwise the path would become relative.
  expect(() => createWinPaths(brand, { LOCALAPPDATA: "" }).appDataDir()).toThrow(
    "env_missing:LOCALAPPDATA",
  );
});

describe("a folder for projects", () => {
  // The third column names the strictest use that is allowed. A climb stops at the root of its
  // drive: D:\Shop\..\..\..\Windows is D:\Windows, an ordinary folder, while
  // C:\Shop\..\Windows\Temp ends in the real system folder.
  test.each([
    ["a drive's root holds projects but is none", "D:\\", "workspace"],
    ["a network share's root too", "\\\\máy\\chung", "workspace"],
    ["a folder on another drive", "D:\\Shop", "both"],
    ["the home folder", home, "workspace"],
    ["a folder that contains it", "C:\\Users", "workspace"],
    ["a neighbour whose name begins the same", "C:\\Users\\Anh", "both"],
    ["the desktop, in another case and with a separator", "c:\\users\\AN\\DESKTOP\\", "workspace"],
    ["the desktop through a junction", "D:\\bàn", "workspace"],
    ["a folder inside the documents", `${home}\\Documents\\Shop`, "both"],
    ["a synchronised collection", "D:\\Mây\\Pictures", "workspace"],
    ["a tool's own folder below home", `${home}\\.config\\shop`, "workspace"],
    ["a hidden folder further down", `${home}\\work\\.shop`, "both"],
    ["a program's folder", "C:\\Program Files\\Shop", "workspace"],
    ["the system's own data", `${env.LOCALAPPDATA}\\vn.example.bench\\x`, "workspace"],
    ["a climb into Windows", "D:\\Shop\\..\\..\\..\\Windows", "both"],
    ["a climb into Windows on its drive", "C:\\Shop\\..\\Windows\\Temp", "workspace"],
    ["the temporary folder", `${env.Temp}\\shop`, "none"],
    ["the temporary folder through a junction, not made yet", "D:\\lối tắt\\mới\\shop", "none"],
    ["relative to the current drive", "\\Shop", "none"],
    ["relative to a drive's folder", "C:Shop", "none"],
    ["relative", "Shop", "none"],
  ])("%s: %s is safe for %s", (_, folder, safe) => {
    const found = [paths.isSafeWorkspace(folder), paths.isSafeProjectRoot(folder)];
    // "workspace" stands for [true, false], "both" for [true, true] and "none" for [false, false];
    // a project root that is no workspace cannot occur.
    expect(found).toEqual([safe !== "none", safe === "both"]);
  });

  test("rules without their variable are skipped", () => {
    const bare = createWinPaths(brand, {}, disk);
    // Without USERPROFILE nothing tells that this is a desktop. The rule for roots needs no
    // variable and still holds.
    expect(bare.isSafeProjectRoot(`${home}\\Desktop`)).toBe(true);
    expect(bare.isSafeProjectRoot("C:\\")).toBe(false);
  });
});
