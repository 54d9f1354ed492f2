/*
 * Checks which text key, and which parameters, a failed run is told with, given the error's
 * category, its detail and how the account is used.
 */
import { expect, test } from "vitest";
import { errorCardKey } from "./error-cards.ts";

const unusable = { category: "model_unavailable", detail: "cli_default" } as const;

// A detail counts only under its own category, so "not_git" with "unknown" falls back to the
// category's text. "toString" guards against names that every object inherits.
test.each([
  [{ category: "cli_crashed", detail: "not_git" }, undefined, { key: "errors.cli.not_git" }],
  [{ category: "unknown", detail: "not_git" }, undefined, { key: "errors.category.unknown" }],
  [{ category: "timeout", detail: "toString" }, undefined, { key: "errors.category.timeout" }],
  [{ category: "auth" }, "apiKey", { key: "errors.category.auth_api_key" }],
  [{ category: "auth" }, "subscription", { key: "errors.category.auth" }],
  [{ category: "quota" }, "apiKey", { key: "errors.category.quota" }],
  [unusable, "login", { key: "errors.category.model_unavailable_cli_default" }],
  [
    { ...unusable, cliModel: "gpt-9" },
    "login",
    {
      key: "errors.category.model_unavailable_cli_default_named",
      params: { model: "gpt-9" },
    },
  ],
] as const)("%j of an account used by %s is told as %j", (error, mode, card) => {
  expect(errorCardKey(error, mode)).toEqual(card);
});
