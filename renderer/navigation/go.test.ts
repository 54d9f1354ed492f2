/*
 * Checks what a destination leaves behind for its screen. Both tests work on the one place kept in
 * `go.ts`, so what a test leaves there is still there for the next.
 */
import { expect, test } from "vitest";
import { go, navigate } from "./go.ts";
import {
  openLabanStage,
  postingHandoff,
  takeLabanStage,
  takeOwnWorkHandoff,
  takeProjectHandoff,
} from "./ways.ts";

test("what was left for a screen is taken once, and not by whoever comes later", () => {
  openLabanStage(3);
  expect([takeProjectHandoff(), takeLabanStage(), takeLabanStage()]).toEqual([
    undefined,
    3,
    undefined,
  ]);
  // The second step to laBan replaces the whole destination, so stage 4 is gone.
  openLabanStage(4);
  navigate("home");
  navigate("laBan", { fromProject: "p1" });
  expect([takeLabanStage(), takeProjectHandoff()]).toEqual([undefined, "p1"]);
  go({ to: "projects", way: "ownWork" });
  go({ to: "projects" });
  expect(takeOwnWorkHandoff()).toBe(false);
});

test("a post stays for its task until the person leaves the screen", () => {
  const from = { stage: 3, task: "ask-five" };
  // Posting to posting merges, and a guide page is not stored, so `from` survives both.
  navigate("posting", { from });
  navigate("posting");
  go({ to: "guide", page: "posting" });
  expect([postingHandoff(), postingHandoff()]).toEqual([{ from }, { from }]);
  navigate("home");
  navigate("posting");
  expect(postingHandoff()).toBeUndefined();
});
