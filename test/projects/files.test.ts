/*
 * Runs the files service over a real temporary folder: listing, reading for preview, and opening
 * with an outside program. beforeEach makes a fresh root, the test fills it, and the list and read
 * helpers build a new service for every call, so no result can lean on an earlier request.
 * Refusals are told apart by the last part of their message key.
 */
import { mkdirSync, realpathSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { createFiles } from "@app/main/services/files/files";
import type { FilesDeps } from "@app/main/services/files/files";
import { put, scratchFolder, silentLog } from "./git-folder.ts";

const MIB = 1024 * 1024;
const projectId = "p";
let root: string;
beforeEach(() => void (root = scratchFolder()));

const filesWith = (more: Partial<FilesDeps> = {}) =>
  createFiles({
    projects: {
      get: async (id) => (id === projectId ? { id, title: "", path: root, createdAt: "-" } : null),
    },
    log: silentLog,
    // Fails by default, so a test that expects a file to open must pass its own openPath. The last
    // test uses this default to see a failed launch become the "open" refusal.
    openPath: () => Promise.reject(new Error("no program")),
    viewer: { handles: () => true, close: () => 0, show: async () => "ok" },
    ...more,
  });
const list = (path = "") => filesWith().list({ projectId, path });
const read = (path: string, more?: Partial<FilesDeps>) => filesWith(more).read({ projectId, path });
const refused = (why: string) => expect.objectContaining({ key: `ui.files.error.${why}` });

test("a folder shows what the user may open, folders first", async () => {
  const outside = scratchFolder();
  put(outside, { "secret.txt": "" });
  put(root, { "b.txt": "12", "A.txt": "", "z/a.md": "", ".env": "", "node_modules/a.js": "" });
  symlinkSync(join(root, "z"), join(root, "lối tắt"), "junction");
  symlinkSync(outside, join(root, "ra ngoài"), "junction");
  symlinkSync(join(root, "node_modules"), join(root, "gói"), "junction");
  // The link has a harmless name but leads to a hidden file. It has to be judged by its target, so
  // it is missing from the list below and read refuses it too.
  symlinkSync(join(root, ".env"), join(root, "env.txt"));
  expect(await list()).toEqual({
    entries: [
      { name: "lối tắt", kind: "dir" },
      { name: "z", kind: "dir" },
      { name: "A.txt", kind: "file", size: 0 },
      { name: "b.txt", kind: "file", size: 2 },
    ],
    cut: false,
  });
  expect((await list("lối tắt")).entries).toEqual([{ name: "a.md", kind: "file", size: 0 }]);

  // Folders that exist but are hidden, loose spellings of shown ones, and names Windows treats
  // specially get the same "gone", so the answer does not tell which of them exist.
  const hidden = ["ra ngoài", "gói", "..", ".", "z/", "z//a.md", "node_modules", "aux.txt", "a~1"];
  for (const path of hidden) await expect(list(path)).rejects.toEqual(refused("gone"));
  for (const path of ["env.txt", "lối tắt/../.env", ".env", "z"])
    await expect(read(path)).rejects.toEqual(refused("gone"));
  // Absolute, drive and backslash paths are malformed requests, not missing folders, hence another
  // code.
  for (const path of ["/etc", "C:x", "\\x"])
    await expect(list(path)).rejects.toMatchObject({ code: "invalid_request" });
  const other = filesWith().list({ projectId: "khác", path: "" });
  await expect(other).rejects.toEqual(refused("gone"));
});

test("a crowded folder is cut after it is sorted", async () => {
  mkdirSync(join(root, "z"));
  // With z this makes 2,001 entries, one more than is returned. Cutting before sorting could drop
  // z, or leave it somewhere other than first.
  for (let n = 0; n < 2_000; n++) writeFileSync(join(root, `${n}.txt`), "");
  const { entries, cut } = await list();
  expect([entries.length, entries[0]?.name, cut]).toEqual([2_000, "z", true]);
});

test("a text is read up to its first mebibyte, with no character cut through", async () => {
  // The last letter of a.md takes several bytes in UTF-8 and starts at the final byte of the
  // mebibyte, so the limit falls inside it. It must go as a whole, leaving MIB - 1 characters.
  // b.txt fills the limit exactly and is not truncated.
  put(root, { "a.md": `${"a".repeat(MIB - 1)}ệ`, "b.txt": "b".repeat(MIB) });
  const text = "a".repeat(MIB - 1);
  expect(await read("a.md")).toEqual({ kind: "markdown", text, truncated: true });
  expect(await read("b.txt")).toMatchObject({ truncated: false });
  put(root, { "a.svg": "<svg/>", "b.png": "x".repeat(10 * MIB + 1), "a.exe": "" });
  const dataUrl = `data:image/svg+xml;base64,${btoa("<svg/>")}`;
  expect(await read("a.svg")).toEqual({ kind: "image", dataUrl });
  await expect(read("b.png")).rejects.toEqual(refused("big"));
  await expect(read("a.exe")).rejects.toEqual(refused("noPreview"));
});

test("a document goes to the viewer only when it is what its name says", async () => {
  // b.pdf lacks the PDF signature. c.docx has the two letters a zip archive starts with and
  // nothing after them, so a matching start alone is not enough.
  put(root, { "a.pdf": "%PDF-1.7", "b.pdf": "<html>", "c.docx": "PK" });
  const shown: unknown[] = [];
  const viewer = {
    handles: () => true,
    close: () => 7,
    show: async (document: unknown) => (shown.push(document), "ok" as const),
  };
  expect(await read("a.pdf", { viewer })).toEqual({ kind: "viewer", ext: "pdf", size: 8 });
  for (const path of ["b.pdf", "c.docx"])
    await expect(read(path, { viewer })).rejects.toEqual(refused("damaged"));
  const content = realpathSync.native(join(root, "a.pdf"));
  // The viewer gets the real path of the file, and the generation is the number close returned, so
  // close has to run before show.
  expect(shown).toEqual([{ projectId, ext: "pdf", content, generation: 7 }]);
  const none = { ...viewer, handles: () => false };
  await expect(read("a.pdf", { viewer: none })).rejects.toEqual(refused("noPreview"));
});

test("a file is opened with its own program only when that can't run anything", async () => {
  put(root, { "a.html": "", "a.exe": "" });
  const opened: string[] = [];
  const files = filesWith({ openPath: async (path) => void opened.push(path) });
  expect(await files.openExternal({ projectId, path: "a.html" })).toEqual({ opened: true });
  const program = files.openExternal({ projectId, path: "a.exe" });
  await expect(program).rejects.toEqual(refused("open"));
  await expect(filesWith().openExternal({ projectId, path: "a.html" })).rejects.toEqual(
    refused("open"),
  );
  // Only the page was handed over: a.exe was refused without openPath being called.
  expect(opened).toEqual([realpathSync.native(join(root, "a.html"))]);
});
