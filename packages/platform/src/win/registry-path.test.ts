/*
 * Runs the registry reader against a fake `reg export` that writes real files, so decoding, joined
 * lines and expanded variables are all exercised. The helpers build the text of an export, with
 * the value either as plain text or as UTF-16 bytes.
 */
import { writeFile } from "node:fs/promises";
import { expect, test } from "vitest";
import type { Run } from "./capture.ts";
import { MACHINE_KEY, readRegistryPath, USER_KEY } from "./registry-path.ts";

const env = { SystemRoot: "C:\\Windows" };

/** What `reg export` writes: long binary values go over several lines. */
function exported(key: string, value: string): string {
  return `Windows Registry Editor Version 5.00\r\n\r\n[${key}]\r\n"PATHEXT"=".COM"\r\n${value}\r\n\r\n`;
}

function expandable(text: string): string {
  // The closing NUL is part of the stored bytes; the reader cuts the text there.
  const bytes = [...Buffer.from(`${text}\0`, "utf16le")].map((b) =>
    b.toString(16).padStart(2, "0"),
  );
  // A backslash, a line break and an indent follow every 21st byte, which the reader must join
  // again before it decodes.
  return `"Path"=hex(2):${bytes.join(",").replace(/(.{60},)/g, "$1\\\r\n  ")}`;
}

const registry =
  (keys: Readonly<Record<string, string>>): Run =>
  async (_, [, key = "", file = ""]) => {
    // The arguments arrive as "export", key, file, "/y"; a key that is not in the record answers 1
    // and writes no file.
    const text = keys[key];
    if (text === undefined) return { code: 1, output: Buffer.alloc(0) };
    await writeFile(file, `\ufeff${text}`, "utf16le");
    return { code: 0, output: Buffer.alloc(0) };
  };

/**
 * The lower-case %systemroot% must find SystemRoot, while the unset %NHÀ% must stay as written.
 */
const machine = exported(MACHINE_KEY, expandable("%systemroot%\\system32;%NHÀ%\\bin;C:\\Công cụ"));
const user = exported(USER_KEY, '"Path"="C:\\\\Dữ liệu\\\\"');

test.each([
  ["both keys", { [MACHINE_KEY]: machine, [USER_KEY]: user }, "C:\\Windows\\system32;%NHÀ%\\bin;C:\\Công cụ;C:\\Dữ liệu\\"], // prettier-ignore
  ["the user's key alone", { [USER_KEY]: user, [MACHINE_KEY]: exported(MACHINE_KEY, "") }, "C:\\Dữ liệu\\"], // prettier-ignore
])("the PATH of a new program: %s", async (_, keys, found) => {
  expect(await readRegistryPath(env, registry(keys))).toBe(found);
});

test("a registry that cannot be read is told", async () => {
  await expect(readRegistryPath(env, registry({}))).rejects.toThrow("registry_path_unreadable");
  // Without a system root the path of reg.exe cannot be built, so this fails before any key is
  // read.
  await expect(readRegistryPath({}, registry({}))).rejects.toThrow("system_root_missing");
});
