/*
 * Checks how a row's path pattern is matched against a real file path: the part under the star
 * becomes the key, a fixed path gives null, and a path that does not fit throws.
 */
import { expect, test } from "vitest";
import { pathKeyOf } from "./registry.ts";

// Both kinds of slash work, and "." and ".." are resolved first. Only the last ".state.json" is
// cut off, so a run id may contain that text itself.
test.each([
  ["P1", "C:\\Users\\An\\AppData\\Local\\App\\settings.json", null],
  ["P4", "C:/data/chats/p-1/t1a2.jsonl", "t1a2"],
  ["P4", "C:\\data\\logs\\..\\.\\chats\\p-1\\t1.jsonl", "t1"],
  ["P6", "/work/shop/.team/runs/run-7.state.json", "run-7"],
  ["P6", "/work/shop/.team/runs/a.state.json.state.json", "a.state.json"],
  ["P24", "\\\\server\\share\\company\\stages\\3.json", "3"],
])("%s %s has the key %s", (row, file, key) => {
  expect(pathKeyOf(row, file)).toEqual({ key });
});

// Among the refused paths are one folder too many, one too few, an empty key and a ".." that
// climbs above the root.
test.each([
  ["P3", "C:/data/Tasks.json"],
  ["P4", "C:/data/chats/p-1/x/t1.jsonl"],
  ["P4", "chats/t1.jsonl"],
  ["P4", "C:/data/chats/p-1/.jsonl"],
  ["P1", "C:/data/../../settings.json"],
  ["P1", "//server/share/../settings.json"],
  ["P1", "C:/data./settings.json"],
  ["P4", "C:/data/chats/p-1/t1:stream.jsonl"],
])("%s does not lie at %s", (row, file) => {
  expect(() => pathKeyOf(row, file)).toThrow(`persisted ${row}: unreadable/shape`);
});
