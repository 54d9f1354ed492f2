/** Why a packed document is not unpacked: broken, or larger inside than a document ever is. */
export type ZipFault = "damaged" | "big";

const END = 0x06054b50;
const END_SIZE = 22;
const END64_LOCATOR = 0x07064b50;
const ENTRY = 0x02014b50;
const ENTRY_SIZE = 46;
const MAX_16 = 0xffff;
const MAX_32 = 0xffffffff;
/** The longest entry there can be: its own fields, its name, its extra fields and its comment. */
const ENTRY_MAX = 65_851;
const ENTRIES_MAX = 10_000;
const UNPACKED_MAX = 200 * 1024 * 1024;

/**
 * Judges the directory of a zip file before anybody unpacks it. Programs differ in which directory
 * they believe where a file holds two, so only a file that leaves no doubt passes.
 */
export function checkZip(file: Buffer): ZipFault | null {
  const tail = Math.max(0, file.length - END_SIZE - MAX_16);
  const signatures: number[] = [];
  for (let at = tail; at + 4 <= file.length; at++)
    if (file.readUInt32LE(at) === END) signatures.push(at);
  const ends = signatures.filter(
    (at) =>
      at + END_SIZE <= file.length && at + END_SIZE + file.readUInt16LE(at + 20) === file.length,
  );
  const [end] = ends;
  if (end === undefined) return "damaged";
  if (ends.length > 1) return "big";
  if (signatures.at(-1) !== end) return "damaged";
  if (end >= 20 && file.readUInt32LE(end - 20) === END64_LOCATOR) return "big";

  const [disk, directoryDisk, onDisk, total] = [4, 6, 8, 10].map((at) =>
    file.readUInt16LE(end + at),
  );
  const size = file.readUInt32LE(end + 12);
  const start = file.readUInt32LE(end + 16);
  if ([disk, directoryDisk, onDisk].includes(MAX_16)) return "big";
  if (disk !== 0 || directoryDisk !== 0 || onDisk !== total || total === 0) return "damaged";
  if (total! > ENTRIES_MAX || size === MAX_32 || start === MAX_32) return "big";
  if (start + size !== end || size > ENTRY_MAX * total!) return "big";
  return entriesFault(file.subarray(start, end), total!);
}

function entriesFault(directory: Buffer, total: number): ZipFault | null {
  let at = 0;
  let unpacked = 0;
  for (let entry = 0; entry < total; entry++) {
    if (directory.length - at < ENTRY_SIZE || directory.readUInt32LE(at) !== ENTRY) return "big";
    const wide = [20, 24, 42].map((field) => directory.readUInt32LE(at + field));
    if (wide.includes(MAX_32) || directory.readUInt16LE(at + 34) === MAX_16) return "big";
    unpacked += wide[1]!;
    const texts = [28, 30, 32].map((field) => directory.readUInt16LE(at + field));
    at += texts.reduce((sum, length) => sum + length, ENTRY_SIZE);
  }
  if (at !== directory.length) return "damaged";
  return unpacked > UNPACKED_MAX ? "big" : null;
}
