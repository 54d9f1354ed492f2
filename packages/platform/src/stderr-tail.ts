import type { Readable } from "node:stream";

export const STDERR_CAP_BYTES = 65_536;

/** The last bytes that fit, without the rest of a character that was cut in two. */
function utf8Tail(bytes: Buffer, cap = STDERR_CAP_BYTES): Buffer {
  if (bytes.length <= cap) return bytes;
  let start = bytes.length - cap;
  for (let cut = 0; cut < 3 && (bytes[start] ?? 0) >> 6 === 0b10; cut++) start++;
  return bytes.subarray(start);
}

/** Keeps the tail of an error stream and answers it as text at any moment. */
export function createStderrTail(stream: Readable | null): () => string {
  let chunks: Buffer[] = [];
  let size = 0;
  stream?.on("error", () => {}); // a broken pipe ends the text, nothing else
  stream?.on("data", (chunk: Buffer) => {
    chunks.push(chunk);
    size += chunk.length;
    if (size <= 2 * STDERR_CAP_BYTES) return;
    // A copy: a view would keep the joined bytes alive.
    const tail = Buffer.from(utf8Tail(Buffer.concat(chunks)));
    chunks = [tail];
    size = tail.length;
  });
  return () => utf8Tail(Buffer.concat(chunks)).toString("utf8");
}
