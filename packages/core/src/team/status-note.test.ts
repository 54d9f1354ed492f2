/*
 * Checks the second line of the note for the team's states, then the optional lines and the limits
 * on button labels. Each case starts from a plan in the making without buttons and overrides only
 * the fields it is about.
 */
import { expect, test } from "vitest";
import {
  STATE_LINES,
  STATUS_QUESTION,
  STATUS_STOPPED,
  STATUS_STOP_DECIDED,
  teamStatusNote,
} from "./status-note.ts";
import type { TeamStatusInput } from "./status-note.ts";

const brief: TeamStatusInput = { state: "brief", stopped: false, question: false, buttons: [] };
/**
 * The first quote becomes a second space after "Thử", while the closing quote and the line break
 * are one run and become a single space.
 */
const stop = { reason: "outside_cause", recommendLabel: 'Thử "lại"\nsau', decided: false } as const;

test.each<[string, Partial<TeamStatusInput>, string]>([
  ["a plan in the making", {}, STATE_LINES.brief],
  ["a question", { question: true }, STATUS_QUESTION],
  ["stopped by the user, whatever else", { state: "stopped", stopped: true, stop }, STATUS_STOPPED],
  ["a stop without its card", { state: "stopped" }, STATE_LINES.stopped],
  [
    "a stop that is decided",
    { state: "stopped", stop: { ...stop, decided: true } },
    STATUS_STOP_DECIDED,
  ],
  [
    "a stop that waits",
    { state: "stopped", stop },
    'The team stopped: something outside the work failed (an AI service or a program on this computer). The team card shows the cause and recommends "Thử  lại sau". Tell the user the same reason and recommend the same step.',
  ],
])("the team's state: %s", (_case, input, line) => {
  expect(teamStatusNote({ ...brief, ...input })?.split("\n")[1]).toBe(line);
});

test("the buttons, the error and the part of the job are told", () => {
  // The two blank labels must not use up places: of the 13 long ones, 12 are still shown.
  const buttons = ["", " ", ...Array.from({ length: 13 }, (_, n) => `${n}${"a".repeat(50)}`)];
  const note = teamStatusNote({
    ...brief,
    buttons,
    errorKey: "team.error.internal",
    job: { index: 2, total: 3 },
  })!.split("\n");
  expect(note).toHaveLength(7);
  expect(note[2]).toContain("(code team.error.internal)");
  expect(note[3]).toContain("part 2 of 3");
  expect(note[4]!.match(/"\d+a+"/g)).toHaveLength(12);
  // The first label has 51 characters, "0" and 50 letters, so the cut at 40 leaves 39 letters.
  expect(note[4]).toContain(`"0${"a".repeat(39)}"`);
  expect(teamStatusNote({ ...brief, errorKey: "two words" })).not.toContain("code");
  expect(teamStatusNote(brief)).toContain("plan pane: none.\n");
  expect(teamStatusNote({ ...brief, state: null })).toBeNull();
});
