/*
 * Guards the stage tables and the small functions around them. The tables refer to each other by
 * plain string ids and numbers, which types can't check, so the tests join each frame to its pack
 * and compare the names. Fixed totals make an accidental loss or addition of an entry visible. The
 * last test runs all combinations of position answers and compares the results with the declared
 * reasons and stages.
 */
import { describe, expect, test } from "vitest";
import { POSITION_BRANCHES, POSITION_Q1, POSITION_REASONS, positionOf } from "./position.ts";
import { STAGE_FRAMES, deliverableOf, stageFrame } from "./stage-frames.ts";
import { STAGE_PACKS, stagePack } from "./stage-packs.ts";
import type { QuestionColumn, StageQuestion } from "./stage-packs.ts";
import { isAnswerEmpty, missingList } from "./stages.ts";

const sum = (cells: readonly (StageQuestion | QuestionColumn)[]) =>
  cells.reduce((total, cell) => total + (cell.kind === "choice" ? cell.options : 0), 0);

describe("stage tables", () => {
  test("hold the whole walk, each stage at its number", () => {
    const columns = STAGE_PACKS.flatMap(({ questions }) =>
      questions.flatMap((question) => (question.kind === "list" ? question.columns : [])),
    );
    expect(STAGE_PACKS.map(({ n }) => n)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8]);
    expect(STAGE_FRAMES.map(({ n }) => n)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8]);
    // These totals have to be updated together with any deliberate change to the tables.
    expect({
      questions: STAGE_PACKS.flatMap(({ questions }) => questions).length,
      columns: columns.length,
      options: sum(STAGE_PACKS.flatMap(({ questions }) => questions)),
      columnOptions: sum(columns),
      tasks: STAGE_PACKS.flatMap(({ tasks }) => tasks).length,
      deliverables: STAGE_FRAMES.flatMap(({ deliverables }) => deliverables).length,
    }).toEqual({
      questions: 67,
      columns: 26,
      options: 18,
      columnOptions: 11,
      tasks: 20,
      deliverables: 12,
    });
  });

  test.each(STAGE_FRAMES)("frame $n names only what its stage has", (frame) => {
    const questions = new Map(stagePack(frame.n)?.questions.map((each) => [each.id, each.kind]));
    // A Map keeps one entry per key, so a repeated question id would make it smaller than the
    // list.
    expect(questions.size).toBe(stagePack(frame.n)?.questions.length);
    expect([...questions.keys()]).toEqual(expect.arrayContaining([...frame.core]));
    expect(frame.core).toEqual(expect.arrayContaining([...frame.records]));
    for (const { needs, from, fills } of frame.deliverables) {
      expect([...questions.keys()]).toEqual(expect.arrayContaining([...needs]));
      expect(from.every((stage) => stage < frame.n)).toBe(true);
      // A draft is prose, so the question it fills must be a "text" one.
      if (fills !== undefined) expect(questions.get(fills)).toBe("text");
    }
  });

  test("find nothing under a name that no stage has", () => {
    for (const n of [9, -1, 1.5, "1", null]) {
      expect(stagePack(n)).toBeNull();
      expect(stageFrame(n)).toBeNull();
    }
    expect(deliverableOf(7, "steps")?.fills).toBe("steps");
    // Ids are compared one by one, so a name that objects inherit finds nothing.
    expect(deliverableOf(3, "constructor")).toBeNull();
    expect(deliverableOf(0, "testPlan")).toBeNull();
  });
});

test.each([
  [0, false],
  ["a", false],
  [[{ reached: 0 }], false],
  [[{}, { said: "yes" }], false],
  ["  \n", true],
  [[], true],
  [[{}, { said: "  " }, null, ["a"]], true],
  [null, true],
  [true, true],
  [{ said: "yes" }, true],
])("answer %j counts as empty: %s", (value, empty) => {
  expect(isAnswerEmpty(value)).toBe(empty);
});

test("missing items lose one closing mark, and the blank ones go", () => {
  // " price . " loses its blanks, the mark, then the blank before it; "." becomes empty and is
  // dropped.
  expect(missingList([" price . ", "costs;;", ".", "   "])).toEqual(["price", "costs;"]);
});

test("every way through the position's questions ends at one stage, and no other does", () => {
  // Five first answers, two second and three third make 30 ways. An unasked q3 is left out, not
  // set to undefined, because the check below uses `in`.
  const ways = POSITION_Q1.flatMap((q1) =>
    [false, true].flatMap((q2) =>
      [undefined, false, true].map((q3) => ({ q1, q2, ...(q3 === undefined ? {} : { q3 }) })),
    ),
  );
  const ends = ways.flatMap((answers) => {
    const end = positionOf(answers);
    const asksThird = answers.q2 && "q3" in POSITION_BRANCHES[answers.q1];
    expect(end !== null).toBe("q3" in answers === asksThird);
    // Refused ways vanish here, leaving 14 of the 30, in the order of POSITION_REASONS.
    return end ?? [];
  });
  expect(ends.map(({ reason }) => reason)).toEqual(POSITION_REASONS);
  expect(ends.map(({ stage }) => stage)).toEqual([0, 1, 0, 2, 3, 0, 2, 3, 4, 5, 6, 6, 7, 8]);
  for (const odd of [
    null,
    [],
    { q1: "Paid", q2: false },
    { q1: "none", q2: "no" },
    { q1: "none", q2: false, at: 1 },
  ])
    expect(positionOf(odd)).toBeNull();
});
