/**
 * Reading 50 MB of a tool's output, as run events, beside `JSON.parse` of the same lines. A run's output is
 * read on the one thread that serves every page: it should cost little more than the parsing it needs,
 * and no more memory at its end than at its start.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import * as claude from "@app/core/parsers/claude";
import * as codex from "@app/core/parsers/codex";

const BYTES = 50 * 1024 * 1024;
const RECORDED = join("packages", "core", "src", "parsers", "recorded");

setFlagsFromString("--expose_gc");
const collectGarbage = runInNewContext("gc") as () => void;
const heapMb = (): number => {
  collectGarbage();
  return process.memoryUsage().heapUsed / 1024 / 1024;
};

/** A recorded run without its end, after which nothing would be read any more. */
const recorded = (run: string): readonly string[] =>
  readFileSync(join(RECORDED, `${run}.jsonl`), "utf8")
    .split("\n")
    .filter((line) => line !== "" && !/"type":"(?:result|turn\.completed)"/.test(line));

/** What a tool reads and writes fills most of its output. */
const withContent = (line: string, at: number): string =>
  line.replace('"hello\\n"', JSON.stringify(`Dòng ${at}: xin chào, "shop"\n`.repeat(400)));

for (const [name, run, { createParser }] of [
  ["claude", "claude-manual-allowed", claude],
  ["codex", "codex-edit", codex],
] as const) {
  const parser = createParser({ structuredOutput: false, cwd: "/home/user/project" });
  const lines = recorded(run);
  let bytes = 0;
  let events = 0;
  let parsing = 0;
  let reading = 0;
  let before = 0;
  for (let round = 0; bytes < BYTES; round++) {
    // Every message has an id of its own.
    const part = lines.map((line) =>
      withContent(line, round).replace(/"(msg|toolu)_(\d+)"/g, `"$1_${round}_$2"`),
    );
    bytes += part.reduce((sum, line) => sum + Buffer.byteLength(line) + 1, 0);
    const begun = performance.now();
    for (const line of part) JSON.parse(line);
    const parsed = performance.now();
    for (const line of part) events += parser.push(line).length;
    parsing += parsed - begun;
    reading += performance.now() - parsed;
    if (round === 100) before = heapMb();
  }
  const grown = heapMb() - before;
  console.log(
    `parsers: ${name}'s output takes ${(reading / parsing).toFixed(2)} of parsing its lines ` +
      `(${reading.toFixed(0)} beside ${parsing.toFixed(0)} ms for 50 MB, ${events} events; goal at most 1.5), ` +
      `and ${grown.toFixed(1)} MB more memory at the end`,
  );
}
