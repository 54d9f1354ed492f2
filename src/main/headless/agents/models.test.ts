/*
 * Checks how an account's model and effort are settled and what then reaches the tool. The first
 * tests ask createModelInfo over an in-memory file map, where the order of sources decides the
 * answer. The later ones put withProfileModels around fake adapters: a run goes in with the
 * caller's options, and the options recorded in `started`, or the events that come back, show what
 * was changed, refused or renamed.
 */
import { ProfileError } from "@app/core/profiles/profile-error";
import type { Profile } from "@app/shared/persisted/files/profiles";
import type { RunOptions } from "@app/shared/runs/adapter";
import { modelDefaultEffort, modelLabel } from "@app/shared/runs/model-labels";
import type { RunEvent } from "@app/shared/runs/run-events";
import { expect, test } from "vitest";
import { createModelInfo, parseCodexConfig } from "./model-info.ts";
import { withProfileModels } from "./steps/model.ts";
import type { ModelRunPorts } from "./steps/model.ts";
import { eventsOf, fakeAdapters, finished, lineLog } from "./testing/fake-run.ts";

/**
 * The plain "opus" entry also serves its family: an Opus id that is not listed takes its effort
 * "high". The codex entry has no defaultEffort.
 */
const BRAND = {
  claude: [
    { id: "opus", label: "Opus", defaultEffort: "high" },
    { id: "claude-opus-4-7", label: "Opus 4.7", defaultEffort: "max" },
  ],
  codex: [{ id: "brand-codex", label: "Brand" }],
  antigravity: [{ id: "gemini-4", label: "Gemini 4" }],
};
/**
 * Deliberately out of order. "last" has no priority and so sorts behind 1 and 2, while "hidden"
 * has the lowest number, 0, and must still be left out.
 */
const CACHE = JSON.stringify({
  models: [
    {
      slug: "second",
      visibility: "list",
      priority: 2,
      supported_reasoning_levels: [{ effort: "low" }],
    },
    { slug: "last", visibility: "list" },
    { slug: "hidden", visibility: "hide", priority: 0 },
    { slug: "first", display_name: "First", visibility: "list", priority: 1 },
  ],
});

/**
 * Stands in for the disk: a path without an entry reads as null, like a file that is not there.
 */
const infoOver = (files: Readonly<Record<string, string>>) =>
  createModelInfo({
    models: () => BRAND,
    // Codex has no default here, so its answer has to come from the models cache.
    defaults: () => ({ claude: { model: "opus" }, antigravity: { model: "gemini-4" } }),
    // Paths joined on Windows have backslashes, while the keys of the map use forward slashes.
    read: async (file) => files[file.replaceAll("\\", "/")] ?? null,
  });

test("an account's model is the one it told, then its tool's own setting, then ours", async () => {
  // "huge" is no known effort, so the settings give only the model, and the effort falls back to
  // "max", the listed default of claude-opus-4-7.
  const info = infoOver({
    "/c/settings.json": '{"model":"claude-opus-4-7","effortLevel":"huge"}',
    "/x/models_cache.json": CACHE,
  });
  const claude = { provider: "claude", folder: "/c" } as const;
  // This id is not in BRAND. It still wins over the settings file in the same folder, and its
  // effort "high" comes from the "opus" entry.
  const told = { ...claude, observedModel: "claude-opus-5-5-20261101" };
  const codex = { provider: "codex", folder: "/x" } as const;
  expect(await info.resolve(told)).toEqual({
    model: told.observedModel,
    effort: "high",
    from: "observed",
  });
  expect(await info.resolve(claude)).toEqual({
    model: "claude-opus-4-7",
    effort: "max",
    from: "settings",
  });
  expect(await info.resolve({ provider: "claude" })).toEqual({
    model: "opus",
    effort: "high",
    from: "default",
  });
  expect((await info.choices(codex)).map(({ id }) => id)).toEqual(["first", "second", "last"]);
  // toEqual passes over undefined keys, so this holds whether effort is missing or undefined.
  expect(await info.resolve(codex)).toEqual({ model: "first", from: "default" });
  expect(await info.supportedEfforts(codex, "second")).toEqual(["low"]);
});

test("Codex's settings are read up to the first table", () => {
  // Three lines name a model. The value with a space is not the answer, the indented one with a
  // trailing comment is, and the one under [x] belongs to a table and does not count.
  const text =
    'model = "a b"\n model = "gpt-6" # mine\nmodel_reasoning_effort="low"\n[x]\nmodel="y"';
  expect(parseCodexConfig(text)).toEqual({ model: "gpt-6", effort: "low" });
});

