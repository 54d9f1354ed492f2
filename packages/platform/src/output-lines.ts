import { StringDecoder } from "node:string_decoder";
import type { Readable } from "node:stream";

/** Cuts a stream into lines from the moment of the call, so that nothing is lost before the reader comes. */
export function lineIterator(stream: Readable | null): AsyncIterable<string> {
  const decoder = new StringDecoder("utf8");
  let queue: string[] = [];
  let pending = "";
  let ended = stream === null;
  let unread = false;
  let wake = (): void => {};

  const push = (line: string): void => {
    if (!unread) queue.push(line.endsWith("\r") ? line.slice(0, -1) : line);
  };
  const take = (text: string): void => {
    const pieces = text.split("\n");
    // Only new text is searched: a line of many megabytes costs its length once.
    for (const piece of pieces.slice(0, -1)) {
      push(pending + piece);
      pending = "";
    }
    pending += pieces.at(-1) ?? "";
  };
  const end = (): void => {
    if (ended) return;
    ended = true;
    take(decoder.end());
    if (pending !== "") push(pending);
    wake();
  };
  stream?.on("data", (chunk: Buffer) => {
    if (ended) return;
    take(decoder.write(chunk));
    wake();
  });
  stream?.once("end", end).once("close", end).on("error", end);

  async function* lines(): AsyncGenerator<string, void, undefined> {
    try {
      for (;;) {
        const batch = queue;
        queue = [];
        for (const line of batch) yield line;
        if (queue.length > 0) continue;
        if (ended) return;
        await new Promise<void>((resolve) => (wake = resolve));
      }
    } finally {
      unread = true; // a reader that left early must not leave a growing heap of lines behind
      queue = [];
    }
  }
  return lines();
}
