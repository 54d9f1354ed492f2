/*
 * Starts runs of the three providers against scripted tools and compares the events that come back
 * with what each failure, answer or interruption should look like. A prompt names its scenario in
 * double brackets, and that name picks what the scripted tool does. Most tests build options from
 * the world, start a run, drain it with `collect` and look at the last event, since `run_finished`
 * closes the stream. One world serves the whole file, so accounts, notes and files stay from test
 * to test; a test that searches such traces uses a distinctive word or a world of its own.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { agySlots } from "@app/adapters/adapter";
import { isPidAlive } from "@app/platform/process-probe";
import { isRunEvent } from "@app/shared/runs/run-events";
import type { ProviderId, RunEvent } from "@app/shared/runs/run-events";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import type { Scenario } from "../tools/tools-folder.ts";
import { collect, createWorld } from "./world.ts";
import type { World } from "./world.ts";

const PROVIDERS: readonly ProviderId[] = ["claude", "codex", "antigravity"];

/**
 * Two scenarios beside the built-in ones, used by the failure table below. Each has the tool print
 * a known complaint and exit with a code. The table expects `not_git` and `cli_too_old` for them,
 * not `exit_1` and `exit_2`, so the text of the complaint must win over the exit code.
 */
const scenarios: Readonly<Record<string, Scenario>> = {
  "no-repository": [{ warn: "Not inside a trusted directory", crash: 1 }],
  "too-old": [{ warn: "error: unexpected argument '--json' found", crash: 2 }],
};

let world: World;
beforeAll(() => {
  world = createWorld({ scenarios });
});
afterAll(() => world.remove());

const last = (events: readonly RunEvent[]) => events.at(-1);
/**
 * Turns each error into "category detail" and drops other events, so an empty array means that the
 * run told no error at all.
 */
const errors = (events: readonly RunEvent[]) =>
  events.flatMap((event) => (event.type === "error" ? [`${event.category} ${event.detail}`] : []));
/**
 * Looks again every 20 ms and has no limit of its own: a condition that is never met ends only
 * with the timeout of the test.
 */
async function until(met: () => boolean): Promise<void> {
  while (!met()) await new Promise((resolve) => setTimeout(resolve, 20));
}

describe.each(PROVIDERS)("%s", (provider) => {
  test("edits the project and tells it as one family of events", async () => {
    const file = `${provider}.txt`;
    // All three providers write to the same `notes.md`, so the text carries the provider's name;
    // finding it below proves that this very run made the edit.
    const prompt = `[[default]] Remember ${file}`;
    const events = await collect(world.adapter(provider).startRun(world.options(provider, prompt)));
    // Keeping the events that the guard turns down, instead of counting them, makes a failure
    // print the odd ones.
    expect(events.filter((event) => !isRunEvent(event))).toEqual([]);
    expect(events[0]).toMatchObject({ type: "run_started", provider });
    expect(events).toContainEqual({ type: "tool_call", kind: "edit", target: "notes.md" });
    // Comparing the filtered list with one entry also proves that the run finishes just once. The
    // pattern `/./` takes any session id that isn't empty.
    expect(events.filter((event) => event.type === "run_finished")).toEqual([
      { type: "run_finished", status: "success", sessionId: expect.stringMatching(/./) },
    ]);
    expect(readFileSync(join(world.project, "notes.md"), "utf8")).toContain(`Remember ${file}\n`);
  });

  test("gives a structured result", async () => {
    const schema = join(world.root, "schema.json");
    writeFileSync(
      schema,
      JSON.stringify({
        $schema: "https://json-schema.org/draft/2020-12/schema",
        type: "object",
        properties: { verdict: { enum: ["pass", "fail"] } },
        required: ["verdict"],
      }),
    );
    const more = { jsonSchemaPath: schema, access: "read-only" } as const;
    const events = await collect(
      world.adapter(provider).startRun(world.options(provider, "[[hello]]", more)),
    );
    expect(last(events)).toMatchObject({ status: "success", structured: { verdict: "pass" } });
  });

  test("resumes its conversation, and refuses one it does not know", async () => {
    const adapter = world.adapter(provider);
    const first = await collect(adapter.startRun(world.options(provider, "[[hello]]")));
    // The cast gives access to `sessionId`, which the next step needs to resume; `last` by itself
    // may be undefined or any kind of event.
    const { sessionId } = last(first) as Extract<RunEvent, { type: "run_finished" }>;
    const second = await collect(adapter.resume(sessionId, world.options(provider, "[[hello]]")));
    expect(last(second)).toEqual({ type: "run_finished", status: "success", sessionId });
    // The same prompt is sent twice, so both runs must report the same usage. A figure added up
    // over the whole conversation would differ the second time.
    const used = (events: readonly RunEvent[]) => events.find((event) => event.type === "usage");
    expect(used(second)).toEqual(used(first));

    const unknown = "00000000-0000-4000-8000-000000000000";
    // The refusal comes as two events and not as a thrown error, and the closing one repeats the
    // id that was asked for.
    expect(await collect(adapter.resume(unknown, world.options(provider, "[[hello]]")))).toEqual([
      { type: "error", category: "cli_crashed", detail: "resume_refused" },
      { type: "run_finished", status: "error", sessionId: unknown },
    ]);
  });
});