test("a dated model is known by its family", () => {
  // The eight-digit date is dropped and 5-5 is read as version 5.5, even with an empty list.
  expect(modelLabel([], "claude-opus-5-5-20261101")).toBe("Opus 5.5");
  expect(modelLabel(BRAND.claude, "claude-opus-4-7-20260101")).toBe("Opus 4.7");
  // An unknown family name comes back unchanged instead of being guessed at.
  expect(modelLabel([], "claude-epic-5-5")).toBe("claude-epic-5-5");
  // Version 9.1 is not listed, so the family's "high" applies and not the "max" of Opus 4.7.
  expect(modelDefaultEffort(BRAND.claude, "claude-opus-9-1")).toBe("high");
});

const options: RunOptions = {
  provider: "codex",
  profileId: "p",
  role: "builder",
  access: "edit",
  cwd: "/",
  prompt: "x",
  model: "from the caller",
};

/**
 * Wraps the fake adapters for one account and returns the adapter of that account's provider.
 * `more` is spread last, so a test can replace any of the ports.
 */
function setUp(
  profile: Partial<Profile>,
  events: readonly RunEvent[] = [finished],
  more: Partial<ModelRunPorts> = {},
) {
  const fake = fakeAdapters(events);
  const whole = {
    id: "p",
    provider: "codex",
    label: "p",
    mode: "login",
    createdAt: "",
    ...profile,
  } as Profile;
  const adapters = withProfileModels(fake.adapters, {
    profiles: { get: async () => whole },
    log: lineLog().log,
    cliModel: async () => "gpt-6.1-terra",
    // Only "low" is supported, which is why a codex run loses the effort "max". The claude row
    // below keeps it, so this list does not limit Claude.
    supportedEfforts: async () => ["low"],
    fallback: async (_profile, model) => (model === "old" ? "gemini-4" : null),
    ...more,
  });
  return { adapter: adapters[whole.provider], started: fake.started };
}

// The caller's own model, "from the caller", is expected in no row. In the second row " gpt-7 " is
// trimmed and beats the account's gpt-6; in the last, the retired "old" is swapped for gemini-4 by
// the fallback.
test.each<readonly [Partial<Profile>, RunOptions["runChoice"], object]>([
  [{ model: "gpt-6" }, undefined, { model: "gpt-6" }],
  [{ model: "gpt-6" }, { model: " gpt-7 ", effort: "low" }, { model: "gpt-7", effort: "low" }],
  [{}, { effort: "max" }, {}],
  [{ provider: "claude" }, { effort: "max" }, { effort: "max" }],
  [{ provider: "antigravity", model: "old" }, undefined, { model: "gemini-4" }],
])("an account with %j and the choice %j runs with %j", async (profile, runChoice, expected) => {
  const { adapter, started } = setUp(profile);
  await eventsOf(adapter.startRun({ ...options, runChoice }));
  const { model, effort, runChoice: choice } = started[0]!;
  // The JSON round trip drops undefined keys, so {} means that the tool got no model and no
  // effort. No row expects `choice`: it is used up before the adapter sees the options.
  expect(JSON.parse(JSON.stringify({ model, effort, choice }))).toEqual(expected);
});

test("what cannot run starts no tool, and says why", async () => {
  const bad = setUp({});
  // A model id that looks like a command-line flag must not reach the tool. The refusal still ends
  // with run_finished and keeps the session id "s" that was to be resumed.
  const run = bad.adapter.resume("s", { ...options, runChoice: { model: "--yolo x" } });
  expect(await eventsOf(run)).toEqual([
    { type: "error", category: "unknown", detail: "invalid_model" },
    { type: "run_finished", status: "error", sessionId: "s" },
  ]);
  const profiles = { get: () => Promise.reject(new ProfileError("profile_duplicate", "p", "q")) };
  const blocked = setUp({}, [], { profiles });
  expect((await eventsOf(blocked.adapter.startRun(options)))[0]).toMatchObject({
    detail: "profile_duplicate",
  });
  // Both refusals happen before the inner adapter is called, so neither recorded a start.
  expect([bad.started, blocked.started]).toEqual([[], []]);
});

test("a run on the tool's own model names it when it cannot be had", async () => {
  const error: RunEvent = { type: "error", category: "model_unavailable", detail: "x" };
  const named = { ...error, detail: "cli_default", cliModel: "gpt-6.1-terra" };
  // The account has no model, so the error is rewritten to name the one the tool would pick
  // itself. With the model "m" set, the same error passes through unchanged.
  expect(await eventsOf(setUp({}, [error]).adapter.startRun(options))).toEqual([named]);
  expect(await eventsOf(setUp({ model: "m" }, [error]).adapter.startRun(options))).toEqual([error]);
});
