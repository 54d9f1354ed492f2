/*
 * Checks the PowerShell texts that a console window is started with, and the answers to cancelling
 * it. The script and its launcher are only built and decoded here, and the cancel tests put a fake
 * in place of the system's programs, so no process starts.
 */
import { expect, test } from "vitest";
import type { Run } from "./capture.ts";
import { cancelConsoleTree, consoleLaunch, consoleScript } from "./console.ts";

const request = {
  exe: "C:\\Tools\\winget.exe",
  args: ["install", "it's", "a’b", "$x;`"],
  cwd: "C:\\Users\\An's",
  doneLine: "Xong",
  failedLine: "Lỗi {code} ({code})",
};

test("texts reach the console's script quoted, and the exit code takes the first place only", () => {
  const lines = consoleScript(request).split("\n");
  expect(lines).toHaveLength(6);
  // PowerShell takes the curly apostrophe for a quote too, so it is doubled like the straight one;
  // $, ; and the backtick mean nothing between single quotes.
  expect(lines[2]).toContain("& 'C:\\Tools\\winget.exe' 'install' 'it''s' 'a’’b' '$x;`';");
  expect(lines[3]).toContain("Write-Host ('Lỗi ' + $code + ' ({code})')");
  expect(consoleScript({ ...request, failedLine: "Lỗi" })).toContain("Write-Host 'Lỗi'");
});

test("the hidden launcher hands the script over encoded, in the folder asked for", () => {
  const decode = (text: string): string => Buffer.from(text, "base64").toString("utf16le");
  const outer = decode(consoleLaunch("C:\\ps.exe", request).at(-1) ?? "");
  expect(outer).toContain("-WorkingDirectory 'C:\\Users\\An''s' -Wait -PassThru");
  // The script is encoded twice, once for itself and once inside the launcher's command, so it
  // takes two decodings to get back.
  const inner = /'-EncodedCommand','([^']+)'/.exec(outer)?.[1] ?? "";
  expect(decode(inner)).toBe(consoleScript(request));
});

test.each([
  ["its launcher still runs", '"powershell.exe","42"', 0, "killed"],
  ["its id belongs to somebody else", '"Code.exe","42"', 0, "gone"],
  ["Windows refuses to end it", '"powershell.exe","42"', 1, "partly"],
])("cancelling a console when %s", async (_, listed, taskkill, answer) => {
  // Whatever is not taskkill gets the process listing as its answer.
  const run: Run = async (exe) =>
    exe.endsWith("taskkill.exe")
      ? { code: taskkill, output: Buffer.alloc(0) }
      : { code: 0, output: Buffer.from(listed) };
  expect(await cancelConsoleTree(42, { SystemRoot: "C:\\Windows" }, run)).toBe(answer);
});