// Provider, scenario and the errors expected from it. An empty list, as for codex and `quota`,
// means that no error event comes although the run still ends with status `error`; the
// `rate_limited` event then carries the reason.
test.each<[ProviderId, string, readonly string[]]>([
  ["claude", "quota", ["quota success"]],
  ["codex", "quota", []],
  ["antigravity", "quota", ["quota agy_error"]],
  ["claude", "signed-out", ["auth success"]],
  ["codex", "signed-out", ["auth stream_error"]],
  ["antigravity", "signed-out", ["auth agy_error"]],
  ["claude", "crash", ["cli_crashed exit_3"]],
  ["codex", "crash", ["cli_crashed exit_3"]],
  ["antigravity", "crash", ["cli_crashed exit_3"]],
  ["codex", "no-repository", ["cli_crashed not_git"]],
  ["claude", "too-old", ["cli_crashed cli_too_old"]],
])("%s: '%s' is told as %j", async (provider, name, expected) => {
  const events = await collect(
    world.adapter(provider).startRun(world.options(provider, `[[${name}]]`)),
  );
  expect(errors(events)).toEqual(expected);
  expect(last(events)).toMatchObject({ type: "run_finished", status: "error" });
  // The check for `rate_limited` covers claude, which tells an error as well, and codex, which
  // tells nothing else. For antigravity the error in its row is all that is looked for.
  if (name === "quota" && provider !== "antigravity")
    expect(events).toContainEqual(expect.objectContaining({ type: "rate_limited" }));
});

test("a run that is interrupted before it is read starts nothing", async () => {
  // The word "never" occurs in no other prompt here, so the search through the shared notes below
  // can only find this run.
  const run = world.adapter("claude").startRun(world.options("claude", "[[hello]] never"));
  await run.interrupt();
  // The session id is empty because no tool was started that could have given one.
  expect(await collect(run)).toEqual([
    { type: "run_finished", status: "interrupted", sessionId: "" },
  ]);
  expect(world.tools.notes().some((note) => note.stdin?.includes("never"))).toBe(false);
  // `collect` has already taken the only iterator of this handle, so asking for a second one
  // throws at once.
  expect(() => run[Symbol.asyncIterator]()).toThrow("run_handle_single_consumer");
});

