/*
 * Checks the path rules through lists of spellings. Filtering leaves just the entries that were
 * judged wrongly, so a failing test shows them.
 */
import { expect, test } from "vitest";
import { insideRelative, isEnvFile } from "./project-paths.ts";

test("a relative path stays inside whichever way its slashes lean", () => {
  const inside = ["a/b.txt", "a\\b.txt", "a/..b", "."];
  // "a\..\x" would resolve inside, yet a ".." segment is refused wherever it leads; "..b" above is
  // an ordinary name.
  const outside = ["", "/etc/x", "\\x", "C:/x.txt", "a.txt:stream", "a/../../x", "a\\..\\x", ".."];
  expect(inside.filter((path) => !insideRelative(path))).toEqual([]);
  expect(outside.filter(insideRelative)).toEqual([]);
});

test("every spelling that opens a file of secrets counts as one", () => {
  const secret = [".env", ".ENV", "a/.env.local", "a/.env.", ".env ", "a\\.env\\", ".env/."];
  const open = [
    ".env.example",
    ".Env.Sample",
    ".env.template",
    "foo.env",
    ".environment",
    "env",
    "",
  ];
  expect(secret.filter((path) => !isEnvFile(path))).toEqual([]);
  expect(open.filter(isEnvFile)).toEqual([]);
});
