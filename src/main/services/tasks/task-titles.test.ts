/*
 * Pins down how titles are cut from messages, numbered when taken, and replaced when empty. The
 * functions are called directly, with a small message catalogue for the last test.
 */
import { expect, test } from "vitest";
import { createMessages } from "../../brand/messages.ts";
import { shownTaskTitle, titleFromMessage, uniqueTitle } from "./task-titles.ts";

const a40 = "a".repeat(40);
// The limit of 40 counts code points, so a balloon is one although it fills two UTF-16 units. In
// the last row the cut leaves only "-"; stripping would empty it, so it is kept.
test.each([
  ["  Đổi  giá\ncà phê : ; ", "Đổi giá cà phê"],
  [a40, a40],
  ["b".repeat(60), `${"b".repeat(40)}…`],
  [`${"c".repeat(39)}, ${"d".repeat(20)}`, `${"c".repeat(39)}…`],
  ["🎈".repeat(41), `${"🎈".repeat(40)}…`],
  [`- ${"e".repeat(50)}`, "-…"],
])("the first words of a message: %s", (message, title) => {
  expect(titleFromMessage(message)).toBe(title);
});

test("a second task of the same name gets a number, whatever its case", () => {
  // "Đổi giá" and its number 2 are both taken once case is ignored, hence 3.
  const others = ["ĐỔI GIÁ", "đổi giá (2)"].map((title) => ({ title }));
  expect(uniqueTitle("Đổi giá", others)).toBe("Đổi giá (3)");
  expect(uniqueTitle("Đổi tên", others)).toBe("Đổi tên");
});

test("a task without a title is shown by its place", () => {
  const messages = createMessages([
    { "ui.tasks.mainTitle": "Chính", "ui.loose.newTitle": "Việc mới" },
    { "ui.tasks.newTitle": "Mới", "ui.tasks.newTitleNumbered": "Mới {n}" },
  ]);
  const main = { title: "", place: "folder" } as const;
  const copy = { title: "", place: "copy" } as const;
  expect([
    shownTaskTitle(main, messages),
    shownTaskTitle(main, messages, true),
    shownTaskTitle({ ...copy, n: 1 }, messages),
    shownTaskTitle({ ...copy, n: 3 }, messages),
    shownTaskTitle({ ...copy, title: "Giá" }, messages),
  ]).toEqual(["Chính", "Việc mới", "Mới", "Mới 3", "Giá"]);
});