test("a reader that stops early ends the tool", async () => {
  // A new world makes the first note with a call and the last log entry belong to this run; in the
  // shared one they could come from another test.
  const fresh = createWorld({ scenarios });
  // Leaving a `for await` loop calls the iterator's `return` and waits for it, so the tool has to
  // be gone by the next line.
  for await (const event of fresh.adapter("claude").startRun(fresh.options("claude", "[[deaf]]")))
    if (event.type === "text_delta") break;
  expect(isPidAlive(fresh.tools.notes().find((note) => note.call)!.pid)).toBe(false);
  // Node gives a null exit code when a signal ended the process, which tells this end from a
  // normal exit.
  expect(fresh.logged.at(-1)).toMatchObject({ event: "adapters.run_ended", exitCode: null });
  fresh.remove();
});

test("a third Antigravity run waits for a slot, and can leave the queue", async () => {
  const runs = [1, 2, 3, 4].map(() =>
    world.adapter("antigravity").startRun(world.options("antigravity", "[[slow]]")),
  );
  // Reading is what sets a run going, so all four are read at once and compete for the slots.
  const results = runs.map(collect);
  // With both slots taken, the run at index 2 is surely still in the queue when it's interrupted.
  await until(() => agySlots.active === 2);
  await runs[2]!.interrupt();
  expect(await results[2]).toEqual([
    { type: "run_finished", status: "interrupted", sessionId: "" },
  ]);
  // The fourth run stood behind the one that left; its success shows that leaving doesn't block
  // the queue.
  for (const at of [0, 1, 3]) expect(last(await results[at]!)).toMatchObject({ status: "success" });
  expect(agySlots.active).toBe(0);
});

test("runs that must not start are refused with their reason", async () => {
  // Starts a run that should be turned down and returns its error as text. The length of two
  // stands for one error and one closing event, so a tool that had begun to work would fail here.
  const refuse = async (provider: ProviderId, more: object, adapter = world.adapter(provider)) => {
    const events = await collect(adapter.startRun(world.options(provider, "[[hello]]", more)));
    expect(events).toHaveLength(2);
    return errors(events)[0];
  };
  // A copy of the platform that finds no program, while everything else in it stays real.
  const nowhere = { ...world.deps.platform, resolveCli: () => null };
  expect(await refuse("antigravity", {}, world.adapter("antigravity", { platform: nowhere }))).toBe(
    "cli_missing agy",
  );
  // The account `claude` exists but belongs to another provider, so the refusal is about the
  // mismatch and not about a missing account.
  expect(await refuse("codex", { profileId: "claude" })).toBe("unknown profile_provider_mismatch");
  expect(await refuse("claude", { runMode: "manual" })).toBe("unknown bad_permission_args");
  expect(await refuse("claude", { jsonSchemaPath: "/none.json" })).toBe(
    "unknown schema_unreadable",
  );
  // This folder is never created, and a process can't be spawned in a working directory that
  // doesn't exist.
  expect(await refuse("claude", { cwd: join(world.root, "gone") })).toBe(
    "cli_crashed spawn_failed",
  );
});

test("only a run on a key has a price", async () => {
  const price = async (provider: ProviderId, model?: string) => {
    // The id `key` is used again, so each call replaces the account of the one before. That is why
    // the calls below are awaited one by one.
    world.addAccount({ id: "key", provider, mode: "apiKey" });
    // Without a model the spread adds no `model` key at all, which leaves the choice to the
    // adapter.
    const more = { profileId: "key", ...(model && { model }) };
    const run = world.adapter(provider).startRun(world.options(provider, "[[hello]]", more));
    return (await collect(run)).find((event) => event.type === "usage")?.cost;
  };
  expect(await price("claude")).toEqual({ usd: expect.closeTo(0.0008) });
  expect(await price("codex", "gpt-5.6-sol")).toEqual({ usd: expect.closeTo(0.0022) });
  // A model without a known price is told by name, so its cost can't be mistaken for zero.
  expect(await price("codex", "gpt-next")).toEqual({ unknown: true, model: "gpt-next" });
});
