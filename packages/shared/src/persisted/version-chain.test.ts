import { expect, test } from "vitest";
import { migrateToCurrent, parseRow } from "./registry.ts";

const nowhere = { key: null };

test("an old tasks file comes out current", () => {
  const file = {
    version: 1,
    projects: {
      p1: [
        {
          id: "t1",
          kind: "copy",
          title: "Sửa bảng giá",
          titleSet: true,
          createdAt: "2025-01-01",
          sessions: { "claude:default": "s1" },
          mergeSessions: { old: 1 },
          teamRunId: "r0",
          merge: { state: "idle", attempts: 0 },
        },
      ],
    },
  };
  const before = structuredClone(file);
  const migrated = migrateToCurrent("P3", file, nowhere);
  expect(file).toEqual(before);
  expect(parseRow("P3", migrated.value, nowhere)).toMatchObject({ ok: true });
});
