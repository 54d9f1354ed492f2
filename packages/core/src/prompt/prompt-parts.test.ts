/*
 * Pins down the exact text that the prompt builders give: the brand voice section in an
 * instruction file, the preamble, the guide note and the chat's lead note, along with how project
 * paths are shortened. The expected strings are written out in full, so a change of wording, line
 * breaks or order in those builders shows up here.
 */
import { expect, test } from "vitest";
import { applyBrandVoiceSection, cleanBrandVoice } from "./brand-voice.ts";
import { productGuideNote } from "./guide-note.ts";
import { chatRunNote } from "./lead-note.ts";
import { buildPreamble } from "./preamble.ts";
import { relativeToProject } from "../files/project-paths.ts";

/**
 * The markers are private to brand-voice.ts and repeated here; both copies must match to the
 * character.
 */
const BEGIN = "<!-- app:brand-voice:begin -->";
const END = "<!-- app:brand-voice:end -->";
const section = (voice: string) =>
  `${BEGIN}\n## Brand voice (kept by the app; change it in the company profile)\n\n${voice}\n${END}\n`;

// In the orphan case the first end marker has no begin before it, so the search moves on to the
// next end marker and replaces that pair, leaving the orphan as the user's text.
test.each([
  ["a missing file", null, "Ấm", section("Ấm")],
  ["a missing file without a voice", null, " ", null],
  ["a file without a section", "A", "Ấm", `A\n\n${section("Ấm")}`],
  ["an older section", `A\n${section("Cũ")}B`, "Ấm", `A\n${section("Ấm")}B`],
  ["an orphan before the pair", `${END}\n${section("Cũ")}`, "Ấm", `${END}\n${section("Ấm")}`],
  ["a begin without an end", `${BEGIN}\nA\n`, "", `${BEGIN}\nA\n`],
  ["no voice any more", `A\n\n\n${section("Cũ")}\r\n\nB`, "", "A\n\nB"],
  ["no voice any more, nothing else", section("Cũ"), "", ""],
])("the brand voice in %s", (_case, file, voice, expected) =>
  expect(applyBrandVoiceSection(file, voice)).toBe(expected),
);

test("a brand voice cannot forge the marks of its section", () => {
  // Taking out the end marker joins the two halves into a whole begin marker, which only a second
  // pass of the loop removes.
  expect(cleanBrandVoice(`a${BEGIN.slice(0, 9)}${END}${BEGIN.slice(9)}b`)).toBe("ab");
  // Each emoji is two UTF-16 units but one code point, so 2,000 whole ones stay.
  expect(cleanBrandVoice("😀".repeat(2_500))).toBe("😀".repeat(2_000));
});

test("the preamble tells the project's own rules without the app's section", () => {
  const projectRules = `Không giảm giá.\n\n${section("Ấm")}`;
  const preamble = buildPreamble({ language: "Vietnamese", brandVoice: "Ấm", projectRules });
  expect(preamble.split("\n").slice(-3)).toEqual([
    "Ấm",
    "- Follow the project's own rules below in everything you do in this project:",
    "Không giảm giá.",
  ]);
});

const WIN = "C:\\Work\\Shop";
// A Windows root matches in any letter case and with either slash, a Unix root only as written. A
// longer name such as Shop2 isn't below Shop, and the root "/" shortens nothing.
test.each([
  [WIN, "C:\\Work\\Shop\\docs\\plan.md in C:\\Work\\Shop", "docs\\plan.md in ."],
  [WIN, 'c:/work//shop/x "C:\\Work\\Shop\\" C:\\Work\\Shop2', 'x "." C:\\Work\\Shop2'],
  [WIN, "C:\\Work\\Shop\\Đơn hàng.md và C:\\Work\\Shopở", "Đơn hàng.md và C:\\Work\\Shopở"],
  ["/home/u/p/", "/home/u/p/a /home/U/p/b /bak/home/u/p/c", "a /home/U/p/b /bak/home/u/p/c"],
  ["/", "/a", "/a"],
])("below %s: %s", (root, text, expected) => expect(relativeToProject(text, root)).toBe(expected));

test("the guide note refuses what could pass for another line", () => {
  const input = {
    productName: "App",
    appVersion: "1.0",
    guideIndexUrl: "https://a.example/index",
    guideUrl: "https://a.example",
  };
  expect(productGuideNote(input).split("\n")).toHaveLength(5);
  // The 300 letters pass the character check, so only the length limit of the whole note can
  // refuse them.
  for (const productName of ["A\nB", " ", "`A", "A".repeat(300)])
    expect(() => productGuideNote({ ...input, productName })).toThrow("guide_note_input");
});

test("a chat hands work only to a team that can take it, and the app's own chats are told nothing", () => {
  expect(chatRunNote({ internal: true }, "x-team", "guide")).toBeNull();
  // In a copy neither the team's tag nor the status note may appear, though a status was given.
  expect(chatRunNote({ copy: { folder: "c" }, statusNote: "s" }, "x-team")).not.toMatch(
    /x-team|\ns$/,
  );
  expect(chatRunNote({ noTeam: true }, "x-team")).not.toMatch(/the team/);
  const note = chatRunNote({ statusNote: "status" }, "x-team", "guide");
  // The order counts: team tag, rule tag derived from it, status, then the guide note last.
  expect(note).toMatch(/x-team[^]*x-rule[^]*\n\nstatus\n\nguide$/);
});
