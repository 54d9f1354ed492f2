import { expect, test } from "vitest";
import { projectFolderName } from "./folder-name.ts";

test.each<[string, readonly string[], string]>([
  ["Quán cà phê Đà Lạt!", [], "Quan-ca-phe-Da-Lat"],
  ["🍜 …", [], "du-an"],
  ["🍜", ["du-an", "du-an-2"], "du-an-3"],
  ["Con", [], "Con-2"], // "con" is a child; on Windows it is also a device
  ["Nụl", ["Nul-2"], "Nul-3"],
  ["Con trai", [], "Con-trai"],
  [`${"a".repeat(59)} b`, [], "a".repeat(59)],
])("the folder of %j beside %j is %s", (title, taken, name) => {
  expect(projectFolderName(title, (each) => taken.includes(each))).toBe(name);
});
