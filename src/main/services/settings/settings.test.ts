/*
 * Tests the settings service on a real file in a temporary folder, and the pane width writer with
 * a hand-fired timer. The cases cover what is saved from a damaged file, when a workspace is
 * refused and which widths get written.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import os from "node:os";
import path from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { createPaneWidthWriter } from "./pane-width-writer.ts";
import { createSettingsService } from "./settings.ts";

const log = { info: () => {}, warn: () => {}, error: () => {} };
let dir: string;

beforeEach(async () => void (dir = await mkdtemp(path.join(os.tmpdir(), "settings-"))));
afterEach(() => rm(dir, { recursive: true, force: true }));

/**
 * Each call makes a new service over the same file; pick is the folder the user chooses, null for
 * none.
 */
const service = (pick: string | null = null) =>
  createSettingsService({
    file: path.join(dir, "settings.json"),
    defaultWorkspace: () => "/home/an/Workbench",
    isSafeWorkspace: (folder) => !folder.startsWith("/tmp"),
    picker: { pickFolder: async () => pick },
    log,
  });

describe("a settings file that is damaged", () => {
  // Neither row's text may change on disk: the first parses but has an unknown preset, the second
  // breaks off.
  test.each([
    {
      name: "keeps the folder when only the safety level is unknown",
      text: '{"version":1,"preset":"wild","workspaceDir":"/home/an/Shop","previewPaneWidth":600}',
      read: { preset: "balanced", workspaceDir: "/home/an/Shop", previewPaneWidth: 600 },
    },
    {
      name: "reads as the defaults when it is no JSON",
      text: '{"version":1,',
      read: { preset: "balanced", workspaceDir: "/home/an/Workbench", previewPaneWidth: 480 },
    },
  ])("$name, and is never written over", async ({ text, read }) => {
    const file = path.join(dir, "settings.json");
    await writeFile(file, text);
    expect(await service().get()).toEqual({ version: 1, ...read });
    // Reading copes with the damage, but a change has to fail, as writing would replace the file.
    await expect(service().setPreset("safe")).rejects.toMatchObject({ code: "failed" });
    expect(await readFile(file, "utf8")).toBe(text);
  });
});

test("a workspace is chosen only when a folder was picked and is safe", async () => {
  await expect(service(null).chooseWorkspace()).rejects.toMatchObject({ code: "cancelled" });
  await expect(service("/tmp/x").chooseWorkspace()).rejects.toMatchObject({
    code: "unsupported",
    key: "projects.error.unsafe_root",
  });
});

test("a dragged width is written at once, then only the last one after a pause", async () => {
  const written: number[] = [];
  let fire = () => {};
  const writer = createPaneWidthWriter({
    write: async (width) => void written.push(width),
    log,
    // Keeps the action for fire to run, so no real time passes.
    schedule: (action) => ((fire = action), () => {}),
  });
  for (const width of [600, 610, 620]) writer.set(width);
  expect(written).toEqual([600]);
  fire();
  expect(written).toEqual([600, 620]);
  // The write of 620 began another pause, so 640 waits until flush writes it.
  writer.set(640);
  await writer.flush();
  expect(written).toEqual([600, 620, 640]);
});
