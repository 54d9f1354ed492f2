/*
 * Pins down the small helpers that the screens build on, mostly at their edges: repeated calls,
 * missing values, odd input and oversized files. Each test makes its own data and shares nothing
 * with the others, so they can run in any order.
 */
import { expect, test, vi } from "vitest";
import { ipcErrorKey } from "./ipc-error-key.ts";
import { attachOnce, modelFor } from "./model.ts";
import type { PageBridge } from "./page-bridge.ts";
import { readImageFiles } from "./read-image-files.ts";
import { createStore } from "./store.ts";
import { createTranslator } from "./translator.ts";
import { formatElapsed } from "./working-indicator.tsx";
import { workingStep } from "./working-step.ts";
import { formatDateTime } from "../kit/date-time.ts";
import { fileNameOf } from "../kit/file-name.ts";

test("a store tells every subscriber of every set, in order, until it has left", () => {
  const store = createStore({ n: 1 });
  const heard: string[] = [];
  const off = store.subscribe(() => heard.push("a"));
  store.subscribe(() => heard.push("b"));
  // Setting the very same state still counts as a set: both subscribers hear it, which gives the
  // first a and b.
  store.set((state) => state);
  off();
  // Leaving twice must do no harm. The next set reaches b alone, hence the final b.
  off();
  store.set({ n: 2 });
  expect(heard).toEqual(["a", "b", "b"]);
  expect(store.get()).toEqual({ n: 2 });
});

test("a shared model is made once for each bridge, and listens once", () => {
  // Empty objects are enough, as the bridge serves here only as the identity under which models
  // are kept.
  const [first, second] = [{}, {}] as PageBridge[];
  const listen = vi.fn();
  const factory = () => ({ attach: attachOnce(listen) });
  const model = modelFor(first!, "tasks", factory);
  // The second factory is ignored, because this bridge already has a model under that name.
  expect(modelFor(first!, "tasks", () => ({ attach: () => () => {} }))).toBe(model);
  expect(modelFor(second!, "tasks", factory)).not.toBe(model);
  // Attaches and leaves at once. The second round must not listen again, even though everybody had
  // left in between.
  model.attach()();
  model.attach()();
  expect(listen).toHaveBeenCalledTimes(1);
});

test("a translator fills what it is given, and reports each missing text once", () => {
  const missing: string[] = [];
  const t = createTranslator({ left: "Còn {count} việc, {count}/{all}", empty: "" }, (key) =>
    missing.push(key),
  );
  // Without values the placeholders stay as they are; with some, only the unknown ones stay, as
  // {all} does below.
  expect(t("left")).toBe("Còn {count} việc, {count}/{all}");
  expect(t("left", { count: 3 })).toBe("Còn 3 việc, 3/{all}");
  // An empty text is a text, so it is neither replaced by its key nor reported.
  expect(t("empty")).toBe("");
  for (const key of [
    "toString",
    "toString",
    "app.stage.2.q.goods",
    "app.stage.2.q.service",
    "ui.kind.goods.hint",
  ])
    expect(t(key)).toBe(key);
  // Every plain object inherits toString, so it must not pass for a text; asked for twice, it is
  // reported once. The goods and service keys are reported under a shared name, so two of them
  // make one report, though the caller still gets the full key back.
  expect(missing).toEqual(["toString", "app.stage.2.q", "ui.kind.choice.hint"]);
});

test("a refusal shows its own text, its code's, or none when the person cancelled", () => {
  expect(ipcErrorKey({ code: "failed", key: "errors.stale" })).toBe("errors.stale");
  expect(ipcErrorKey({ code: "failed" })).toBe("ui.error.failed");
  // Cancelling wins over a key that came along with it.
  expect(ipcErrorKey({ code: "cancelled", key: "errors.stale" })).toBeUndefined();
});

// Negative time reads as zero, and part seconds are dropped: 65,900 ms is 1:05, not 1:06. From an
// hour on, minutes get two digits: 3,725 s is 1:02:05.
test.each([
  [-5_000, "0:00"],
  [65_900, "1:05"],
  [3_725_000, "1:02:05"],
])("%d ms read as %s", (ms, text) => expect(formatElapsed(ms)).toBe(text));

// The last step may be absent, a bare word or a whole step, and what is not recognised falls back
// to thinking.
test.each([
  [undefined, "thinking"],
  ["text", "writing"],
  ["other", "thinking"],
  [{ type: "text_delta", text: "a" }, "writing"],
  [{ type: "tool_call", kind: "edit", target: "a" }, "saving"],
  [{ type: "tool_call", kind: "other", target: "a" }, "thinking"],
  [{ type: "tool_result", ok: true }, "thinking"],
] as const)("after %j an AI is %s", (last, step) => expect(workingStep(last)).toBe(step));

test("reads picked images, names the nameless, and sends no file that is too large", async () => {
  const files = [
    new File(["a"], "", { type: "image/png" }),
    new File(["b"], "quét.PDF", { type: "application/octet-stream" }),
    new File(["c"], "a.txt", { type: "text/plain" }),
    new File([new Uint8Array(10_500_001)], "lớn.jpg", { type: "image/jpeg" }),
    new File([new Uint8Array(40_000)], "vừa.jpg", { type: "image/jpeg" }),
  ];
  // With true, PDFs count too, and quét.PDF is known by its ending, in capitals and despite its
  // general type. The text file is dropped, but the one of 10,500,001 bytes stays in the list with
  // empty data, so its name can still be shown.
  const read = await readImageFiles(files, true);
  expect(read.map(({ name, dataBase64 }) => [name, atob(dataBase64).length])).toEqual([
    ["image.png", 1],
    ["quét.PDF", 1],
    ["lớn.jpg", 0],
    ["vừa.jpg", 40_000],
  ]);
  expect((await readImageFiles(files)).map(({ name }) => name)).not.toContain("quét.PDF");
});

test("times and file names are shown as people write them", () => {
  // Built from local parts, so 14:05 holds in whatever time zone the test runs. Months count from
  // 0, so 11 is December.
  const local = new Date(2026, 11, 23, 14, 5).toISOString();
  expect(formatDateTime(local, "vi")).toMatch(/14:05.*23\/12\/2026/);
  // Text that is no date comes back unchanged instead of as an invalid date.
  expect(formatDateTime("hôm qua", "vi")).toBe("hôm qua");
  // Both kinds of slash part a path. With nothing after the last slash, as in a/b/, the whole text
  // is kept.
  expect(["D:\\Bếp Mây\\giá.xlsx", "a/b/", "a.txt", ""].map(fileNameOf)).toEqual([
    "giá.xlsx",
    "a/b/",
    "a.txt",
    "",
  ]);
});
