/*
 * Checks what `readEnv` makes of short texts: comments, quotes, escapes, values over several
 * lines, and how many problems it counts.
 */
import { expect, test } from "vitest";
import { readEnv } from "./env-text.ts";

test.each<[string, Readonly<Record<string, string>>, number]>([
  [
    "A=1\r\n\n# nhắc\n  export B = hai từ # nhắc\nC=a#b\nD=#",
    { A: "1", B: "hai từ", C: "a#b", D: "" },
    0,
  ],
  ['A="một\nhai \\"x\\" \\n \\d" # nhắc\nB=2', { A: 'một\nhai "x" \n \\d', B: "2" }, 0],
  ["A='C:\\new'\nB=`\"'`\nC=\"\"", { A: "C:\\new", B: "\"'", C: "" }, 0],
  ["A 1\n1A=2\nB=3", { B: "3" }, 2],
  ['A="x" y\nB=2', { B: "2" }, 1],
  ['A="x\nB=2', {}, 1],
  ["A=1\nA=1\nB=1\nB=2", { A: "1", B: "2" }, 1],
])("the variables of %j", (text, values, problems) => {
  const read = readEnv(text);
  // Compared as a plain object, so the order of the names is not checked here.
  expect([Object.fromEntries(read.values), read.problems]).toEqual([values, problems]);
});
