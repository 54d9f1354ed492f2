/*
 * Feeds in-memory streams to the line iterator and to the error tail, and checks what comes out.
 * The line cases put chunk borders inside a line end or a character; the others go by size.
 */
import { PassThrough } from "node:stream";
import { expect, test } from "vitest";
import { lineIterator } from "./output-lines.ts";
import { createStderrTail, STDERR_CAP_BYTES } from "./stderr-tail.ts";

/**
 * The iterator exists before the first write, but reading starts after the end is requested, so
 * early output has to wait for the late reader.
 */
async function linesOf(...chunks: readonly (string | Buffer)[]): Promise<string[]> {
  const stream = new PassThrough();
  const lines = lineIterator(stream);
  for (const chunk of chunks) stream.write(chunk);
  stream.end();
  const all: string[] = [];
  for await (const line of lines) all.push(line);
  return all;
}

const viet = Buffer.from("ếch\n");

test.each([
  ["line ends of both systems, empty lines, a last line without one", ["a\r\nb\n\nc"], ["a", "b", "", "c"]], // prettier-ignore
  ["a line end closes the last line", ["a\n"], ["a"]],
  ["a line end cut in two", ["a\r", "\nb"], ["a", "b"]],
  ["a character cut in two", [viet.subarray(0, 1), viet.subarray(1)], ["ếch"]],
  ["no output", [], []],
])("lines: %s", async (_, chunks, lines) => {
  expect(await linesOf(...chunks)).toEqual(lines);
});

test("a very long line costs its length once", async () => {
  const piece = "x".repeat(10_000);
  const [line = ""] = await linesOf(...Array.from({ length: 5_000 }, () => piece), "\n");
  expect(line).toHaveLength(50_000_000);
});

test("the tail of the error output begins with a whole character", async () => {
  const stream = new PassThrough();
  const stderr = createStderrTail(stream);
  // 200,000 bytes of two-byte letters and one "x": an even cap then starts in the middle of a
  // letter, whose left-over byte is dropped, hence the cap less one.
  for (let n = 0; n < 200; n++) stream.write("đ".repeat(500)); // 1,000 bytes each
  stream.write("x");
  await new Promise((resolve) => stream.end(resolve).resume());
  const tail = stderr();
  expect(tail).toMatch(/^đ+x$/);
  expect(Buffer.byteLength(tail)).toBe(STDERR_CAP_BYTES - 1);
});
