/*
 * Builds small zip directories in memory and compares the verdict of `checkZip` with null, "big"
 * or "damaged". The builder joins optional leading bytes, the directory entries, the end record
 * and a comment, with offsets and sizes that agree unless a case bends them. The count and size
 * limits are tried exactly at the limit and one step past it.
 */
import { expect, test } from "vitest";
import { checkZip } from "./zip-directory.ts";

interface Shape {
  readonly entries?: number;
  readonly unpacked?: number;
  /**
   * The count written in the end record, which may differ from the entries really there.
   */
  readonly counted?: number;
  readonly before?: Buffer;
  readonly comment?: Buffer;
}

/** A zip file's directory and end record; the packed files themselves are never looked at. */
function zip({ entries = 1, unpacked = 10, counted = entries, before, comment }: Shape): Buffer {
  const entry = Buffer.alloc(46);
  entry.writeUInt32LE(0x02014b50, 0);
  entry.writeUInt32LE(unpacked, 24);
  // Identical entries make the sum easy to set: two of 100 MiB reach the limit of 200 MiB exactly.
  const directory = Buffer.concat(Array<Buffer>(entries).fill(entry));
  const start = before ?? Buffer.alloc(0);
  const end = Buffer.alloc(22);
  end.writeUInt32LE(0x06054b50, 0);
  // Both counts get the same number, so a wrong one gets past their comparison and is judged
  // against the entries themselves.
  end.writeUInt16LE(counted, 8);
  end.writeUInt16LE(counted, 10);
  end.writeUInt32LE(directory.length, 12);
  end.writeUInt32LE(start.length, 16);
  end.writeUInt16LE(comment?.length ?? 0, 20);
  return Buffer.concat([start, directory, end, comment ?? Buffer.alloc(0)]);
}

const MIB = 1024 * 1024;

test.each([
  ["an ordinary document", zip({ before: Buffer.from("PK"), comment: Buffer.from("chào") }), null],
  ["as many files as there may be", zip({ entries: 10_000 }), null],
  ["one file more", zip({ entries: 10_001 }), "big"],
  ["as much inside as there may be", zip({ entries: 2, unpacked: 100 * MIB }), null],
  ["one byte more for each", zip({ entries: 2, unpacked: 100 * MIB + 1 }), "big"],
  ["a second end in the comment", zip({ comment: zip({}).subarray(-22) }), "big"],
  ["half an end in the comment", zip({ comment: zip({}).subarray(-22, -10) }), "damaged"],
  ["fewer files than it counts", zip({ counted: 2 }), "big"],
  ["more files than it counts", zip({ entries: 2, counted: 1 }), "damaged"],
  ["nothing", zip({ entries: 0 }), "damaged"],
  ["cut off", zip({}).subarray(0, -1), "damaged"],
  ["empty", Buffer.alloc(0), "damaged"],
])("a packed document: %s", (_name, file, expected) => {
  expect(checkZip(file)).toBe(expected);
});
