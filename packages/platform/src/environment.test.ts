/*
 * Checks which variables a child process gets and who wins when names differ only in case.
 */
import { expect, test } from "vitest";
import { buildChildEnv } from "./environment.ts";

test("a child gets the allowlist, the fixed variables, and what its caller adds above both", () => {
  const own = { Path: "C:\\own", home: "C:\\Users\\An", ANTHROPIC_API_KEY: "k", SECRET: "s" };
  expect(buildChildEnv(own)).toEqual({
    PATH: "C:\\own",
    HOME: "C:\\Users\\An",
    PYTHONUTF8: "1",
    PYTHONIOENCODING: "utf-8",
  });
  // The caller's spelling replaces the listed one, so PATH and Path never stand side by side.
  expect(buildChildEnv(own, { Path: "C:\\x", ANTHROPIC_API_KEY: "p", PythonUtf8: "0" })).toEqual({
    HOME: "C:\\Users\\An",
    PYTHONIOENCODING: "utf-8",
    Path: "C:\\x",
    ANTHROPIC_API_KEY: "p",
    PythonUtf8: "0",
  });
  // Naming a tool's variable in the allowlist does not let it through.
  expect(buildChildEnv({ CLAUDE_CODE_X: "1", Claudecode: "1" }, {}, ["CLAUDE_CODE_X", "CLAUDECODE"])) // prettier-ignore
    .not.toHaveProperty("CLAUDE_CODE_X");
});
