import { renameSync, writeFileSync } from "node:fs";

/** Writes a file that another process waits for or reads meanwhile: it finds all of it or nothing. */
export function writeWhole(file, text) {
  const half = `${file}.${process.pid}`;
  writeFileSync(half, text);
  renameSync(half, file);
}
